import { type Observable, observable } from 'knockout';

type Bound = Record<string, Observable | undefined>;

function install(prototype: object, name: string, marksChange: boolean): void {
  const backing = `_${name}`;
  Object.defineProperty(prototype, name, {
    configurable: true,
    get(this: Bound) {
      return this[backing]?.();
    },
    set(this: Bound, value: unknown) {
      const held = this[backing];
      if (held) held(value);
      else this[backing] = observable(value);
      if (held && marksChange) Object.assign(this, { changed: true });
    },
  });
}

/**
 * A member that screens bind to: read and written like a plain field, kept in an observable named "_" + name.
 * The field's initial value makes the observable.
 */
export function observed(prototype: object, name: string): void {
  install(prototype, name, false);
}

/** The same for what has to reach the back-end: writing it also sets `changed` of the record. */
export function observedChange(prototype: object, name: string): void {
  install(prototype, name, true);
}

/** A member that screens bind to and that stands in the record's JSON text, under its own name. */
export function defineObserved(record: object, name: string, initial: unknown): void {
  const held = observable(initial);
  Object.defineProperty(record, `_${name}`, { value: held });
  Object.defineProperty(record, name, { enumerable: true, get: held, set: held });
}
