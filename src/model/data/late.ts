/**
 * What is made when somebody first asks for it: a depot has thousands of packages and statuses, and few of them ever
 * need theirs. From then on it is a member like any other.
 */
export function late(make: () => unknown) {
  return (prototype: object, name: string): void => {
    const hold = (record: object, value: unknown) => {
      Object.defineProperty(record, name, { value, writable: true, enumerable: true, configurable: true });
      return value;
    };
    Object.defineProperty(prototype, name, {
      configurable: true,
      // A loop over the members finds it, whether it is there or not.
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

/** What is there so far. */
export const isMade = (record: object, name: string): boolean =>
  Object.prototype.propertyIsEnumerable.call(record, name);
