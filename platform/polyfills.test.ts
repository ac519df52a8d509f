/*
 * Checks the replacement of `sort` against the native one. Each case first sorts a copy natively,
 * then installs an unstable `sort`, loads the library afresh so that it replaces this one, and
 * compares the results.
 */
import { expect, test, vi } from 'vitest';

const { sort } = Array.prototype;

/** Sorts like web views before Chrome 70, in which equal elements of long lists change places. */
function sortUnstably<T>(this: T[], compare?: (a: T, b: T) => number): T[] {
  // Reversing first makes a stable native sort swap equal elements: of the 30 names, N0 with index
  // 27 then precedes index 0.
  return sort.call(this.length > 10 ? this.reverse() : this, compare as never) as T[];
}

const names = Array.from({ length: 30 }, (_, index) => ({ name: `N${index % 3}`, index }));
const byName = (a: { name: string }, b: { name: string }) => a.name.localeCompare(b.name);
const numbers = [10, 9, '10', undefined, 1, '9', null, 2, 30, '1', undefined, '2'];
/**
 * Leaves gaps at 12 and 14, while 3 and 10 hold undefined.
 */
const withGaps: unknown[] = Object.assign(Array(15), numbers, { 13: 5 });

test.each([
  ['equal elements keep their order', names, byName],
  ['without a comparer, elements are compared as texts', numbers, undefined],
  ['undefined elements come last, followed by gaps', withGaps, undefined],
  ['gaps and undefined are not compared', withGaps, (a: unknown, b: unknown) => Number(b) - Number(a)],
  ['a comparer may return NaN', names, () => Number.NaN],
  ['a list may be empty', [], undefined],
])('old web views sort like new ones: %s', async (_, list: unknown[], compare) => {
  const expected = list.slice().sort(compare as never);
  const sorted = list.slice();
  Array.prototype.sort = sortUnstably;
  try {
    // A cached module would not run again, so later cases would keep the unstable `sort`.
    vi.resetModules();
    await import('./library');
    expect(Array.prototype.sort).not.toBe(sortUnstably);
    expect(sorted.sort(compare as never)).toBe(sorted);
  } finally {
    Array.prototype.sort = sort;
  }
  // Unlike `toEqual`, this tells gaps from undefined.
  expect(sorted).toStrictEqual(expected);
});
