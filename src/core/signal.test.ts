/*
 * Checks which listeners a signal keeps and calls, and that an error thrown in one of them stays
 * inside `dispatch`.
 */
import { expect, test, vi } from 'vitest';
import { Signal } from './signal';

test('a pair of listener and context is called once, in order, until it is removed', () => {
  const signal = new Signal<[number, string]>();
  const calls: unknown[] = [];
  // A plain function, because an arrow function would ignore the context that `dispatch` passes as
  // `this`.
  function listener(this: unknown, ...values: unknown[]) {
    calls.push([this, ...values]);
  }
  signal.add(listener, 'a');
  signal.add(listener, 'b');
  // Repeats the first pair, so the count stays at 2.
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

test('the error of a listener is reported, and affects neither the other listeners nor the caller', () => {
  const signal = new Signal();
  // Replaces the console output, so the expected error is counted but not printed.
  const report = vi.spyOn(console, 'error').mockReturnValue();
  const next = vi.fn();
  signal.add(() => {
    throw new Error('no');
  });
  signal.add(next);
  signal.dispatch();
  expect([next.mock.calls.length, report.mock.calls.length]).toEqual([1, 1]);
  report.mockRestore();
});
