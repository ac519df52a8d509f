/*
 * Checks how a configuration is laid over default settings and how single settings are then found.
 * The cases cover the immediate and the deferred merge, the return to defaults for unusable
 * values, lookup by dotted path, and the parsing of master data texts. Several checks compare
 * identity or count calls, because unchanged settings must not be copied and unread modules must
 * not be created.
 */
import { expect, test, vi } from 'vitest';
import { createLazyObject } from '../settings/builders/createLazyObject';
import { parseMasterData } from './parseMasterData';
import {
  findSetting,
  mergeSettings,
  mergeWhenRead,
  replaceUnusable,
  type SettingsTree,
} from './settingsTree';

test('objects are merged, everything else is replaced', () => {
  const base = { a: { list: [1, 2], text: 'x', kept: 1 }, b: { c: 1 }, d: 1 };
  const override = { new: 1, a: { list: [3], text: null }, b: 'off', d: { e: 1 } };
  const merged = mergeSettings(base, override);
  expect(merged).toEqual({ a: { list: [3], text: null, kept: 1 }, b: 'off', d: { e: 1 }, new: 1 });
  // `toEqual` ignores the order of members, so it is checked here: those of the base come first,
  // although the override begins with `new`.
  expect(Object.keys(merged)).toEqual(['a', 'b', 'd', 'new']);
  expect(base.a.list).toEqual([1, 2]);
  // Without an override, the base itself is returned, not a copy.
  expect(mergeSettings(base, undefined)).toBe(base);
});

test('a settings module is created and merged once, when it is first read', () => {
  const make = vi.fn((name: string) => ({ name, list: [1] }));
  const merged = mergeWhenRead(createLazyObject(['b', 'a', 'c'], make), { new: 1, a: { list: [] }, c: null });
  expect(Object.keys(merged)).toEqual(['b', 'a', 'c', 'new']);
  // Listing the names must not create a module. Reading `a` below creates only that one, and a
  // second read returns the same object.
  expect(make).not.toHaveBeenCalled();
  expect(findSetting(merged, 'a.list')).toEqual([]);
  expect(merged.a).toBe(merged.a);
  expect(make.mock.calls).toEqual([['a']]);
  expect(JSON.stringify(merged)).toBe(
    '{"b":{"name":"b","list":[1]},"a":{"name":"a","list":[]},"c":null,"new":1}',
  );
});

test.each([mergeSettings, mergeWhenRead])(
  'a configuration cannot change the prototype of all objects',
  (merge) => {
    // `JSON.parse` makes `__proto__` an ordinary own member, as in a configuration that arrives as
    // text. In an object literal, it would set the prototype instead, and the merge would not meet
    // the name.
    const merged = merge({ a: {} }, JSON.parse('{"__proto__":{"x":1},"a":{"__proto__":{"x":1}}}'));
    expect([merged.x, (merged.a as { x?: number }).x, ({} as { x?: number }).x]).toEqual([
      undefined,
      undefined,
      undefined,
    ]);
  },
);

test('a setting is replaced by its default if it should be a group or a list and is not', () => {
  const normal = {
    page: { ok: { click: 'next' }, size: { width: 1 }, text: 'a' },
    menu: [{ caption: 'b' }],
    types: ['c'],
  };
  const read = (configuration: object) => {
    const faults: string[] = [];
    const merged = mergeSettings(normal, configuration as SettingsTree);
    const usable = replaceUnusable(merged, normal, 'check', (path) => faults.push(path));
    return { usable: usable as typeof normal, faults, merged };
  };
  // Even an empty text is unusable for `page` and `size`, because their defaults have no `click`.
  // In the second check only `size` falls back, while the valid `text` beside it is kept.
  for (const none of [null, 'none', [], 7, false, '']) {
    expect(read({ page: none })).toMatchObject({ usable: normal, faults: ['check.page'] });
    expect(read({ page: { size: none, text: 'x' } }).usable.page).toEqual({ ...normal.page, text: 'x' });
  }
  // An object cannot replace a list, and null cannot replace even a list of texts.
  expect(read({ menu: {}, types: null })).toMatchObject({
    usable: normal,
    faults: ['check.menu', 'check.types'],
  });
  // These values are intended: an empty text removes a button, and one text may replace a list.
  for (const meant of [
    { page: { ok: '', text: null } },
    { types: 'c', menu: [] },
    { page: { ok: {} } },
    { own: null },
  ]) {
    // With nothing to replace, `replaceUnusable` returns the very object it was given. The member
    // `own` has no default, so it is not checked.
    const { usable, merged, faults } = read(meant);
    expect([usable === merged, faults]).toEqual([true, []]);
  }
});

test.each([
  ['a.b', { c: 1 }],
  ['a.b.c', 1],
  ['off.x.y', false],
  ['zero.x', 0],
  ['nothing.x', null],
  ['missing.x.y', undefined],
])('the setting at the path "%s" is found', (path, value) => {
  const tree = { a: { b: { c: 1 } }, off: false, zero: 0, nothing: null };
  expect(findSetting(tree, path)).toEqual(value);
});

// The first text is plain JSON whose string merely looks like comments. The second becomes JSON
// once its comments are removed, and the string with an escaped quote must survive this. The third
// is still no JSON then, so it is evaluated as an expression.
test.each([
  ['{"a":"http://x/*y*/"}', { a: 'http://x/*y*/' }],
  ['// catalogue\n{ "a": "\\"//", /* one\n two */ "b": [1] // end\n}', { a: '"//', b: [1] }],
  ["/* rules */\n{ a: /^[0-9]+$/.test('12'), b: 'x' }", { a: true, b: 'x' }],
])('master data are parsed: %s', (text, value) => {
  expect(parseMasterData(text)).toEqual(value);
});
