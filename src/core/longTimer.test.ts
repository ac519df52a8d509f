/*
 * Checks timers that last longer than a browser timer can, by moving a fake clock through days in
 * an instant.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startLongInterval, startLongTimer } from './longTimer';

const DAY = 86_400_000;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

test('a timer of two months fires after two months', () => {
  const callback = vi.fn();
  // 60 days are 5,184,000,000 ms, more than the 2,147,483,647 that fit into the delay of a browser
  // timer.
  startLongTimer(callback, 60 * DAY);
  vi.advanceTimersByTime(60 * DAY - 1);
  expect(callback).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(callback).toHaveBeenCalledTimes(1);
});

test('a timer of two months can be cancelled shortly before its end', () => {
  const callback = vi.fn();
  const timer = startLongTimer(callback, 60 * DAY);
  vi.advanceTimersByTime(59 * DAY);
  // By now the first timeout has been replaced by many others, so cancelling has to clear the
  // latest one.
  timer.cancel();
  vi.advanceTimersByTime(DAY);
  expect(callback).not.toHaveBeenCalled();
});

test('an interval of two months calls back until it is cancelled', () => {
  const callback = vi.fn();
  const timer = startLongInterval(callback, 60 * DAY);
  // The periods end after 60, 120 and 180 days, which makes three calls.
  vi.advanceTimersByTime(181 * DAY);
  expect(callback).toHaveBeenCalledTimes(3);
  timer.cancel();
  vi.advanceTimersByTime(60 * DAY);
  expect(callback).toHaveBeenCalledTimes(3);
});

test('a timer that ends while the device sleeps calls back within a minute after that', () => {
  const callback = vi.fn();
  startLongTimer(callback, DAY);
  vi.advanceTimersByTime(0.4 * DAY);
  // The clock of the device went on, the timers did not.
  vi.setSystemTime(Date.now() + 0.7 * DAY);
  expect(callback).not.toHaveBeenCalled();
  // By the clock 1.1 days have passed, so the next check finds no time left.
  vi.advanceTimersByTime(60_000);
  expect(callback).toHaveBeenCalledTimes(1);
});
