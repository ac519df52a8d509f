/*
 * Limits the size of a simulated disk and checks that waiting requests and saved entries stay
 * consistent when writes are refused. Each `start` on the same disk stands for a new start of the
 * app, so it shows what was really stored.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { PrivateDisk, SECTOR } from '../../../platform/testing/privateDisk';
import { rawSql } from './sql';
import {
  checks,
  listWaiting,
  passTime,
  start,
  startClock,
  useDevice,
  useOldDevice,
} from './testing/storedChecks';

test.each([
  ['without faults', 'SELECT 1'],
  ['of a newer version', 'UPDATE database_info SET version = 9999'],
  [
    'that has lost a table',
    "PRAGMA writable_schema = ON; UPDATE sqlite_master SET sql = '' WHERE name = 'tour'",
  ],
])('the app works on a full storage with a database %s, and loses no check', async (_, change) => {
  const { disk, repository } = await useDevice();
  await repository.write(change.split(';').map(rawSql));
  disk.size = disk.used;
  // The second start works on what the first has left on the full disk.
  for (const day of ['today', 'tomorrow'])
    expect([day, await listWaiting(await start(disk))]).toEqual([day, checks]);
});

test('a full storage without room for an update of the database delays the driver only briefly', async () => {
  startClock();
  const disk = await useOldDevice();
  disk.size = disk.used + 20_000;
  const repository = await start(disk, (end) => passTime(end, 5000));
  expect(await repository.loadNextWebserviceTasks(99)).toHaveLength(checks.length);
});

test('a write that a full storage has refused at first does not replace a later one', async () => {
  const { disk, repository } = await useDevice();
  disk.size = disk.used + 40_000;
  const saving = ['x'.repeat(30_000), 'later'].map((text) => repository.savePersistantData('entry', text));
  // Either write may be refused, so the test waits until both have ended and checks only which
  // text remains.
  await Promise.allSettled(saving);
  expect(await repository.loadPersistantData('entry')).toBe('later');
});

test('the driver can work on a full storage, because sent requests make room', async () => {
  const { disk, repository } = await useDevice();
  disk.size = disk.used;
  // Each round needs room for a new entry before it deletes a request.
  for (const no of checks) {
    await repository.savePersistantData(`entry ${no}`, 'x'.repeat(3000));
    await repository.deleteWebserviceTask(no);
  }
  expect(await repository.loadNextWebserviceTasks(99)).toEqual([]);
});

test('a check that a full storage has refused does not appear after the next start', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  const disk = new PrivateDisk();
  await start(disk);
  disk.size = disk.used + 80_000;
  const startAnew = () => {
    // The timers of a page end when the page is closed.
    vi.clearAllTimers();
    return start(disk);
  };
  // The disk grows by one sector per round until the check fits, so that the storage runs full at
  // different points of the write. A refused check must leave nothing behind, and a stored one
  // must appear exactly once.
  for (let isStored = false; !isStored; disk.size += SECTOR) {
    const repository = await startAnew();
    const task = { no: 1, photo: 'x'.repeat(120_000) };
    isStored = await repository.saveWebserviceTask('setVehicleCheckResult', task).then(
      () => true,
      () => false,
    );
    const waiting = await (await startAnew()).loadNextWebserviceTasks(2);
    expect(waiting).toHaveLength(isStored ? 1 : 0);
  }
});
