import { expect, test } from 'vitest';
import { parseMasterData } from './parseMasterData';
import { findSetting, mergeSettings } from './settingsTree';

test('objects are merged, everything else is replaced', () => {
  const base = { a: { list: [1, 2], text: 'x', kept: 1 }, b: { c: 1 }, d: 1 };
  const override = { new: 1, a: { list: [3], text: null }, b: 'off', d: { e: 1 } };
  const merged = mergeSettings(base, override);
  expect(merged).toEqual({ a: { list: [3], text: null, kept: 1 }, b: 'off', d: { e: 1 }, new: 1 });
  expect(Object.keys(merged)).toEqual(['a', 'b', 'd', 'new']);
  expect(base.a.list).toEqual([1, 2]);
  expect(mergeSettings(base, undefined)).toBe(base);
});

test('a configuration cannot reach the prototype of all objects', () => {
  const merged = mergeSettings({ a: {} }, JSON.parse('{"__proto__":{"x":1},"a":{"__proto__":{"x":1}}}'));
  expect([merged.x, (merged.a as { x?: number }).x, ({} as { x?: number }).x]).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
});

test.each([
  ['a.b', { c: 1 }],
  ['a.b.c', 1],
  ['off.x.y', false],
  ['zero.x', 0],
  ['nothing.x', null],
  ['missing.x.y', undefined],
])('the setting at %s', (path, value) => {
  const tree = { a: { b: { c: 1 } }, off: false, zero: 0, nothing: null };
  expect(findSetting(tree, path)).toEqual(value);
});

test.each([
  ['{"a":"http://x/*y*/"}', { a: 'http://x/*y*/' }],
  ['// catalogue\n{ "a": "\\"//", /* one\n two */ "b": [1] // end\n}', { a: '"//', b: [1] }],
  ["/* rules */\n{ a: /^[0-9]+$/.test('12'), b: 'x' }", { a: true, b: 'x' }],
])('the master data %s', (text, value) => {
  expect(parseMasterData(text)).toEqual(value);
});
