/** What the oldest web views lack of the language's library, as far as the app and its libraries use it. */

// Where `globalThis` is missing, `self` is the page.
const root = typeof self === 'undefined' ? globalThis : self;

function define(owner: object, name: string, value: unknown): void {
  if (!(name in owner)) Object.defineProperty(owner, name, { value, configurable: true, writable: true });
}

function getPadding(text: string, length: number, filler = ' '): string {
  const missing = length - text.length;
  return missing > 0 && filler ? filler.repeat(Math.ceil(missing / filler.length)).slice(0, missing) : '';
}

define(root, 'globalThis', root);

define(String.prototype, 'padStart', function (this: string, length: number, filler?: string) {
  return getPadding(this, length, filler) + this;
});

define(String.prototype, 'padEnd', function (this: string, length: number, filler?: string) {
  return this + getPadding(this, length, filler);
});

define(Array.prototype, 'flatMap', function <T>(this: T[], map: (value: T, index: number) => unknown) {
  return ([] as unknown[]).concat(...this.map((value, index) => map(value, index)));
});
