/*
 * Checks durations and timers with a fake clock that starts at 6:00 local time before each test.
 * `advanceTimersByTime` moves the clock, the counter and the timers together, while `setClock`
 * changes the date alone. That difference imitates a clock that somebody sets or a device that
 * sleeps.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { moment } from './date';
import { elapsedTime, startTimerAt, timeUntil } from './time';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 2, 10, 6, 0) });
  // Vitest runs the returned function after each test, so the real timers come back even if a test
  // fails.
  return () => vi.useRealTimers();
});
const setClock = (change: number) => vi.setSystemTime(Date.now() + change);

test('a measured time is right even if the clock is set back by years', () => {
  const start = elapsedTime();
  vi.advanceTimersByTime(HOUR);
  setClock(-100_000 * HOUR);
  vi.advanceTimersByTime(HOUR);
  expect(Math.round(elapsedTime() - start)).toBe(2 * HOUR);
});

test('a measured time includes the sleep of the device, although the counter stops', () => {
  const start = elapsedTime();
  setClock(8 * HOUR);
  expect(Math.round(elapsedTime() - start)).toBe(8 * HOUR);
});

test.each([
  ['06:00:01', 1000],
  ['06:00:00', 24 * HOUR],
  ['05:30', 23.5 * HOUR],
  ['soon', Number.NaN],
])('until %s it takes %d ms', (timeOfDay, delay) => {
  expect(timeUntil(timeOfDay, moment())).toBe(delay);
});

// The last number is the wait that remains after the change: five hours back from 6:00 is 1:00, so
// 8:00 is seven hours away. After the jump by years the timer is late by more than twelve hours,
// so it waits for the next 8:00.
test.each([
  ['right', 0, 2 * HOUR],
  ['five hours ahead before', -5 * HOUR, 7 * HOUR],
  ['an hour behind before', HOUR, HOUR],
  ['years behind before', 50_000 * 24 * HOUR, 2 * HOUR],
])('a timer for 8:00 calls back at 8:00 if the clock was %s', (_, change, wait) => {
  const callback = vi.fn();
  startTimerAt('08:00', callback);
  setClock(change);
  vi.advanceTimersByTime(wait - 1);
  expect(callback).not.toHaveBeenCalled();
  vi.advanceTimersByTime(MINUTE);
  expect(callback).toHaveBeenCalledTimes(1);
});

test('a timer that a sleeping device has missed calls back when it wakes up, unless it was cancelled', () => {
  const callback = vi.fn();
  startTimerAt('08:00', callback);
  startTimerAt('08:00', callback).cancel();
  // The timer next looks at the clock at 9:01. It is then 61 minutes late, less than the limit of
  // twelve hours, so it calls back. Both timers share the callback, so a single call also proves
  // the cancellation.
  setClock(3 * HOUR);
  vi.advanceTimersByTime(MINUTE);
  expect(callback).toHaveBeenCalledTimes(1);
});
