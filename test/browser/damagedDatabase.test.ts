import type { Page } from 'playwright-core';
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

/** Closes the app and its databases, and tells where the page of a table lies in its file. */
async function closeDatabases(page: Page, table: string): Promise<number> {
  await openEmptyPage(page, true);
  const rootPage = await page.evaluate(async (table) => {
    const { sqlite } = window.mox.platform;
    for (const name of ['app', 'reporting']) await sqlite!.open({ name });
    const query = `SELECT rootpage FROM sqlite_master WHERE name = '${table}'`;
    const request = { name: 'app', mode: 0, statements: [query], executions: [[0] as [number]] };
    const [result] = await new Promise<ResultEntry[]>((resolve, reject) =>
      sqlite!.execute(request, resolve, reject),
    );
    // What was written last moves from its journal into the file.
    for (const name of ['app', 'reporting']) await sqlite!.close({ name });
    return Number(result!.rows![0]!.rootpage);
  }, table);
  await openEmptyPage(page);
  return rootPage * SECTOR;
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
