/**
 * Decorates a member whose value is only made when it is first read. A depot has thousands of packages and statuses,
 * and most of them never need the value. After the first read, the member is like any other.
 */
export function lazy(make: () => unknown) {
  return (prototype: object, name: string): void => {
    const hold = (record: object, value: unknown) => {
      Object.defineProperty(record, name, { value, writable: true, enumerable: true, configurable: true });
      return value;
    };
    Object.defineProperty(prototype, name, {
      configurable: true,
      // A `for … in` loop finds the member even if its value was not made yet.
      enumerable: true,
      get() {
        return hold(this, make());
      },
      set(value: unknown) {
        hold(this, value);
      },
    });
  };
}

/** Whether the value of a `lazy` member was already made or set. */
export const isInitialized = (record: object, name: string): boolean =>
  Object.prototype.propertyIsEnumerable.call(record, name);
