import type { BrowserContext, Page } from 'playwright-core';
import type { ResultEntry } from '../../src/device/sqlite/plugin';
import { countWaiting, runSql } from './appDatabase';
import { expect, openEmptyPage, test } from './browserTest';

/** On the first screen. */
const FIRST_TEXT = "By using the app 'Morvell'";

/** The browser keeps databases under other names; their own ones stand in the first sector. */
const SECTOR = 4096;

/** Writes rubbish over a page of the databases, as a failing memory card would. The first one tells what a file is. */
const damage = (page: Page, position = SECTOR) =>
  page.evaluate(async (position) => {
    const root = await navigator.storage.getDirectory();
    const folder = await (await root.getDirectoryHandle('.databases')).getDirectoryHandle('.opaque');
    const handles = folder as unknown as { values(): AsyncIterable<FileSystemFileHandle> };
    for await (const handle of handles.values()) {
      const [name] = (await (await handle.getFile()).slice(0, position).text()).split('\0');
      if (name !== '/app' && name !== '/reporting') continue;
      const file = await handle.createWritable({ keepExistingData: true });
      await file.write({ type: 'write', position, data: 'x'.repeat(100) });
      await file.close();
    }
  }, position);

/** Closes the app and its databases, and tells where the first page of a table lies in its file. */
async function closeDatabases(page: Page, table: string): Promise<number> {
  await openEmptyPage(page, true);
  const offset = await page.evaluate(async (table) => {
    const { sqlite } = window.mox.platform;
    for (const name of ['app', 'reporting']) await sqlite!.open({ name });
    const query = `SELECT (rootpage - 1) * page_size AS offset FROM sqlite_master, pragma_page_size WHERE name = '${table}'`;
    const request = { name: 'app', mode: 0, statements: [query], executions: [[0] as [number]] };
    const [result] = await new Promise<ResultEntry[]>((resolve, reject) =>
      sqlite!.execute(request, resolve, reject),
    );
    // What was written last moves from its journal into the file.
    for (const name of ['app', 'reporting']) await sqlite!.close({ name });
    return Number(result!.rows![0]!.offset);
  }, table);
  await openEmptyPage(page);
  return SECTOR + offset;
}

/** Until something is written there, a place of the database cannot be read. Runs before the script of its worker. */
function wearOut(position: number): void {
  const { prototype } = (globalThis as unknown as { FileSystemSyncAccessHandle: { prototype: SyncFile } })
    .FileSystemSyncAccessHandle;
  const { read, write, truncate } = prototype;
  let isWorn = true;
  const isThere = (file: SyncFile, at: number, end: number) => {
    const name = new Uint8Array(5);
    read.call(file, name, { at: 0 });
    return isWorn && at <= position && position < end && String.fromCharCode(...name) === '/app\0';
  };
  prototype.read = function (target, options) {
    if (isThere(this, options.at, options.at + target.byteLength)) throw new Error('The sector is worn');
    return read.call(this, target, options);
  };
  prototype.write = function (source, options) {
    if (isThere(this, options.at, options.at + source.byteLength)) isWorn = false;
    return write.call(this, source, options);
  };
  prototype.truncate = function (size) {
    if (isThere(this, size, Number.POSITIVE_INFINITY)) isWorn = false;
    truncate.call(this, size);
  };
}

/** For some seconds, nothing behind a place can be read, from the first try on. Runs there, too. */
function sleep(position: number): void {
  const { prototype } = (globalThis as unknown as { FileSystemSyncAccessHandle: { prototype: SyncFile } })
    .FileSystemSyncAccessHandle;
  const { read } = prototype;
  let start: number | undefined;
  prototype.read = function (target, options) {
    if (options.at < position) return read.call(this, target, options);
    start ??= performance.now();
    if (performance.now() - start < 5000) throw new Error('The storage sleeps');
    return read.call(this, target, options);
  };
}

const WORKER = '**/browser/worker.js';

const runInWorker = (context: BrowserContext, script: (position: number) => void, position: number) =>
  context.route(WORKER, async (route) => {
    const response = await route.fetch();
    await route.fulfill({ response, body: `(${script})(${position});${await response.text()}` });
  });

/** With what the last run has kept, a start can do without its database for a while. */
const forgetAnswers = (page: Page) =>
  page.evaluate(async () => {
    const folder = await navigator.storage.getDirectory();
    await folder.getFileHandle('startAnswers', { create: true });
    await folder.removeEntry('startAnswers');
  });

interface SyncFile {
  read(target: Uint8Array, options: { at: number }): number;
  write(source: Uint8Array, options: { at: number }): number;
  truncate(size: number): void;
}

test('a device with a damaged database tells the driver so, and works again with a new one', async ({
  openApp,
  page,
}) => {
  await openApp();
  await page.getByText(FIRST_TEXT).waitFor();
  await closeDatabases(page, 'webservice_queue');
  // For a moment the files still belong to the page before.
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
  expect(copies, 'for support').toEqual([expect.stringContaining('CREATE TABLE webservice_queue')]);

  const countRecords = () =>
    page.evaluate(async () => {
      const query = { minTimestamp: 0, maxTimestamp: 0, offset: 0, count: 0, ascending: true };
      return (await window.mox.platform.reporting!.getReportEntries(query)).length;
    });
  await expect.poll(countRecords).toBeGreaterThan(0);
});

test('an older app cannot use the data of a newer one, but sends the check that waits, and goes on with the open one', async ({
  readyDriver: driver,
  backend,
  context,
  page,
}) => {
  await driver.startsCheck();
  await driver.touchCell(4);
  await context.route('**/DataServices/**', (route) => route.abort());
  await driver.signsOff();
  await driver.goesOn('mainpage', 'Main page');
  await driver.startsCheck({ plate: 'later 1' });
  await driver.opens('Brakes');
  await driver.marks('Leaks');
  const open = "SELECT name FROM persistant_data WHERE name = 'unfinishedVehicleCheck'";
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
  await driver.goesOn('viewDamageReport', 'Defects found (1)');
});

test.for([
  ['a start reads', 'registration'],
  ['only the check of the database reads', 'status_job'],
])(
  'a place that cannot be read, and that %s, does not lock the driver out',
  async ([, table], { readyDriver: driver, backend, context, page, pageErrors }) => {
    await context.route('**/DataServices/**', (route) => route.abort());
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
    // The engine names each read that fails.
    await page.close();
    const errors = pageErrors.splice(0);
    expect(errors.filter((error) => !error.includes('The sector is worn'))).toEqual([]);
  },
);

test('a storage that sleeps at each start holds it up, and one that falls asleep later ends it', async ({
  readyDriver: driver,
  backend,
  context,
  page,
  pageErrors,
}) => {
  await context.route('**/DataServices/**', (route) => route.abort());
  await driver.checks();
  const position = await closeDatabases(page, 'webservice_queue');
  await runInWorker(context, sleep, SECTOR);
  await page.goto('/');
  await driver.sees('mainpage', 'Main page');
  await driver.checks();

  await openEmptyPage(page);
  await expect.poll(() => forgetAnswers(page).then(() => 'done', String)).toBe('done');
  await context.unroute(WORKER);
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

test('damage that the start does not meet is found before the driver enters anything', async ({
  openApp,
  page,
}) => {
  await openApp();
  await page.getByText(FIRST_TEXT).waitFor();
  const position = await closeDatabases(page, 'status_job');
  await expect.poll(() => damage(page, position).then(() => 'done', String)).toBe('done');

  await openApp();
  await page.getByText('Checks that were not sent yet may be missing.').waitFor();
  await page.getByRole('button', { name: 'Try again' }).click();
  await page.getByText(FIRST_TEXT).waitFor();
});
