import {
  computed,
  extenders,
  type Observable,
  type Subscription,
  subscribable,
  type WritableComputed,
} from 'knockout';
import { readDecimal } from './numbers';

declare module 'knockout' {
  interface ReadonlySubscribableFunctions<T> {
    /** Calls back on every change, with the new and the previous value. */
    subscribeChanged(callback: (value: T, previous: T) => unknown): Subscription;
    /** Of a list: its first element that has the same value under `key` as the sample. */
    find(key: string, sample: object): (T extends readonly (infer Element)[] ? Element : never) | undefined;
  }
  interface ObservableExtenderOptions<T> {
    /** What is written becomes a text or a number. */
    type?: 'string' | 'number';
  }
}

type Member = Record<string, unknown>;

const extensions = {
  subscribeChanged(this: Observable, callback: (value: unknown, previous: unknown) => unknown): Subscription {
    let last = this.peek();
    return this.subscribe((value) => {
      const previous = last;
      last = value;
      callback(value, previous);
    });
  },

  find(this: Observable<Member[]>, key: string, sample: Member): Member | undefined {
    return this().find((element) => element[key] === sample[key]);
  },
};

const converters: Record<string, (value: unknown) => unknown> = {
  string: (value) => String(value ?? ''),
  number: readDecimal,
};

const isSame = (a: unknown, b: unknown): boolean => a === b || (Number.isNaN(a) && Number.isNaN(b));

function convertWritten(target: Observable, type: string): WritableComputed {
  const convert = converters[type] ?? ((value: unknown) => value);
  // Else a notification without a change would be held back.
  target.extend({ notify: 'always' });
  const converted = computed({
    read: target,
    write(written: unknown) {
      const value = convert(written);
      const current = target.peek();
      if (!isSame(value, current)) target(value);
      // An input that shows "05" is to show 5 again.
      else if (!isSame(written, current)) target.notifySubscribers(value);
    },
  }).extend({ notify: 'always' });
  // With deferred updates its own value would be the old one until the end of the script task.
  converted.peek = () => target.peek();
  converted(target.peek());
  return converted;
}

/** Gives every observable what view models, settings and templates expect of it. */
export function installObservableExtensions(): void {
  Object.assign(subscribable.fn, extensions);
  extenders.type = convertWritten;
}
