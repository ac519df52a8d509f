import { beforeEach, expect, test, vi } from 'vitest';
import { moment } from './date';
import { elapsedTime, startTimerAt, timeUntil } from './time';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 2, 10, 6, 0) });
  return () => vi.useRealTimers();
});
const setClock = (change: number) => vi.setSystemTime(Date.now() + change);

test('a clock that is set back, even by years, does not make anything last longer', () => {
  const start = elapsedTime();
  vi.advanceTimersByTime(HOUR);
  setClock(-100_000 * HOUR);
  vi.advanceTimersByTime(HOUR);
  expect(Math.round(elapsedTime() - start)).toBe(2 * HOUR);
});

test('the sleep of the device counts, although its counter stands still', () => {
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

test.each([
  ['right', 0, 2 * HOUR],
  ['five hours ahead before', -5 * HOUR, 7 * HOUR],
  ['an hour behind before', HOUR, HOUR],
  ['years behind before', 50_000 * 24 * HOUR, 2 * HOUR],
])('what is due at eight comes at eight when the clock was %s', (_, change, wait) => {
  const callback = vi.fn();
  startTimerAt('08:00', callback);
  setClock(change);
  vi.advanceTimersByTime(wait - 1);
  expect(callback).not.toHaveBeenCalled();
  vi.advanceTimersByTime(MINUTE);
  expect(callback).toHaveBeenCalledTimes(1);
});

test('what a sleeping device has missed this morning comes when it wakes; a cancelled timer never does', () => {
  const callback = vi.fn();
  startTimerAt('08:00', callback);
  startTimerAt('08:00', callback).cancel();
  setClock(3 * HOUR);
  vi.advanceTimersByTime(MINUTE);
  expect(callback).toHaveBeenCalledTimes(1);
});
