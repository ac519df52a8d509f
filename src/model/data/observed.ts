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
 * Decorates a member that screens bind to. It is read and written like a plain field, but its value is in an observable
 * named "_" + name. This observable is made when the field gets its initial value.
 */
export function observed(prototype: object, name: string): void {
  install(prototype, name, false);
}

/** Does the same as `observed` for a value that the back-end needs: changing it also sets `changed` of the record. */
export function observedChange(prototype: object, name: string): void {
  install(prototype, name, true);
}

/** Defines a member that screens bind to, and that the record's JSON text contains under its own name. */
export function defineObserved(record: object, name: string, initial: unknown): void {
  const held = observable(initial);
  Object.defineProperty(record, `_${name}`, { value: held });
  Object.defineProperty(record, name, { enumerable: true, get: held, set: held });
}
