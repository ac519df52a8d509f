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
  ['that is whole', 'SELECT 1'],
  ['of a newer version', 'UPDATE database_info SET version = 9999'],
  [
    'that has lost a table',
    "PRAGMA writable_schema = ON; UPDATE sqlite_master SET sql = '' WHERE name = 'tour'",
  ],
])('on a full storage the app works on with a database %s, and loses no check', async (_, change) => {
  const { disk, repository } = await useDevice();
  await repository.write(change.split(';').map(rawSql));
  disk.size = disk.used;
  for (const day of ['today', 'tomorrow'])
    expect([day, await listWaiting(await start(disk))]).toEqual([day, checks]);
});

test('a full storage without room for the newest form of the database holds the driver up for a moment only', async () => {
  startClock();
  const disk = await useOldDevice();
  disk.size = disk.used + 20_000;
  const repository = await start(disk, (end) => passTime(end, 5000));
  expect(await repository.loadNextWebserviceTasks(99)).toHaveLength(checks.length);
});

test('what a full storage has refused at first takes the place of nothing later', async () => {
  const { disk, repository } = await useDevice();
  disk.size = disk.used + 40_000;
  const saving = ['x'.repeat(30_000), 'later'].map((text) => repository.savePersistantData('entry', text));
  await Promise.allSettled(saving);
  expect(await repository.loadPersistantData('entry')).toBe('later');
});

test('on a full storage the driver works on, and what was sent makes room', async () => {
  const { disk, repository } = await useDevice();
  disk.size = disk.used;
  for (const no of checks) {
    await repository.savePersistantData(`entry ${no}`, 'x'.repeat(3000));
    await repository.deleteWebserviceTask(no);
  }
  expect(await repository.loadNextWebserviceTasks(99)).toEqual([]);
});

test('however little room was missing for a check, a refused one is not there after the next start', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  const disk = new PrivateDisk();
  await start(disk);
  disk.size = disk.used + 80_000;
  const startAnew = () => {
    // The last page ends with what it wanted to do later.
    vi.clearAllTimers();
    return start(disk);
  };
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
