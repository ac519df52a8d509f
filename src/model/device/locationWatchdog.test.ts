// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { modelWith } from '../testing/modelWith';

const MINUTE = 60_000;

beforeEach(() => {
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

test('a receiver without a position is reset after a while, and later the driver is asked to help', () => {
  // The checks run every 30 seconds from here on, so times in the expected list are whole minutes,
  // rounded down.
  const start = Date.now();
  const done: [string, number][] = [];
  const note = (what: string) => () => done.push([what, Math.floor((Date.now() - start) / MINUTE)]);
  let position: object | null = {};
  const watchdog = {
    enabled: true,
    condition: 'true',
    gpsResetTime: 15,
    gpsResetInterval: 5,
    rebootTime: 30,
  };
  const model = modelWith({
    mdSettings: { getSettings: () => watchdog },
    geoModule: { currentPosition: () => position },
    mdm: { resetGps: async () => note('reset')() },
    router: { routeTo: (route: string) => note(route)() },
  });
  model.startLocationWatchdog();
  vi.advanceTimersByTime(60 * MINUTE);
  position = null;
  vi.advanceTimersByTime(50 * MINUTE);
  // The outage starts at the check at 60.5 minutes. More than 15 minutes have passed at 76, more
  // than 5 since the last reset at 81.5 and 87, and more than 30 since the start at 91. The count
  // then begins again, which gives the reset at 106.5.
  expect(done).toEqual([
    ['reset', 76],
    ['reset', 81],
    ['reset', 87],
    ['locationWatchdog', 91],
    ['reset', 106],
  ]);
  // One check with a position ends the outage, so the next 14 minutes are too short for a reset.
  position = {};
  vi.advanceTimersByTime(MINUTE);
  position = null;
  vi.advanceTimersByTime(14 * MINUTE);
  watchdog.condition = 'false';
  vi.advanceTimersByTime(60 * MINUTE);
  expect(done).toHaveLength(5);
});
