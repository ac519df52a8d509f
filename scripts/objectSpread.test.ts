/*
 * Compares objectSpread with the real spread syntax, using members that are easy to copy wrongly,
 * and checks how it treats getters.
 */
import { expect, test } from 'vitest';
import objectSpread from './objectSpread.mjs';

test('objectSpread copies members like the spread syntax of the language', () => {
  const mark = Symbol('mark');
  // `JSON.parse` creates an own member "__proto__", whereas a literal would set the prototype.
  const parsed = JSON.parse('{"__proto__": {"admin": true}, "toString": 1, "a": 1}');
  const hidden = Object.defineProperty({ [mark]: 2 }, 'hidden', { value: 3 });
  let reads = 0;
  const counting = {
    get a() {
      return ++reads;
    },
  };
  // The empty objects fill the places of written-out members. `counting` therefore has the even
  // index 6, and its getter is read once.
  const copy = objectSpread({}, parsed, {}, hidden, {}, null, {}, counting) as typeof parsed;
  expect(copy).toEqual({ ...parsed, ...hidden, a: 1 });
  expect(Object.getPrototypeOf(copy)).toBe(Object.prototype);
  expect([copy.a, copy.a, copy.admin]).toEqual([1, 1, undefined]);
  expect(Object.keys(copy).sort()).toEqual(['__proto__', 'a', 'toString']);
});

test('a getter that is written into the new object stays a getter', () => {
  const written = {
    count: 0,
    get next() {
      return ++this.count;
    },
  };
  // `written` has index 1, so its getter is kept and counts in the copy.
  const copy = objectSpread({ a: 1 }, { b: 2 }, written) as typeof written;
  expect([copy.next, copy.next, written.count]).toEqual([1, 2, 0]);
});
