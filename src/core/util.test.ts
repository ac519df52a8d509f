/*
 * Tests the general helpers for object paths, numbers, versions, patterns, amounts, base64, paired
 * lists and the browser engine's version. Most cases are tables of inputs and results, chosen at
 * the edges of the rules: missing values, mixed formats and partly matching input.
 */
import { observable } from 'knockout';
import { expect, test, vi } from 'vitest';
import * as util from './util';

test('a path leads to a value, but a member whose name is the whole path takes precedence', () => {
  // The member "a.b" competes with the path through `a`, whose `b` is null. So "a.b" gives 1,
  // while "a.b.c" finds no such member, ends at the null and gives undefined.
  const object = { a: { b: null }, 'a.b': 1, list: [{ id: 1 }, null, { id: 2 }] };
  expect(util.getObjectValue(object, 'a.b')).toBe(1);
  expect(util.getObjectValue(object, 'a.b.c')).toBeUndefined();
  expect(util.getObjectValue(object, 'list.length')).toBe(3);
  expect(util.getObjectValue(object, 'list.id')).toBeUndefined();
  // With the last argument, a list on the path is read element by element. The null element keeps
  // its place as undefined, so positions still match those of the list.
  expect(util.getObjectValue(object, 'list.id', true)).toEqual([1, undefined, 2]);
  expect(util.getObjectValue(null, 'a')).toBeUndefined();
});

test('missing objects on a path are created, and observables are only written if the caller wants that', () => {
  const value = observable(1);
  const object: Record<string, unknown> = { a: null, value };
  // With "/" as the separator, "b.c" is a single name. The null in `a` is replaced by a new object
  // that takes the value.
  util.setObjectValue(object, 'a/b.c', 5, '/');
  util.setObjectValueCheckKo(object, 'value', 2);
  expect(object).toEqual({ a: { 'b.c': 5 }, value });
  expect(value()).toBe(2);
  // Without the check for observables, the member itself is overwritten and the observable is lost
  // from the object.
  util.setObjectValue(object, 'value', 3);
  expect(object.value).toBe(3);
});

test('numbers can be changed in plain values, texts and observables', () => {
  const count = observable<unknown>('0');
  // The text "0" is read as a number. With the last argument, the result stops at 0 instead of
  // reaching -1. The later decrement lacks this limit, so it gives -3, which `switchSign` turns
  // into 3.
  expect(util.incrementValue(count, -1, true)).toBe(count);
  expect(count()).toBe(0);
  util.decrementValue(count, 3);
  util.switchSign(count);
  expect(count()).toBe(3);
  expect(util.incrementValue('7 pieces')).toBe(8);
  // A value that is no number counts as 0.
  expect(util.incrementValue(Number.NaN)).toBe(1);
});

test.each([
  ['1.06.01', '1.6.1', 0],
  ['1.10', '1.9', 1],
  ['1.2', '1.2.0', -1],
  ['1.2.1', '1.2', 1],
  ['1.x', '1.0', -1],
  [undefined, '', 0],
  ['', '0', -1],
])('comparing the versions "%s" and "%s" returns %d', (a, b, sign) => {
  // Only the sign matters, not the size of the difference. "1.2" and "1.2.0" agree in their shared
  // parts, so the longer one is greater, and a part such as "x" comes even before 0.
  expect(Math.sign(util.compareVersions(a, b))).toBe(sign);
});

test.each([
  ['Vehicle', 'veh%', true],
  ['Vehicle', 'v_hicle', true],
  ['Vehicle', 'veh', false],
  ['a.b\nc', 'A.B%', true],
  ['axb', 'a.b', false],
  ['', '%', false],
])('whether %j matches the pattern %j: %s', (text, pattern, like) => {
  // The dot in a pattern is an ordinary character, and "%" also matches line breaks. An empty text
  // matches nothing, not even "%".
  expect(util.stringLike(text, pattern)).toBe(like);
});

test.each([
  [12.5, '12,50', 12.5],
  ['12.5', '12,50', 12.5],
  ['12,5', '12,50', 12.5],
  ['1.234,50', '1234,50', 1234.5],
])('the amount %j is written as "%s"', (amount, text, value) => {
  // The text form has a decimal comma, two decimals and no thousands separator. A single dot in
  // the input is a decimal point, but in "1.234,50" it separates thousands.
  expect(util.formatPayment(amount, true)).toBe(text);
  expect(util.formatPayment(amount)).toBe(value);
});

test('bytes are encoded and decoded in both alphabets', () => {
  // The first three bytes split into the six-bit values 62, 63, 62 and 62, exactly those whose
  // characters differ between the two alphabets. The fourth byte leaves an incomplete group, which
  // shows the padding.
  const bytes = Uint8Array.of(251, 255, 190, 1);
  expect(util.uint8ToBase64(bytes)).toBe('+/++AQ==');
  expect(util.uint8ToBase64(bytes, true)).toBe('-_--AQ');
  // More bytes than are converted at once.
  const many = new Uint8Array(100_000).map((_, index) => index);
  expect(util.uint8ToBase64(many)).toBe(Buffer.from(many).toString('base64'));
  expect(util.base64ToUint8('+/++AQ==')).toEqual(bytes);
  expect(util.base64ToUint8('-_--AQ', true)).toEqual(bytes);
  // Five characters leave one over after a group of four, and its six bits cannot hold a byte.
  expect(() => util.base64ToUint8('abcde', true)).toThrow('Illegal base64url string');
});

test('each element of paired lists appears once, with its partner if it has one', () => {
  const cell = (element: string, _: string[], partner?: string) => `${element}:${partner ?? '-'}`;
  const sameLetter = (a: string, b: string) => a[0] === b[0];
  // Each row belongs to one element and has a cell per list. "a1" takes the first match of each
  // other list, "a2" and "a4", so "a3" finds no free partner and gets its own row.
  expect(util.intersectObj(sameLetter, cell, ['a1', 'b1'], ['a2', 'a3', 'c2'], ['c3', 'a4'])).toEqual([
    ['a1:a1', 'a1:a2', 'a1:a4'],
    ['b1:b1', 'b1:-', 'b1:-'],
    ['a3:-', 'a3:a3', 'a3:-'],
    ['c2:-', 'c2:c2', 'c2:c3'],
  ]);
});

// All four parts of the version are required, so "61.0" gives null just like another browser.
test.each([
  ['Mozilla/5.0 (Linux; wv) Chrome/61.0.3163.98 Mobile', { major: 61, minor: 0, build: 3163, patch: 98 }],
  ['Mozilla/5.0 Chrome/61.0 Mobile', null],
  ['Mozilla/5.0 Firefox/140.0', null],
])('the engine version is read from %s', (userAgent, version) => {
  vi.stubGlobal('navigator', { userAgent });
  expect(util.getChromiumVersion()).toEqual(version);
  vi.unstubAllGlobals();
});
