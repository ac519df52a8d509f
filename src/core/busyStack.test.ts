/*
 * Takes three markers through the stack from the container and records each notification, to check
 * the lookup by type and the silence of repeated calls.
 */
import { expect, test } from 'vitest';
import { BusyItem, BusyItemType } from './busyItem';
import { BusyStack } from './busyStack';
import { Container } from './dependencyInjection';

test('the stack returns the newest marker of a type, and notifies of each real change once', () => {
  const stack = Container.get(BusyStack);
  const changes: unknown[] = [];
  stack.addListener((busy, item) => changes.push([busy, item.uniqueId]));

  const a = new BusyItem(BusyItemType.SYNC, true, 'a');
  const b = new BusyItem(BusyItemType.BACKGROUND, true, 'b');
  const c = new BusyItem(BusyItemType.SYNC, false, 'c');
  // `c` is not on the stack yet, so this removes nothing and notifies nobody. Of the two pushes
  // that follow, only the first counts.
  c.setIdle();
  c.setBusy();
  c.setBusy();
  expect(stack.getTop(BusyItemType.SYNC)).toBe(c);
  c.remove();
  // `b` is newer than `a`, but is skipped because its type is BACKGROUND.
  expect(stack.getTop(BusyItemType.SYNC)).toBe(a);
  expect(stack.findReverse((item) => item.uniqueId === 'b')).toBe(b);
  a.setIdle();
  expect(stack.getTop(BusyItemType.SYNC)).toBeUndefined();
  expect(changes).toEqual([
    [true, 'a'],
    [true, 'b'],
    [true, 'c'],
    [false, 'c'],
    [false, 'a'],
  ]);
});
