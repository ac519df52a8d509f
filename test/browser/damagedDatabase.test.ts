/*
 * Breaks the stored databases of the app in a real browser and checks that it recovers: a message
 * appears, "Try again" leads on, and waiting checks still reach the back-end. The harm is done
 * either by overwriting bytes in the files while no page holds them, or by replacing methods of
 * the file handles in the worker, with code put in front of its script. Where a position matters,
 * a test first closes the databases, gets the position from closeDatabases, prepares the harm
 * there and then starts the app again.
 */
import type { BrowserContext, Page } from 'playwright-core';
import type { ResultEntry } from '../../src/device/sqlite/plugin';
import { countWaiting, runSql } from './appDatabase';
import { expect, openEmptyPage, test } from './browserTest';

/** A text on the first screen. */
const FIRST_TEXT = "By using the app 'Morvell'";

/**
 * The size of a sector. The first sector of a file contains the name of the database, because the file itself has
 * another name.
 */
const SECTOR = 4096;

/**
 * Overwrites a part of both databases, like a failing memory card. By default, it is the part by which the engine
 * recognises a database.
 */
const damage = (page: Page, position = SECTOR) =>
  page.evaluate(async (position) => {
    const root = await navigator.storage.getDirectory();
    const folder = await (await root.getDirectoryHandle('.databases')).getDirectoryHandle('.opaque');
    const handles = folder as unknown as { values(): AsyncIterable<FileSystemFileHandle> };
    for await (const handle of handles.values()) {
      // The name ends at the first zero character, so a file that begins with "/app\0" gives
      // "/app". A larger position only decodes more bytes behind it and does not change the name.
      const [name] = (await (await handle.getFile()).slice(0, position).text()).split('\0');
      if (name !== '/app' && name !== '/reporting') continue;
      // Without keepExistingData, the file would start empty and lose everything except the new
      // bytes. The call rejects while a worker still has the file open, so callers repeat the
      // whole function until it succeeds.
      const file = await handle.createWritable({ keepExistingData: true });
      await file.write({ type: 'write', position, data: 'x'.repeat(100) });
      await file.close();
    }
  }, position);

/** Closes the app and its databases. Returns the position of the first page of a table in the file. */
async function closeDatabases(page: Page, table: string): Promise<number> {
  await openEmptyPage(page, true);
  const offset = await page.evaluate(async (table) => {
    const { sqlite } = window.mox.platform;
    for (const name of ['app', 'reporting']) await sqlite!.open({ name });
    // SQLite counts pages from 1, so the first page has the offset 0. A table whose root page is 5
    // starts at (5 - 1) * 4096 = 16384 if a page has 4096 bytes.
    const query = `SELECT (rootpage - 1) * page_size AS offset FROM sqlite_master, pragma_page_size WHERE name = '${table}'`;
    const request = { name: 'app', mode: 0, statements: [query], executions: [[0] as [number]] };
    const [result] = await new Promise<ResultEntry[]>((resolve, reject) =>
      sqlite!.execute(request, resolve, reject),
    );
    // This moves the latest changes from the write-ahead log into the file.
    for (const name of ['app', 'reporting']) await sqlite!.close({ name });
    // A table that does not exist gives no row, so this throws and the test stops here instead of
    // harming a wrong place.
    return Number(result!.rows![0]!.offset);
  }, table);
  await openEmptyPage(page);
  // The offset counts from the start of the database, which lies behind the sector with the name.
  // An offset of 16384 is therefore the position 20480 in the file.
  return SECTOR + offset;
}

/**
 * Makes a position of the database unreadable until something is written there. Runs in the worker before its script.
 */
function wearOut(position: number): void {
  // This function reaches the worker as text. It may use only its parameter, its own variables and
  // globals of the worker; a constant of this module such as SECTOR would not exist there.
  const { prototype } = (globalThis as unknown as { FileSystemSyncAccessHandle: { prototype: SyncFile } })
    .FileSystemSyncAccessHandle;
  const { read, write, truncate } = prototype;
  let isWorn = true;
  // Tells whether a range touches the worn position, with the end excluded. For the position
  // 20480, a read of 4096 bytes at 20480 is hit, but one at 16384 is not, because it ends at
  // 20480.
  const isThere = (file: SyncFile, at: number, end: number) => {
    const name = new Uint8Array(5);
    // The replaced methods serve every open file, so the name in the first bytes picks out the
    // right one. This must be the original read, because the new one calls isThere and would never
    // come to an end.
    read.call(file, name, { at: 0 });
    return isWorn && at <= position && position < end && String.fromCharCode(...name) === '/app\0';
  };
  prototype.read = function (target, options) {
    if (isThere(this, options.at, options.at + target.byteLength)) throw new Error('The sector is worn');
    return read.call(this, target, options);
  };
  prototype.write = function (source, options) {
    // A single write over the position heals it for good, like a card that replaces a bad sector
    // on writing.
    if (isThere(this, options.at, options.at + source.byteLength)) isWorn = false;
    return write.call(this, source, options);
  };
  prototype.truncate = function (size) {
    // Cutting the file at or before the position removes the worn part, so this counts as healing
    // too. Truncating to 0 heals every position, while a size beyond the position changes nothing.
    if (isThere(this, size, Number.POSITIVE_INFINITY)) isWorn = false;
    truncate.call(this, size);
  };
}

/**
 * Simulates a sleeping storage: for some seconds after the first attempt, nothing from this position on can be read.
 * Also runs in the worker.
 */
function sleep(position: number): void {
  const { prototype } = (globalThis as unknown as { FileSystemSyncAccessHandle: { prototype: SyncFile } })
    .FileSystemSyncAccessHandle;
  const { read } = prototype;
  let start: number | undefined;
  prototype.read = function (target, options) {
    // Unlike wearOut, this does not look at the name, so it applies to each file that is read from
    // this position on.
    if (options.at < position) return read.call(this, target, options);
    // The clock starts with the first affected read, not with the worker. If that read comes at
    // 1000 ms, reads fail until 6000 ms. A new worker has its own start and sleeps again.
    start ??= performance.now();
    if (performance.now() - start < 5000) throw new Error('The storage sleeps');
    return read.call(this, target, options);
  };
}

const WORKER = '**/browser/worker.js';

const runInWorker = (context: BrowserContext, script: (position: number) => void, position: number) =>
  context.route(WORKER, async (route) => {
    const response = await route.fetch();
    // The source text of the function is called at once in front of the real script, as in
    // "(function sleep…)(4096);", so the methods are replaced before the worker opens a file. The
    // page must load after this route is set.
    await route.fulfill({ response, body: `(${script})(${position});${await response.text()}` });
  });

/** Deletes the stored answers of the last run, so that the next start needs the database for its first page. */
const forgetAnswers = (page: Page) =>
  page.evaluate(async () => {
    const folder = await navigator.storage.getDirectory();
    // Removing a missing entry rejects, so the file is created first. That way the result is the
    // same whether or not the last run left answers.
    await folder.getFileHandle('startAnswers', { create: true });
    await folder.removeEntry('startAnswers');
  });

interface SyncFile {
  read(target: Uint8Array, options: { at: number }): number;
  write(source: Uint8Array, options: { at: number }): number;
  truncate(size: number): void;
}

test('the driver gets a message if the database is damaged, and the app works again with a new one', async ({
  openApp,
  page,
}) => {
  await openApp();
  await page.getByText(FIRST_TEXT).waitFor();
  await closeDatabases(page, 'webservice_queue');
  // The last page keeps the files open for a moment.
  await expect.poll(() => damage(page).then(() => 'done', String)).toBe('done');

  await openApp();
  await page.getByText('Checks that were not sent yet may be missing.').waitFor();
  await page.getByRole('button', { name: 'Try again' }).click();
  await page.getByText(FIRST_TEXT).waitFor();

  const copies = await page.evaluate(async () => {
    const file = window.mox.platform.file!;
    const folder = await file.getUri('data');
    const names = (await file.readDirectory({ uri: folder })).map(({ name }) => name);
    const damaged = names.filter((name) => name.endsWith('-damaged-application.db'));
    return Promise.all(damaged.map((name) => file.readFile({ uri: `${folder}/${name}`, encoding: 'utf-8' })));
  });
  // Only 100 bytes at the start of the database were overwritten, so the schema is still readable
  // as text in the copy. The list must have exactly one entry, so a second copy would fail as
  // well.
  expect(copies, 'for support').toEqual([expect.stringContaining('CREATE TABLE webservice_queue')]);

  const countRecords = () =>
    page.evaluate(async () => {
      const query = { minTimestamp: 0, maxTimestamp: 0, offset: 0, count: 0, ascending: true };
      return (await window.mox.platform.reporting!.getReportEntries(query)).length;
    });
  // The reporting database was damaged too. Entries in it show that its replacement can be written
  // and read.
  await expect.poll(countRecords).toBeGreaterThan(0);
});

test('an older version replaces the database of a newer one, but keeps the waiting and the unfinished check', async ({
  readyDriver: driver,
  backend,
  context,
  page,
}) => {
  await driver.startsCheck();
  await driver.touchCell(4);
  // Without an answer from the back-end, the signed check stays in the queue of the database.
  await context.route('**/DataServices/**', (route) => route.abort());
  await driver.signsOff();
  await driver.goesOn('mainpage', 'Main page');
  await driver.startsCheck({ plate: 'later 1' });
  await driver.opens('Brakes');
  await driver.marks('Leaks');
  const open = "SELECT name FROM persistant_data WHERE name = 'unfinishedVehicleCheck'";
  // The unfinished check must be in the database before the reload, because the page forgets what
  // it has only in memory.
  await expect.poll(() => runSql(page, open)).toHaveLength(1);
  await runSql(page, 'UPDATE database_info SET version = 9999');
  await context.unroute('**/DataServices/**');

  await page.reload();
  await page.getByText('Checks that were not sent yet may be missing.').waitFor();
  await page.getByRole('button', { name: 'Try again' }).click();
  await driver.setsUp();
  await expect.poll(() => backend.state.vehicleChecks.length).toBe(1);
  await expect.poll(() => countWaiting(page)).toBe(0);
  await driver.entersVehicle({ plate: 'later 1' });
  // The same plate leads back to the unfinished check, and its one defect is the leak marked
  // before the reload.
  await driver.goesOn('viewDamageReport', 'Defects found (1)');
});

test.for([
  ['every start reads', 'registration'],
  ['only the integrity check reads', 'status_job'],
])(
  'the app works again after a part of the database was lost that %s',
  async ([, table], { readyDriver: driver, backend, context, page, pageErrors }) => {
    await context.route('**/DataServices/**', (route) => route.abort());
    // Both checks stay in the queue while the requests are aborted, which is why two must arrive
    // at the end.
    for (let count = 1; count <= 2; count++) await driver.checks();
    const position = await closeDatabases(page, table!);
    await runInWorker(context, wearOut, position);
    await context.unroute('**/DataServices/**');

    await page.goto('/');
    await page.getByText('Checks that were not sent yet may be missing.').waitFor();
    await context.unroute(WORKER);
    await page.getByRole('button', { name: 'Try again' }).click();
    await driver.setsUp();
    await expect.poll(() => countWaiting(page)).toBe(0);
    expect(backend.state.vehicleChecks).toHaveLength(2);
    // The engine reports each failed read as an error of the page.
    await page.close();
    // Closing the page first means that no further error can follow. The splice empties the shared
    // list while copying it, so the expected errors do not stay there, and others still fail the
    // test.
    const errors = pageErrors.splice(0);
    expect(errors.filter((error) => !error.includes('The sector is worn'))).toEqual([]);
  },
);

test('the start waits for a sleeping storage, and no check is lost if the storage falls asleep later', async ({
  readyDriver: driver,
  backend,
  context,
  page,
  pageErrors,
}) => {
  await context.route('**/DataServices/**', (route) => route.abort());
  await driver.checks();
  const position = await closeDatabases(page, 'webservice_queue');
  // From SECTOR on, everything except the name sleeps, so the start cannot read any page of a
  // database until the time is over.
  await runInWorker(context, sleep, SECTOR);
  await page.goto('/');
  await driver.sees('mainpage', 'Main page');
  await driver.checks();

  await openEmptyPage(page);
  // The rejection becomes a text, so the poll tries again while the last page still holds the
  // file, and ends when the removal succeeds.
  await expect.poll(() => forgetAnswers(page).then(() => 'done', String)).toBe('done');
  await context.unroute(WORKER);
  // This time the storage sleeps only from the first page of the queue on, so pages before it can
  // still be read.
  await runInWorker(context, sleep, position);
  await page.goto('/');
  await page.getByText('Nothing that you entered is lost.').waitFor();
  await context.unroute(WORKER);
  await context.unroute('**/DataServices/**');
  await page.getByRole('button', { name: 'Try again' }).click();
  await driver.sees('mainpage', 'Main page');
  await expect.poll(() => countWaiting(page)).toBe(0);
  expect(backend.state.vehicleChecks).toHaveLength(2);
  await page.close();
  const errors = pageErrors.splice(0);
  expect(errors.filter((error) => !error.includes('The storage sleeps'))).toEqual([]);
});

test('damage in a part that the start does not read is found before the driver enters anything', async ({
  openApp,
  page,
}) => {
  await openApp();
  await page.getByText(FIRST_TEXT).waitFor();
  const position = await closeDatabases(page, 'image_pool');
  // The damage hits the first page of one table and leaves the beginning of the database intact,
  // so it cannot be noticed by the header alone.
  await expect.poll(() => damage(page, position).then(() => 'done', String)).toBe('done');

  await openApp();
  await page.getByText('Checks that were not sent yet may be missing.').waitFor();
  await page.getByRole('button', { name: 'Try again' }).click();
  await page.getByText(FIRST_TEXT).waitFor();
});
