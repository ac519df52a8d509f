/** What the oldest web views lack of the language's library, as far as the app and its libraries use it. */

// `globalThis` itself may be missing, and so may `self` where there is no page.
const root = typeof self === 'undefined' ? globalThis : self;

function define(owner: object, name: string, value: unknown): void {
  if (!(name in owner)) Object.defineProperty(owner, name, { value, configurable: true, writable: true });
}

define(root, 'globalThis', root);

define(Object, 'fromEntries', (entries: Iterable<[PropertyKey, unknown]>) => {
  const result: Record<PropertyKey, unknown> = {};
  for (const [key, value] of entries) result[key] = value;
  return result;
});
