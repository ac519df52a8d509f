/*
 * Checks when a stored version of master data comes into use: at once, at a planned time, or when
 * a newer app starts. The rows act as the database and outlive a call of start, so a second call
 * within a test behaves like a restart with the same data. Time is simulated, and the signals
 * record the order in which listeners are told.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Device } from '../contracts/device';
import type { MasterDataVersion } from '../contracts/model';
import { moment } from '../core/date';
import { MdStorage } from './mdStorage';
import { createMasterDataTable } from './testing/memoryMasterData';

/**
 * Lies between 2.9.0 and 2.11.0 only if the parts are compared as numbers. Compared as text, 2.9.0
 * would be the newest.
 */
const APP_VERSION = '2.10.0';
let rows: MasterDataVersion[];

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2024, 0, 1, 10) });
  rows = [];
});
afterEach(() => {
  vi.useRealTimers();
});

/** Starts a version of the app with the data that earlier starts have stored. */
async function start(appVersion = APP_VERSION) {
  const storage = new MdStorage();
  storage.app.version = appVersion;
  // The storage's listener replaces this function during initialize, and the return below hands
  // out the one held by then.
  let changeClock = () => {};
  const device: Device = {
    getDeviceDescription: () => '',
    addSystemClockChangedListener: (listener) => {
      changeClock = listener;
    },
  };
  await storage.initialize(createMasterDataTable(rows), device);
  const element = storage.getElement<string>('vehicle');
  const signals: string[] = [];
  // The listeners are added before a test calls element.initialize, so its signals are recorded
  // too.
  element.updateEvent.add((content) => signals.push(`update ${content}`));
  element.activationEvent.add(() => signals.push('activation'));
  return { storage, element, signals, changeClock };
}

const active = () => rows.filter((row) => row.active).map((row) => row.content);

test('a version for this app version or for all becomes active at once', async () => {
  const { storage, element, signals } = await start();
  await element.save(APP_VERSION, 'A', null, 'first');
  await element.save(null, 'B', undefined, 'second');
  expect(signals).toEqual(['update first', 'activation', 'update second', 'activation']);
  expect(active()).toEqual(['second']);
  expect([element.getSoftwareVersion(), element.getVersion(), element.getContent()]).toEqual([
    '',
    'B',
    'second',
  ]);
  // Lets pending work finish. Afterwards only version B is listed, without its content.
  await vi.advanceTimersByTimeAsync(0);
  expect(storage.getVersions()).toMatchObject([{ version: 'B', content: undefined }]);
});

test('a version for a newer app version waits until that runs, and one for an older is not stored', async () => {
  const { element, signals } = await start();
  await element.save('2.9.0', 'old', null, 'old');
  await element.save('2.11.0', 'new', null, 'new');
  expect(signals).toEqual([]);
  expect(rows).toMatchObject([{ version: 'new', active: 0 }]);

  const updated = await start('2.11.0');
  expect(await updated.element.initialize()).toMatchObject({ version: 'new' });
  expect(updated.signals).toEqual(['update new', 'activation']);
  expect(active()).toEqual(['new']);
});

test('planned versions become active one after the other, even after months', async () => {
  const { element, signals } = await start();
  // The later version is saved first, so the order of activation must come from the planned times.
  await element.save(APP_VERSION, 'C', moment().add(90, 'days'), 'later');
  await element.save(APP_VERSION, 'B', moment().add(40, 'days'), 'planned');
  // 40 days are 3,456,000,000 ms, more than the 2,147,483,647 ms that a single setTimeout can
  // wait. The simulated time stops 1 ms before the plan.
  await vi.advanceTimersByTimeAsync(moment.duration(40, 'days').asMilliseconds() - 1);
  expect(signals).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect(signals).toEqual(['update planned', 'activation']);
  await vi.advanceTimersByTimeAsync(moment.duration(50, 'days').asMilliseconds());
  expect(signals.slice(2)).toEqual(['update later', 'activation']);
  expect(active()).toEqual(['later']);
});

test('a planned version becomes active when the clock is set to a later time', async () => {
  const { element, signals, changeClock } = await start();
  await element.save(APP_VERSION, 'B', moment().add(1, 'hour'), 'planned');
  // This moves the clock from 10:00 to 12:00 UTC without firing timers, so the version planned for
  // 11:00 depends on the clock listener.
  vi.setSystemTime(moment().add(2, 'hours').valueOf());
  changeClock();
  // A repeated clock signal must not activate the version twice.
  changeClock();
  await vi.advanceTimersByTimeAsync(0);
  await vi.advanceTimersByTimeAsync(0);
  expect(signals).toEqual(['update planned', 'activation']);
});

test('without a version for this app version, the active one stays in use', async () => {
  const first = await start();
  await first.element.save(APP_VERSION, 'A', null, 'stored');
  const updated = await start('2.11.0');
  await updated.element.initialize();
  // The version is already active, so its content is announced without an activation.
  expect(updated.signals).toEqual(['update stored']);
  expect(updated.element.getSoftwareVersion()).toBe(APP_VERSION);
});

test('a version that cannot be stored does not replace the one in use', async () => {
  const { storage, element, signals } = await start();
  await element.save(null, 'A', null, 'first');
  // Only the second save fails, so the two signals counted below come from the first.
  vi.spyOn(storage, 'saveToDB').mockRejectedValue(new Error('disk full'));
  await expect(element.save(null, 'B', null, 'second')).rejects.toThrow('disk full');
  expect(signals).toHaveLength(2);
  expect(element.getContent()).toBe('first');
});
