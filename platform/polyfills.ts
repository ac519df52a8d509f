/** Adds library functions that the oldest web views lack, as far as the app and its libraries use them. */

// If `globalThis` is missing, `self` is the global object.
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

const { sort } = Array.prototype;
const byText = (a: unknown, b: unknown): number => {
  const [first, second] = [`${a}`, `${b}`];
  return first < second ? -1 : Number(first > second);
};

const alike = Array.from({ length: 11 }, (_, index) => index);
// Before Chrome 70, `sort` changes the order of equal elements if a list has more than ten elements.
if (String([...alike].sort(() => 0)) !== String(alike))
  Array.prototype.sort = function <T>(this: T[], compare: (a: T, b: T) => number = byText) {
    const present = this.filter(() => true);
    const entries = present
      .filter((element) => element !== undefined)
      .map((element, index) => ({ element, index }));
    sort.call(entries, (a, b) => compare(a.element, b.element) || a.index - b.index);
    // Undefined elements are not compared. They come after all others, and the gaps of the list come last.
    for (let at = 0; at < this.length; at++)
      if (at < present.length) this[at] = entries[at]?.element as T;
      else delete this[at];
    return this;
  };
