/*
 * Marks sectors of the simulated disk as unreadable, starts the app on that disk and compares the
 * checks still waiting with those stored before. A device is built first, then the damage is set,
 * and only then does the app start. One test demands that nothing is lost, one sweeps through the
 * database and its log, and one fixes how many checks particular losses leave.
 */
import { expect, test } from 'vitest';
import { SECTOR } from '../../../platform/testing/privateDisk';
import { openDatabase } from '../../device/sqlite';
import { rawSql } from './sql';
import { checks, listWaiting, startClock, startInHaste, useDevice } from './testing/storedChecks';

test.each(['app', 'app-wal', 'reporting', 'reporting-wal'])(
  'no check is lost if the name of the file "%s" cannot be read',
  async (name) => {
    startClock();
    const { disk } = await useDevice();
    disk.find(name).badSectors.add(0);
    expect(await listWaiting(await startInHaste(disk))).toEqual(checks);
  },
);

test('the app works wherever the storage is broken, and each readable check is there once', async () => {
  startClock();
  // This device is only measured: its page size and page numbers are applied to the fresh devices
  // that the loop creates.
  const { repository } = await useDevice();
  const [{ pageSize }] = await repository.select<{ pageSize: number }>(
    rawSql('SELECT page_size AS pageSize FROM pragma_page_size'),
  );
  // The pages that say where the other pages of the queue are. Without them, its rows cannot be found.
  const guides = await repository.select<{ pageno: number }>(
    rawSql(
      `SELECT pageno FROM dbstat WHERE name = 'sqlite_schema' OR name = 'webservice_queue' AND path = '/'`,
    ),
  );
  const isGuide = (sector: number) =>
    guides.some(({ pageno }) => pageno === Math.ceil((sector * SECTOR) / pageSize));
  for (const name of ['app', 'app-wal']) {
    // A placeholder that lets the loop begin; the real number is known once the first device
    // exists.
    let sectors = 1;
    for (let sector = 0; sector < sectors; sector += 13) {
      // Damage stays on a disk, so each sector is tried on a new one.
      const { disk } = await useDevice();
      // This moves the write-ahead log into the file.
      if (name === 'app') await openDatabase('app');
      const place = disk.find(name);
      sectors = place.sectors;
      place.badSectors.add(sector);
      const waiting = await listWaiting(await startInHaste(disk));
      const lost = checks.filter((no) => !waiting.includes(no));
      // Compares order and number too: a check that is listed twice or out of place fails here,
      // even if none is lost.
      expect(waiting).toEqual(checks.filter((no) => !lost.includes(no)));
      // Everything after the unreadable part of the log is lost.
      if (name === 'app-wal') expect(waiting).toEqual(checks.slice(0, waiting.length));
      else if (!isGuide(sector)) expect([sector, lost.length]).toEqual([sector, Math.min(lost.length, 5)]);
    }
  }
});

test.each([
  ['browser', 'the end of the first page', { app: [2, 3] }, 0],
  ['browser', 'most of the database', { app: [60] }, 0],
  ['browser', 'most of the write-ahead log', { 'app-wal': [60] }, 7],
  ['browser', 'the whole log of the app', { reporting: [0], 'reporting-wal': [0] }, 20],
  ['browser', 'the log of the app and a part of the database', { reporting: [0], app: [60, 61] }, 20],
  ['phone', 'a part of the database', { app: [60, 61] }, 20],
])('an impatient driver can start the app when a %s has lost %s', async (device, _, losses, left) => {
  startClock();
  const { disk } = await useDevice();
  disk.isOfPhone = device === 'phone';
  // This moves the write-ahead log into the file.
  if ('app' in losses) await openDatabase('app');
  // The first number is the first bad sector, the second the end, which is itself still readable.
  // [60, 61] damages sector 60 alone, and [60] everything from 60 to the end of the file.
  for (const [name, [first, end]] of Object.entries(losses)) {
    const { badSectors, sectors } = disk.find(name);
    for (let sector = first!; sector < (end ?? sectors); sector++) badSectors.add(sector);
  }
  // What is left must be the oldest part without gaps: with 7, the first seven checks.
  expect(await listWaiting(await startInHaste(disk))).toEqual(checks.slice(0, left));
});
