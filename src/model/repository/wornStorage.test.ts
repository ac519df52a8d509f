import { expect, test } from 'vitest';
import { SECTOR } from '../../../platform/testing/privateDisk';
import { openDatabase } from '../../device/sqlite';
import { rawSql } from './sql';
import { checks, listWaiting, passTime, start, startClock, useDevice } from './testing/storedChecks';

test.each(['app', 'app-wal', 'reporting', 'reporting-wal'])(
  'a file "%s" that has lost its name keeps what is in it',
  async (name) => {
    startClock();
    const { disk } = await useDevice();
    disk.find(name).worn.add(0);
    expect(await listWaiting((await passTime(start(disk)))!)).toEqual(checks);
  },
);

test('wherever a storage is worn, the app works on, and each check that can be read is there once', async () => {
  startClock();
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
    let sectors = 1;
    for (let sector = 0; sector < sectors; sector += 13) {
      const { disk } = await useDevice();
      // The log of written pages moves into the file.
      if (name === 'app') await openDatabase('app');
      const place = disk.find(name);
      sectors = place.sectors;
      place.worn.add(sector);
      const waiting = await listWaiting((await passTime(start(disk)))!);
      const lost = checks.filter((no) => !waiting.includes(no));
      expect(waiting).toEqual(checks.filter((no) => !lost.includes(no)));
      // Behind the place, nothing in the log counts.
      if (name === 'app-wal') expect(waiting).toEqual(checks.slice(0, waiting.length));
      else if (!isGuide(sector)) expect([sector, lost.length]).toEqual([sector, Math.min(lost.length, 5)]);
    }
  }
});
