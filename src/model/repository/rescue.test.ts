/*
 * These tests break a test database on purpose and check which rows reach the one that replaces
 * it. Most of them fill a database with `startUsed`, damage it or make its plugin fail, run
 * `repairDatabase`, and compare the ids from `listWaiting` with what should be left. The module
 * variables `plugin` and `files` are renewed before each test, and the helpers read `plugin` when
 * they are called. A test that assigns another plugin therefore redirects all later helper calls.
 * The repair has to come before the next `startRepository`, and `forgetRescued` after it.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { FilePlugin } from '../../../platform/plugins';
import { createTestFilePlugin } from '../../../platform/testing/file';
import { createTestPlatform } from '../../../platform/testing/plugins';
import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import { Container } from '../../core/dependencyInjection';
import { File } from '../../device/file';
import { DamageError, isDamage, NewerDatabaseError } from '../../device/sqlite/errors';
import type { SQLitePlugin } from '../../device/sqlite/plugin';
import { UNFINISHED_CHECK } from '../data/unfinishedCheck';
import { Repository } from './repository';
import { rawSql, sql } from './sql';
import { startRepository } from './testing/startRepository';
import { passTime, startClock } from './testing/storedChecks';
import { backupTable } from './trainingBackup';
import { saveWebserviceDataSql } from './webserviceQueueData';

const PHOTO = 'x'.repeat(20_000);
/** Row ids of the checks in the queue. Some have a photo so large that it fills whole pages of the database file. */
const ids = Array.from({ length: 48 }, (_, index) => index + 1);
/**
 * Checks 2, 8, 14 and so on up to 44 get the full 20,000 characters, which makes eight large rows.
 * The other forty get 900 characters.
 */
const photoOf = (no: number) => (no % 6 === 2 ? PHOTO : PHOTO.slice(0, 900));

let plugin: SQLitePlugin;
let files: FilePlugin;
beforeEach(async () => {
  plugin = createSqlitePlugin();
  files = createTestPlatform({ File: createTestFilePlugin() }).platform.file!;
  await Container.get(File).initialize(files);
});

/** Starts a device with checks in the queue, and an unfinished check with two photos. */
async function startUsed(): Promise<Repository> {
  const repository = await startRepository(plugin);
  for (const no of ids)
    await repository.saveWebserviceTask('setVehicleCheckResult', { no, photo: photoOf(no) }, `R${no}`);
  // Gives check 2 three send tries, so that a test can see whether the count is kept.
  await repository.saveSendTriesToWebserviceTask(2, 3);
  // The main entry names its photos in quotes. The rescue takes the check only if each quoted name
  // has a row of its own, so a new database gets three rows or none.
  const texts = new Map([[UNFINISHED_CHECK, `["${UNFINISHED_CHECK}.1","${UNFINISHED_CHECK}.2"]`]]);
  for (const no of [1, 2]) texts.set(`${UNFINISHED_CHECK}.${no}`, PHOTO);
  await repository.savePersistantGroup(UNFINISHED_CHECK, texts);
  await repository.write([1, 2].map((no) => saveWebserviceDataSql(`refId.J${no}`, `H${no}`)));
  // This row is in the same table as the unfinished check but does not belong to it, so it must
  // not be carried over.
  await repository.savePersistantData('theme', 'dark');
  return repository;
}

/** Replaces the database, and starts again as the driver does then. */
async function startAnew(error: Error = new DamageError('lost')): Promise<Repository> {
  expect(await new Repository().recovery.repairDatabase(error)).toBe(true);
  const repository = await startRepository(plugin);
  await repository.recovery.forgetRescued();
  return repository;
}

/**
 * The limit of 99 is above the 48 ids, so the list is not cut off. The order is kept, because the
 * tests compare it too.
 */
const listWaiting = async (repository: Repository) =>
  (await repository.loadNextWebserviceTasks(99)).map(({ dbId }) => dbId);

test('a new database gets what the driver has entered, and nothing else', async () => {
  const repository = await startUsed();
  await repository.write(rawSql('DELETE FROM webservice_queue WHERE id > 3'));
  // This request gets id 4. Its `dbId` belongs to a registration that the new database does not
  // have, so only `{"params":{}}` may arrive there.
  await repository.saveWebserviceTask('registerToDevice', { params: {}, dbId: 7 });
  await repository.saveWebserviceTask('registerToDevice', {});
  // JSON that cannot be parsed must pass through unchanged instead of stopping the rescue.
  await repository.write(sql`UPDATE webservice_queue SET parameters = ${'{"cut'} WHERE id = 5`);
  // A negative id checks that the search does not start at 0. The row then comes first in the
  // queue.
  await repository.write(rawSql('UPDATE webservice_queue SET id = -2 WHERE id = 3'));
  await repository.write(rawSql('UPDATE database_info SET version = 9999'));
  await expect(startRepository(plugin)).rejects.toMatchObject({ version: 9999 });

  const next = await startAnew(new NewerDatabaseError(9999));
  const waiting = await next.loadNextWebserviceTasks(9);
  expect(waiting.map(({ dbId, uniqueRequestId, sendTries }) => [dbId, uniqueRequestId, sendTries])).toEqual([
    [-2, 'R3', 0],
    [1, 'R1', 0],
    [2, 'R2', 3],
    [4, null, 0],
    [5, null, 0],
  ]);
  const texts = waiting.map(({ text }) => text);
  // The rows arrive as -2, 1, 2, 4, 5, so `slice(2)` leaves the texts of 2, 4 and 5.
  expect(texts.slice(2)).toEqual([JSON.stringify({ no: 2, photo: PHOTO }), '{"params":{}}', '{"cut']);
  expect(await next.loadAllWebserviceData()).toEqual({ 'refId.J1': 'H1', 'refId.J2': 'H2' });
  expect((await next.loadPersistantGroup(UNFINISHED_CHECK)).size).toBe(3);
  expect(await next.loadPersistantData('theme')).toBeUndefined();

  // If support deletes the database, nothing is restored.
  await next.deleteDatabase();
  expect(await listWaiting(await startRepository(plugin))).toEqual([]);
});

test('each check is stored once, wherever the app is killed while the database is replaced', async () => {
  // Only `Date` is replaced, so the test can move the clock while real timers go on running.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  /** Starts the app. If the database cannot be used, the driver tries again with a new one. */
  const start = async () => {
    const repository = await startRepository(plugin).catch(() => startAnew());
    await repository.recovery.forgetRescued();
    return repository;
  };
  // Each round lets the app live for one call more than the last. The database is new in each
  // round, but `files` is shared, so a round must not leave anything behind that changes the next
  // one.
  for (let callsToLive = 1; ; callsToLive++) {
    const original = createSqlitePlugin();
    plugin = original;
    await (await startUsed()).write(
      rawSql('DELETE FROM webservice_queue WHERE id > 2'),
      rawSql('UPDATE database_info SET version = 9999'),
    );
    // Adding one to minus infinity changes nothing, so no call fails until the counter is set to
    // 0. Both plugins share the counter, so the app can die in a database call or in a file call.
    let calls = Number.NEGATIVE_INFINITY;
    // After `callsToLive` calls, the plugins have no effect any more, as in a killed app.
    const mortal = <Plugin extends object>(immortal: Plugin): Plugin =>
      new Proxy(immortal, {
        get: (target, name) => {
          const member = Reflect.get(target, name);
          if (typeof member !== 'function') return member;
          return (...args: unknown[]) => {
            // The method runs on the real plugin, so calls that it makes on itself are not
            // counted.
            if (++calls <= callsToLive) return member.apply(target, args);
            // The killed app still searches for readable rows. This lets the time for the search pass.
            vi.setSystemTime(Date.now() + 10_000);
            // Methods like `execute` take a failure callback as third argument. The others report
            // failure with a rejected promise.
            const [, , fail] = args as ((error: Error) => void)[];
            return fail ? fail(new Error('killed')) : Promise.reject(new Error('killed'));
          };
        },
      });
    plugin = mortal(original);
    await Container.get(File).initialize(mortal(files));
    calls = 0;
    const survived = await start().then(
      () => true,
      () => false,
    );

    plugin = original;
    await Container.get(File).initialize(files);
    // `callsToLive` is in both arrays only so that a failure shows the round.
    expect([callsToLive, await listWaiting(await start())]).toEqual([callsToLive, [1, 2]]);
    // A start can succeed although some calls failed. Only if no call was over the limit has the
    // app been killed at each possible point.
    if (survived && calls <= callsToLive) break;
  }
});

/** Returns the statement that makes the pages unreadable which a query returns. */
const lose = (pages: string) =>
  rawSql(`UPDATE sqlite_dbpage SET data = zeroblob(length(data)) WHERE pgno IN (${pages})`);

test('a database that is replaced in training mode gets the real unfinished check, or none', async () => {
  const repository = await startUsed();
  await repository.backUpRealData();
  // The practised check has a single row and names no photos, so it would count as whole. A size
  // of 1 below would mean that the wrong table was read.
  await repository.savePersistantGroup(UNFINISHED_CHECK, new Map([[UNFINISHED_CHECK, '"practised"']]));
  const next = await startAnew();
  expect((await next.loadPersistantGroup(UNFINISHED_CHECK)).size).toBe(3);

  await next.backUpRealData();
  await next.savePersistantGroup(UNFINISHED_CHECK, new Map([[UNFINISHED_CHECK, '"practised"']]));
  await next.write(
    lose(`SELECT rootpage FROM sqlite_master WHERE name = '${backupTable('persistant_data')}'`),
  );
  // The copy is still listed in `sqlite_master`, so the rescue reads it and finds nothing. It must
  // not fall back to the practised check.
  expect((await (await startAnew()).loadPersistantGroup(UNFINISHED_CHECK)).size).toBe(0);
});

test('all checks between two unreadable parts of a database are found', async () => {
  const repository = await startUsed();
  const leaves = `FROM dbstat WHERE name = 'webservice_queue' AND pagetype = 'leaf'`;
  // `ncell` is the number of rows on a leaf page, so the sum over the first and the last leaf is
  // the exact number of checks that may be missing.
  const [{ lost }] = await repository.select<{ lost: number }>(
    rawSql(
      `SELECT SUM(ncell) AS lost ${leaves} AND path IN (SELECT MIN(path) ${leaves} UNION SELECT MAX(path) ${leaves})`,
    ),
  );
  await repository.write(
    lose(`SELECT pageno ${leaves} AND path IN (SELECT MIN(path) ${leaves} UNION SELECT MAX(path) ${leaves})`),
  );
  const waiting = await listWaiting(await startAnew());
  expect([lost > 1, ids.length - waiting.length]).toEqual([true, lost]);
});

test('an unreadable part of a database loses only its own data, wherever it is', async () => {
  // The page numbers come from one database and are used on others, which works because
  // `startUsed` fills each in the same way.
  const pages = await (await startUsed()).select<{ no: number; name: string; type: string; cells: number }>(
    sql`SELECT pageno AS no, name, pagetype AS type, ncell AS cells FROM dbstat
      WHERE name IN ('webservice_queue', 'persistant_data')`,
  );
  expect(pages.length).toBeGreaterThan(20);
  for (const { no, name, type, cells } of pages) {
    plugin = createSqlitePlugin();
    const damaged = await startUsed();
    await damaged.write(lose(String(no)));
    const isFound = await damaged.verifyIntegrity().then(() => false, isDamage);
    // If only the end of a row is lost, this may not be detected. Then all rows can be read, but one has invalid JSON.
    if (!isFound) expect([type, await listWaiting(damaged)]).toEqual(['overflow', ids]);

    const next = await startAnew();
    const waiting = await listWaiting(next);
    const photos = (await next.loadPersistantGroup(UNFINISHED_CHECK)).size;
    const isOfQueue = name === 'webservice_queue';
    // Without an internal page no row can be reached, so all 48 are lost. A leaf with 4 rows
    // leaves 44, and an overflow page costs the one row that it continues, if the damage is
    // noticed.
    const lost = { internal: ids.length, leaf: cells, overflow: isFound ? 1 : 0 }[type]!;
    expect([no, type, ids.length - waiting.length]).toEqual([no, type, isOfQueue ? lost : 0]);
    expect(waiting, 'in their order').toEqual(ids.filter((id) => waiting.includes(id)));
    // Damage to the table of the check may hit another row such as `theme`, so 3 is possible as
    // well as 0. One or two rows would be a check without all its photos.
    expect(isOfQueue || !isFound ? [3] : [0, 3]).toContain(photos);
  }
});

/** Returns a plugin that cannot open some of the databases. */
const refuse = (isRefused: (name: string) => boolean): SQLitePlugin =>
  Object.assign(Object.create(plugin), {
    open: (request: { name: string }) =>
      isRefused(request.name)
        ? Promise.reject(new Error('unable to open database file'))
        : plugin.open(request),
  });

// In the first two cases the database must be kept. In the last, only `app` is refused while
// others open, so it is replaced and the queue is empty.
test.each([
  ['for a while', (tries: number) => tries <= 10, ids],
  ['like all others', () => true, ids],
  ['for good', (_: number, name: string) => name === 'app', []],
])(
  'a database that cannot be opened %s loses no check that can be read later',
  async (_, isRefused, left) => {
    await startUsed();
    startClock();
    let tries = 0;
    const start = startRepository(refuse((name) => isRefused(++tries, name)));
    const failure = await start.catch((error) => error);
    const isNew = await passTime(new Repository().recovery.repairDatabase(failure)).catch(() => false);
    // The last start uses the plain plugin, so it shows what is really stored. A rejected repair
    // counts as not replaced.
    expect([isNew, await listWaiting(await startRepository(plugin))]).toEqual([!left.length, left]);
  },
);

test('only data that a phone cannot read for twenty seconds are given up', async () => {
  await startUsed();
  startClock();
  // Requests for the queue still work, so the lasting error on the other table must not cost any
  // check.
  const execute: SQLitePlugin['execute'] = (request, answer, fail) =>
    request.statements.some((statement) => /integrity_check|persistant_data/.test(statement))
      ? fail(new Error('disk I/O error'))
      : plugin.execute(request, answer, fail);
  const failure = await startRepository({ ...plugin, execute }).catch((error) => error);
  expect(await passTime(new Repository().recovery.repairDatabase(failure))).toBe(true);
  expect(await listWaiting(await startRepository(plugin))).toEqual(ids);
});

test('if no new database can be created, the next start still gets the queue', async () => {
  await startUsed();
  const repository = await startRepository({
    ...plugin,
    // The tables already exist at this first start, so it succeeds. Only the creation of the new
    // database fails.
    execute: (request, answer, fail) =>
      request.statements.some((statement) => statement.startsWith('CREATE TABLE'))
        ? fail(new Error('out of memory'))
        : plugin.execute(request, answer, fail),
  });
  expect(await repository.recovery.repairDatabase(new DamageError('lost'))).toBe(true);
  await repository.recovery.forgetRescued();
  expect(await listWaiting(await startRepository(plugin))).toEqual(ids);
});
