/*
 * Runs the repository through its whole life on a test database: creation, migration, refusal of a
 * later version, repair, integrity check, failed writes and deletion. Most cases start a
 * repository, change the database behind its back or wrap the plugin so that it fails, and then
 * start again on the same plugin to see what has survived. The log is replaced by a spy, and its
 * recorded calls show which path a start or a check has taken.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { createTestFilePlugin } from '../../../platform/testing/file';
import { createTestPlatform } from '../../../platform/testing/plugins';
import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import { Container } from '../../core/dependencyInjection';
import { SQLError } from '../../core/errors';
import { File } from '../../device/file';
import { Reporting } from '../../device/reporting';
import { initialize, openDatabase } from '../../device/sqlite';
import { DamageError, isDamage, isStorageFailure, NewerDatabaseError } from '../../device/sqlite/errors';
import type { SQLitePlugin } from '../../device/sqlite/plugin';
import { Repository } from './repository';
import { scriptVersion } from './scripts/createScript';
import { SendState } from './sendState';
import { rawSql, sql } from './sql';
import { startRepository } from './testing/startRepository';
import version719 from './testing/version719.sql?raw';

/**
 * The spy sits on the shared `Reporting` instance, so it also catches records written during a
 * start, before a test gets its repository. The text is argument 4 of `report`, the values are
 * argument 5 and the error code is argument 6.
 */
const report = vi.spyOn(Container.get(Reporting), 'report').mockReturnValue();
const reported = () => report.mock.calls.map(([, , , , text]) => text);
/**
 * Takes the first record with this text, or gives an empty object if there is none. It needs
 * values that are a list of pairs. 'Database version' passes a single flat pair, on which
 * `Object.fromEntries` would throw.
 */
const valuesOf = (text: string) =>
  Object.fromEntries((report.mock.calls.find((call) => call[4] === text)?.[5] ?? []) as [string, unknown][]);

let plugin: SQLitePlugin;

beforeEach(() => {
  // Clears the recorded calls only; the replaced `report` stays silent.
  report.mockClear();
  plugin = createSqlitePlugin();
});

/** Runs statements that no version of the app would run. */
async function tamper(script: string): Promise<void> {
  initialize(plugin);
  const database = await openDatabase('app');
  await database.transaction((transaction) => {
    // The script is cut at each semicolon, so no text inside a statement may contain one. All
    // parts run in one transaction.
    for (const statement of script.split(';')) if (statement.trim()) transaction.execute(statement);
  });
}

/** Returns the columns of the database with their types, and its indices. */
async function describeSchema(repository: Repository) {
  // Gives one text for each column, such as 'message.recipient_deviceid TEXT', and the definition
  // of each index. SQLite creates some indices itself, for example for unique columns; these have
  // no SQL and are left out.
  const parts = await repository.select<{ text: string }>(
    sql`SELECT m.name || '.' || c.name || ' ' || c.type AS text
      FROM sqlite_master AS m JOIN pragma_table_info(m.name) AS c WHERE m.type = 'table'
      UNION ALL SELECT sql FROM sqlite_master WHERE type = 'index' AND sql IS NOT NULL`,
  );
  return parts.map(({ text }) => text);
}

test('the first start creates the database, and the next one uses it and continues its ids', async () => {
  const repository = await startRepository(plugin);
  expect(reported()).toEqual(['No database available']);
  // geo_track is not among the counted tables, so it gets -1 instead of an id.
  expect([repository.nextAutoId('processing'), repository.nextAutoId('geo_track')]).toEqual([1, -1]);
  const insert = (id: number) =>
    repository.qb.insertProcessing({
      id,
      registrationId: null,
      processingRefId: '',
      sendState: SendState.SEND_STATE_READY,
      preliminary: false,
    });
  // The larger id is written first. The next start continues after the maximum, so 42 is expected
  // and not 8.
  await repository.write(insert(41), insert(7));

  report.mockClear();
  const next = await startRepository(plugin);
  expect(reported()).toEqual(['Database version']);
  expect([next.nextAutoId('processing'), next.nextAutoId('processing')]).toEqual([42, 43]);
});

describe('a database of an older version', () => {
  test('gets the schema of a new one and keeps its data', async () => {
    await tamper(version719);
    const repository = await startRepository(plugin);
    expect(reported()).toEqual(['Database version', 'Database update']);
    expect(await repository.select(sql`SELECT version FROM database_info`)).toEqual([
      { version: scriptVersion },
    ]);

    // The joins give a row only if the references between the four tables still fit after the
    // migration.
    const stored = await repository.select(sql`
      SELECT deviceid, tour_no, branch, latitude, send_state, vehicle_type FROM registration
      JOIN processing ON processing.registration_id = registration.id
      JOIN geo_track ON geo_track.registration_id = registration.id
      JOIN md_vehicle ON md_vehicle.id = registration.md_vehicle_id`);
    expect(stored).toEqual([
      {
        deviceid: '4711',
        tour_no: 'T1',
        branch: '',
        latitude: 51.5,
        send_state: SendState.SEND_STATE_TO_BE_SENT,
        vehicle_type: 'truck',
      },
    ]);
    expect(await repository.loadPersistantData('lastTourNo')).toBe('T1');
    expect(await repository.loadPersistantData('theme')).toBe('{"value":"dark"}');
    expect(await repository.loadPersistantData('BREAK')).toBeUndefined();
    // If the entry were missing, parsing the empty text would throw and the test would fail.
    expect(JSON.parse((await repository.loadPersistantData('activities')) ?? '')).toEqual([
      { value: 'BREAK', from: 1 },
      { value: 'LOADING', from: 2 },
    ]);

    const migrated = await describeSchema(repository);
    // The comparison needs a second database that comes from the create script and not from
    // migrations.
    const created = await describeSchema(await startRepository());
    // A column whose type differs counts as two texts. So message.recipient_deviceid is listed
    // here as TEXT and below as INTEGER.
    expect(created.filter((part) => !migrated.includes(part))).toEqual([
      'status_pro.zel3_ref_id_label VARCHAR(200)',
      'status_tra.zel3_ref_id_label VARCHAR(200)',
      'status_job.zel3_ref_id_label VARCHAR(200)',
      'status_uni.zel3_ref_id_label VARCHAR(200)',
      'message.recipient_deviceid TEXT',
    ]);
    // Columns that nothing reads any more.
    const left = migrated.filter((part) => !created.includes(part) && !/vehicle_check|zel3/.test(part));
    expect(left.sort()).toEqual([
      'message.invisible INTEGER',
      'message.recipient_deviceid INTEGER',
      'message.send_tries INTEGER',
      'processing.send_tries INTEGER',
      'processing.unique_request_id VARCHAR(200)',
      'registration.user_mode TEXT',
      'status_tra.position_no_current INTEGER',
      'task_job.not_registered INTEGER',
      'task_pro.not_registered INTEGER',
      'task_pro.unique_identifier VARCHAR(200)',
      'task_tra.not_registered INTEGER',
      'task_tra.unread INTEGER',
      'task_uni.not_registered INTEGER',
    ]);
  });

  test('stays unchanged if a migration fails, and the app does not start with it', async () => {
    await startRepository(plugin);
    // The schema is already the current one and only the version is set back. The migrations from
    // 1086 on therefore add a column that exists, and fail.
    await tamper(`
      UPDATE database_info SET version = 1086;
      INSERT INTO webservice_queue (task_type) VALUES ('sendVehicleCheckReport')`);
    // `startRepository` would reject without handing out its repository, but the object is needed
    // below to show that it stays closed.
    const repository = new Repository();
    await expect(repository.initialize()).rejects.toThrow('duplicate column name: gps_track_distance');
    expect(valuesOf('SQLite error, transaction failed')).toMatchObject({
      statement: 'ALTER TABLE add_info ADD gps_track_distance DOUBLE PRECISION',
    });
    await expect(repository.loadTourState()).rejects.toThrow('Database is closed');

    const database = await openDatabase('app');
    // Both tables have one row, so the join without a condition gives one row with both values.
    // They are the old ones, so the failed script has left nothing behind.
    const { rows } = await database.execute('SELECT version, task_type FROM database_info, webservice_queue');
    expect(rows).toEqual([{ version: 1086, task_type: 'sendVehicleCheckReport' }]);
  });
});

test.each([
  'SQLITE_BUSY: sqlite3 result code 5: database is locked',
  'SQLITE_NOMEM: sqlite3 result code 7: out of memory',
])('an update that fails once with "%s" loses nothing', async (message) => {
  await tamper(version719);
  // Only requests with an ALTER TABLE statement fail. Opening the database and reading its version
  // still work, so the failure hits the update itself.
  const execute: SQLitePlugin['execute'] = (request, answer, fail) =>
    request.statements.some((statement) => statement.startsWith('ALTER TABLE'))
      ? fail({ message })
      : plugin.execute(request, answer, fail);
  const failure = await startRepository({ ...plugin, execute }).catch((error) => error);
  // A temporary error has to be passed on as it is. As a `DamageError` it could lead to the
  // replacement of a database that is intact, so the repair must return false here.
  expect([failure.message, await new Repository().recovery.repairDatabase(failure)]).toEqual([
    message,
    false,
  ]);
  // The unwrapped plugin lets the same update succeed, and the old data are still there.
  expect(await (await startRepository(plugin)).loadPersistantData('lastTourNo')).toBe('T1');
});

describe('a database of a later version', () => {
  const file = Container.get(File);
  const version = scriptVersion + 5;

  // Runs after the outer `beforeEach`, which has made the plugin. The log is cleared at the end,
  // so that the tests see only records of their own starts.
  beforeEach(async () => {
    const repository = await startRepository(plugin);
    await repository.savePersistantData('theme', 'dark');
    await tamper(`UPDATE database_info SET version = ${version}`);
    report.mockClear();
  });

  test('stays unchanged until a new one replaces it, and is copied for support', async () => {
    await file.initialize(createTestPlatform({ File: createTestFilePlugin() }).platform.file);
    await expect(startRepository(plugin)).rejects.toMatchObject({ version });
    // This record is written before the version is refused, so it appears even though nothing is
    // updated.
    expect(valuesOf('Database update')).toEqual({ Currentversion: version, Updateversion: scriptVersion });
    expect(reported()).toContain('Wrong database version');
    const database = await openDatabase('app');
    expect((await database.execute('SELECT value FROM persistant_data')).rows).toEqual([{ value: 'dark' }]);

    // The repair makes way for a new database. The next start creates it, and the theme is not
    // carried over.
    await new Repository().recovery.repairDatabase(new NewerDatabaseError(version));
    const next = await startRepository(plugin);
    expect(await next.loadPersistantData('theme')).toBeUndefined();
    // Only the copy may be left after this call; any other file would end up in `others`.
    await next.recovery.forgetRescued();
    const [copy, ...others] = await file.readDirectory(file.getDataUri()!);
    expect(copy?.name).toMatch(new RegExp(`^\\d{8}-\\d{6}-${version}-application\\.db$`));
    expect(others).toEqual([]);
    // SQLite stores the values of a row one after the other without separators, so the key 'theme'
    // and the value 'dark' are adjacent in the file.
    expect(await file.readFile(file.getDataUri(copy!.name)!)).toContain('themedark');
  });
});

// Without its row, database_info gives version -1 and not undefined, so the database is not taken
// for a new one. In the second case SQLite cannot parse the stored definition when it reads the
// schema.
test.each([
  ['its version', 'DELETE FROM database_info'],
  [
    'the definition of a table',
    `PRAGMA writable_schema = ON; UPDATE sqlite_master SET sql = 'lost' WHERE name = 'tour'`,
  ],
])('a database that has lost %s counts as damaged', async (_, loss) => {
  await startRepository(plugin);
  await tamper(loss);
  // If the start succeeded, the result would be a repository instead of true, and the test would
  // fail.
  expect(await startRepository(plugin).catch(isDamage)).toBe(true);
});

test('the app works with a database that has unused pages', async () => {
  const repository = await startRepository(plugin);
  // With pages of 4096 bytes this text fills about 13 of them. Deleting it leaves them unused in
  // the file.
  await repository.savePersistantData('long', 'x'.repeat(50_000));
  await repository.deletePersistantData('long');
  // Damages the list of free pages.
  await repository.write(
    sql`UPDATE sqlite_dbpage SET data = CAST(substr(data, 1, 32) || zeroblob(8) || substr(data, 41) AS BLOB)
      WHERE pgno = 1`,
  );
  // This must resolve: a page that is never used holds no rows, so the finding does not match
  // `LOSS` and is only reported.
  await repository.verifyIntegrity();
  expect(valuesOf('Database integrity check failed')).toMatchObject({
    'integrity error': expect.stringMatching(/never used/),
  });
});

test('an unreadable file is detected, even if the integrity check fails with an error', async () => {
  const repository = await startRepository({
    ...plugin,
    // The text has to be exactly the statement of the check. Otherwise the request would pass, the
    // check would succeed and the test would fail.
    execute: (request, answer, fail) =>
      request.statements.includes('PRAGMA integrity_check;')
        ? fail?.(new Error('disk I/O error'))
        : plugin.execute(request, answer, fail),
  });
  expect(await repository.verifyIntegrity().catch(isStorageFailure)).toBe(true);
});

test('a damaged database is replaced even without a copy, but not if nothing can be written', async () => {
  const repository = await startRepository(plugin);
  await repository.saveTourState(3);
  await repository.saveWebserviceTask('setVehicleCheckResult', {});
  // Each call sets up the files anew with the given directory. Writing a file fails in every case.
  const repairDatabase = async (uri: string) => {
    const writeFile = () => Promise.reject({ message: 'full' });
    const files = { File: { getUri: () => ({ uri }), readDirectory: () => ({ files: [] }), writeFile } };
    await Container.get(File).initialize(createTestPlatform(files).platform.file);
    return new Repository().recovery.repairDatabase(new DamageError('lost'));
  };
  // The copy cannot be written, so the repair rejects and leaves the database in place: the tour
  // state is still 3.
  await expect(repairDatabase('file:///data')).rejects.toThrow('full');
  expect(await (await startRepository(plugin)).loadTourState()).toBe(3);
  expect(await repairDatabase('')).toBe(true);
  // The tour state is gone, but the queued task is back, because a new database stores the rescued
  // rows together with its schema.
  const next = await startRepository(plugin);
  expect([await next.loadTourState(), (await next.loadNextWebserviceTasks(9)).length]).toEqual([null, 1]);
});

test('rows that refer to missing ones are reported', async () => {
  const repository = await startRepository(plugin);
  await repository.verifyIntegrity();
  expect(reported()).toContain('Database integrity check succeeded');
  // Row 12 refers to task 1, which the next statement adds, and to address 5, which nobody adds.
  // The write is accepted all the same, so only the check reveals the missing address.
  await repository.write(
    sql`INSERT INTO status_tra (id, task_id, stop_addr_id) VALUES (12, 1, 5)`,
    sql`INSERT INTO task_tra (id, tra_id) VALUES (1, 1)`,
    sql`INSERT INTO tra (id) VALUES (1)`,
  );
  // Resolves as well, because foreign key errors are reported but never make the check reject.
  await repository.verifyIntegrity();
  expect(valuesOf('Database integrity check failed')).toEqual({
    'integrity error': '',
    'foreign key error': 'status_tra[12]: (stop_addr_id) REFERENCES addr(id)',
  });
});

test('a failed write changes nothing, is reported and rejects', async () => {
  const repository = await startRepository(plugin);
  // The text alone has 262144 characters, so the whole statement exceeds the limit of the log. It
  // is cut to 262141 characters plus three dots. It fails because the id of a tour has to be a
  // number.
  const statement = `INSERT INTO tour (id) VALUES ('${'x'.repeat(262144)}')`;
  const write = repository.write(sql`INSERT INTO tour (id, state) VALUES (1, 5)`, rawSql(statement));
  await expect(write).rejects.toThrow(SQLError);
  // The first statement was valid, but it is rolled back with the second.
  expect(await repository.loadTourState()).toBeNull();
  expect(valuesOf('SQLite error, transaction failed')).toMatchObject({
    message: expect.stringContaining('datatype mismatch'),
    statement: `${statement.slice(0, 262141)}...`,
  });
  expect(report.mock.lastCall?.[6]).toBe('MOXCNTRLSYNC');
});

test('a deleted database is closed, and the next start creates a new one', async () => {
  const repository = await startRepository(plugin);
  // This write also drops the preloaded rows. A load could otherwise be answered from them,
  // without noticing that the database is closed.
  await repository.saveTourState(3);
  expect((await repository.queryDatabase('SELECT * FROM tour')).rows).toEqual([{ id: 1, state: 3 }]);
  await repository.deleteDatabase();
  await expect(repository.loadTourState()).rejects.toThrow('Database is closed');
  expect(await (await startRepository(plugin)).loadTourState()).toBeNull();
});
