/*
 * Checks that the app starts and keeps its queued checks on a full disk and on one with a worn
 * sector. `useDevice` fills a disk, a test then limits or damages it, and `start` opens it again,
 * handing each error to `makeWay` before the next try. `listWaiting` first writes something, which
 * proves that the app can still store data, and then reads the queue.
 */
import { expect, test } from 'vitest';
import { PrivateDisk, SECTOR } from '../../../platform/testing/privateDisk';
import { Container } from '../../core/dependencyInjection';
import { File } from '../../device/file';
import { openDatabase } from '../../device/sqlite';
import { Repository } from './repository';
import { rawSql } from './sql';
import { startRepository } from './testing/startRepository';

/** Starts the app until it works, as a driver does who taps "Try again". */
async function start(disk: PrivateDisk): Promise<Repository> {
  for (let tries = 1; tries <= 3; tries++) {
    const { sqlite, file, reporting } = await disk.openPage();
    await Container.get(File).initialize(file);
    try {
      const repository = await startRepository(sqlite!);
      await repository.verifyIntegrity();
      await repository.forgetRescued();
      // The large report takes up space on purpose. If it is refused, as on a full disk, the start
      // still counts as successful.
      await reporting!.insertReports([{ timestamp: 1, text: 'x'.repeat(50_000) }]).catch(() => undefined);
      return repository;
    } catch (error) {
      // A fresh repository does this, since the failed start may not have returned one.
      await new Repository().makeWay(error);
    }
  }
  throw new Error('The app does not start any more');
}

const checks = Array.from({ length: 20 }, (_, index) => index + 1);

/** A device with checks that wait for the back-end. Some have a photo, which has pages of its own. */
async function useDevice(): Promise<{ disk: PrivateDisk; repository: Repository }> {
  const disk = new PrivateDisk();
  const repository = await start(disk);
  for (const no of checks) {
    // Checks 5, 10, 15 and 20 get the large photo.
    const photo = 'x'.repeat(no % 5 === 0 ? 100_000 : 900);
    await repository.saveWebserviceTask('setVehicleCheckResult', { no, photo }, `R${no}`);
  }
  return { disk, repository };
}

async function listWaiting(repository: Repository): Promise<number[]> {
  // The driver can work.
  await repository.savePersistantData('lastEntry', 'x'.repeat(20_000));
  return (await repository.loadNextWebserviceTasks(99)).map(({ parameters }) => parameters.no);
}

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
  // From here on, the disk has no room beyond what it already uses.
  disk.size = disk.used;
  // The second start uses what the first has left behind, so a rescue that works only once would
  // fail here.
  for (const day of ['today', 'tomorrow'])
    expect([day, await listWaiting(await start(disk))]).toEqual([day, checks]);
});

test('what a full storage has refused at first takes the place of nothing later', async () => {
  const { disk, repository } = await useDevice();
  disk.size = disk.used + 40_000;
  // Both are begun without waiting in between, so the second is already under way when the first
  // may be refused.
  const saving = ['x'.repeat(30_000), 'later'].map((text) => repository.savePersistantData('entry', text));
  // Either may be rejected. Only the value that is stored in the end matters.
  await Promise.allSettled(saving);
  expect(await repository.loadPersistantData('entry')).toBe('later');
});

test('wherever a storage is worn, the app works on, and each check that can be read is there once', async () => {
  // This device only tells where the guide pages are. That holds for the devices below because
  // they are filled in the same way.
  const { repository } = await useDevice();
  const [{ pageSize }] = await repository.select<{ pageSize: number }>(
    rawSql('SELECT page_size AS pageSize FROM pragma_page_size'),
  );
  // Without these, nobody finds the rest.
  const guides = await repository.select<{ pageno: number }>(
    rawSql(
      `SELECT pageno FROM dbstat WHERE name = 'sqlite_schema' OR name = 'webservice_queue' AND path = '/'`,
    ),
  );
  const isGuide = (sector: number) =>
    guides.some(({ pageno }) => pageno === Math.ceil((sector * SECTOR) / pageSize));
  for (const name of ['app', 'app-wal']) {
    // Lets the inner loop begin. The real number is known only once the first device has been
    // filled.
    let sectors = 1;
    // Takes a sample of the sectors, 0, 13, 26 and so on, since each one needs a device of its
    // own.
    for (let sector = 0; sector < sectors; sector += 13) {
      const { disk } = await useDevice();
      // The log of written pages moves into the file.
      if (name === 'app') await openDatabase('app');
      const place = disk.find(name);
      sectors = place.sectors;
      place.worn.add(sector);
      const waiting = await listWaiting(await start(disk));
      const lost = checks.filter((no) => !waiting.includes(no));
      // Compares the order and finds duplicates: a queue of 1, 2, 2 would differ from the expected
      // 1, 2.
      expect(waiting).toEqual(checks.filter((no) => !lost.includes(no)));
      // Behind the place, nothing in the log counts.
      if (name === 'app-wal') expect(waiting).toEqual(checks.slice(0, waiting.length));
      else if (!isGuide(sector)) expect([sector, lost.length]).toEqual([sector, Math.min(lost.length, 5)]);
    }
  }
});
