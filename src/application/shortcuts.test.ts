// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { chooseShortcut, type Shortcut } from './shortcuts';

test.each([
  ['the workflow alone', 'check', 'one'],
  ['one of several workflows', 'tour', 'two'],
  ['every workflow', 'other', 'all'],
  ['no workflow', undefined, 'all'],
])('a key takes the shortcut for %s', (_, workflow, expected) => {
  const shortcut = (keyCode: number | string, routes: string[], actionPushed: string): Shortcut => ({
    keyCode,
    routes,
    actionPushed,
  });
  const shortcuts = [
    shortcut(7, ['check'], 'other key'),
    shortcut(5, [], 'all'),
    shortcut('5', ['tour', 'check'], 'two'),
    shortcut(5, ['check'], 'one'),
  ];
  expect(chooseShortcut(shortcuts, 5, workflow)?.actionPushed).toBe(expected);
  expect(chooseShortcut(shortcuts, 0, workflow)).toBeUndefined();
});
