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
    /** Returns the first element of a list that has the same value under `key` as the sample. */
    find(key: string, sample: object): (T extends readonly (infer Element)[] ? Element : never) | undefined;
  }
  interface ObservableExtenderOptions<T> {
    /** Converts every written value to a text or a number. */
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
  // By default, an observable does not notify if its value stays the same. But an input may have to be corrected, see
  // below.
  target.extend({ notify: 'always' });
  const converted = computed({
    read: target,
    write(written: unknown) {
      const value = convert(written);
      const current = target.peek();
      if (!isSame(value, current)) target(value);
      // The value is the same, but an input that shows "05" has to show 5 again.
      else if (!isSame(written, current)) target.notifySubscribers(value);
    },
  }).extend({ notify: 'always' });
  // With deferred updates, `peek` would return the old value until the end of the script task.
  converted.peek = () => target.peek();
  converted(target.peek());
  return converted;
}

/** Adds to all observables the members that view models, settings and templates use. */
export function installObservableExtensions(): void {
  Object.assign(subscribable.fn, extensions);
  extenders.type = convertWritten;
}
