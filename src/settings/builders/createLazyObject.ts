/** Returns an object with these members. Each one is made when it is first read. */
export function createLazyObject(
  names: Iterable<string>,
  make: (name: string) => unknown,
): Record<string, unknown> {
  const members = {};
  for (const name of names) {
    const get = () => {
      const value = make(name);
      Object.defineProperty(members, name, { value });
      return value;
    };
    Object.defineProperty(members, name, { get, configurable: true, enumerable: true });
  }
  return members;
}
