// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { chooseShortcut, type Shortcut } from './shortcuts';

test.each([
  ['the workflow alone, wherever it stands', ['', 'tour,check', 'check'], 'check'],
  ['fewer workflows', ['tour,check,menu', 'check,tour'], 'check,tour'],
  ['some workflows after one for all', ['', 'tour,check'], 'tour,check'],
  ['all after some', ['tour,check', ''], ''],
  ['all, where others are named', ['', 'tour'], ''],
  ['nothing, where only others are named', ['tour'], undefined],
])('a key takes the shortcut for %s', (_, routeLists, expected) => {
  const shortcuts = routeLists.map(
    (text): Shortcut => ({ keyCode: '5', routes: text ? text.split(',') : [] }),
  );
  const otherKey = { keyCode: 7, routes: ['check'] };
  expect(chooseShortcut([otherKey, ...shortcuts], 5, 'check')?.routes.join()).toBe(expected);
  expect(chooseShortcut([{ keyCode: 0, routes: [] }], 0, 'check')).toBeUndefined();
});
