import { expect, test } from 'vitest';
import { Signal } from './signal';

test('a pair of listener and context is called once, in order, until it is removed', () => {
  const signal = new Signal<[number, string]>();
  const calls: unknown[] = [];
  function listener(this: unknown, ...values: unknown[]) {
    calls.push([this, ...values]);
  }
  signal.add(listener, 'a');
  signal.add(listener, 'b');
  signal.add(listener, 'a');
  expect(signal.getNumListeners()).toBe(2);
  signal.dispatch(1, 'x');
  signal.remove(listener, 'a');
  signal.dispatch(2, 'y');
  expect(calls).toEqual([
    ['a', 1, 'x'],
    ['b', 1, 'x'],
    ['b', 2, 'y'],
  ]);
});
