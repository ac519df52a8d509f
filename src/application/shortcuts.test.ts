// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { chooseShortcut, type Shortcut } from './shortcuts';

test.each([
  ['the one for this workflow alone, wherever it is in the list', ['', 'tour,check', 'check'], 'check'],
  ['the one for fewer workflows', ['tour,check,menu', 'check,tour'], 'check,tour'],
  ['a later one for some workflows instead of one for all', ['', 'tour,check'], 'tour,check'],
  ['a later one for all workflows instead of one for some', ['tour,check', ''], ''],
  ['the one for all workflows if the other one is for another workflow', ['', 'tour'], ''],
  ['none if only other workflows are named', ['tour'], undefined],
])('the shortcut of a key is %s', (_, routeLists, expected) => {
  const shortcuts = routeLists.map(
    (text): Shortcut => ({ keyCode: '5', routes: text ? text.split(',') : [] }),
  );
  const otherKey = { keyCode: 7, routes: ['check'] };
  expect(chooseShortcut([otherKey, ...shortcuts], 5, 'check')?.routes.join()).toBe(expected);
  expect(chooseShortcut([{ keyCode: 0, routes: [] }], 0, 'check')).toBeUndefined();
});
