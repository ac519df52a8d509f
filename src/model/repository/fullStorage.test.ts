import { expect, test } from 'vitest';
import { rawSql } from './sql';
import { checks, listWaiting, start, useDevice } from './testing/storedChecks';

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
