/** Builds another app of the family, as the guide in `docs/` explains, and uses it. */
import { execFile } from 'node:child_process';
import { cp, mkdtemp, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { startBackend } from '../../backend/backend';
import { test as browserTest, expect } from './browserTest';

const root = fileURLToPath(new URL('../..', import.meta.url));
const copied = ['src', 'platform', 'scripts', 'package.json', 'package-lock.json', 'tsconfig.json'];

/** Builds another app from a copy of the project. Returns the folder of the copy. */
async function buildEdition(changes: [file: string, text: string, replacement: string][]): Promise<string> {
  const copy = await mkdtemp(join(tmpdir(), 'other-edition-'));
  // The example package is copied as well, because the changed main.ts imports it from there. All
  // replacements touch the copy only.
  for (const name of [...copied, 'test/browser/otherEdition'])
    await cp(join(root, name), join(copy, name), { recursive: true });
  // A link saves copying the packages. On Windows a junction needs no special rights; elsewhere
  // the type is ignored.
  await symlink(join(root, 'node_modules'), join(copy, 'node_modules'), 'junction');
  for (const [file, text, replacement] of changes) {
    const before = await readFile(join(copy, file), 'utf8');
    // Fails if the project no longer contains the text. Without this, replaceAll would change
    // nothing and the build would silently produce the usual app.
    expect(before).toContain(text);
    await writeFile(join(copy, file), before.replaceAll(text, replacement));
  }
  // Uses the same Node.js as the test; a build that fails rejects and so fails the fixture.
  await promisify(execFile)(process.execPath, [join(copy, 'scripts/build.mjs')]);
  return copy;
}

/**
 * The edition is built once for this file because the build is shared, while the folder for
 * received files and the back-end are new for each test. This back-end takes the place of the
 * usual one and serves the built copy.
 */
const test = browserTest
  // biome-ignore lint/correctness/noEmptyPattern: the test runner wants to see which fixtures are used
  .extend('edition', { scope: 'file' }, async ({}, { onCleanup }) => {
    // The changes are applied in this order, each to the result of the one before. The import path
    // has to come before the function name, which it contains: the other way round, the path would
    // already end in registerDelivery and no longer be found.
    const copy = await buildEdition([
      ['src/startPage/index.html', "type: 'VEHICLECHECK'", "type: 'ENTERPRISE'"],
      [
        'src/main.ts',
        './packages/vehicleCheck/registerVehicleCheck',
        '../test/browser/otherEdition/delivery',
      ],
      ['src/main.ts', 'registerVehicleCheck', 'registerDelivery'],
    ]);
    onCleanup(() => rm(copy, { recursive: true, force: true }));
    return copy;
  })
  // biome-ignore lint/correctness/noEmptyPattern: the test runner wants to see which fixtures are used
  .extend('receivedFolder', async ({}, { onCleanup }) => {
    const folder = await mkdtemp(join(tmpdir(), 'received-'));
    onCleanup(() => rm(folder, { recursive: true, force: true }));
    return folder;
  })
  .extend('backend', async ({ edition, receivedFolder }, { onCleanup }) => {
    const appFolder = join(edition, 'dist');
    const backend = await startBackend({ appFolder, receivedFolder, log: () => undefined });
    onCleanup(() => backend.close());
    return backend;
  });

test('another app with its own package shows the stops of today', async ({ openApp, backend }) => {
  const page = await openApp();
  const stops = page.locator('.mox-active-page .mox-row');
  await expect.poll(() => stops.count()).toBe(5);
  await page.locator('.mox-active-page header').getByText('Stops', { exact: true }).waitFor();
  await stops.getByText('2. Farbenhaus Berger').click();
  const { dispatcher, reports } = backend.state;
  await expect.poll(() => reports.statuses.map(({ id, value }) => `${id} ${value}`)).toEqual(['T4711-2 ANK']);

  // Waits for the connection, so that the change of the office has a device to go to.
  await expect.poll(() => backend.pushes.devices.length).toBe(1);
  dispatcher.change({ renew: 'T4711-3', remove: 'T4711-4' });
  // Reads the number that each row starts with, so '2. Farbenhaus Berger' becomes 2. Removing the
  // fourth stop therefore leaves 1, 2, 3, 5, and renewing the third must not double it.
  const numbers = async () => (await stops.allInnerTexts()).map((text) => Number.parseInt(text, 10));
  await expect.poll(numbers).toEqual([1, 2, 3, 5]);
  // After the reload, the status and the removal have to be there still.
  await page.reload();
  await stops.filter({ hasText: 'Farbenhaus' }).getByText('Arrived').waitFor();
  await expect.poll(numbers).toEqual([1, 2, 3, 5]);
});

test('photo, remark and signature reach the back-end, even if the office changes the stop meanwhile', async ({
  openApp,
  backend,
  driver,
  page,
  receivedFolder,
}) => {
  await openApp();
  await expect.poll(() => backend.pushes.devices.length).toBe(1);
  await driver.screen.getByText('2. Farbenhaus Berger').waitFor();
  // Opens the page by its route, with the stop as parameter, because a touch on the list does
  // something else. The stop has to be loaded by then, hence the wait above.
  await page.evaluate(() => {
    window.mox.debug!.routeTo('delivery', { stop: 'T4711-2' });
  });
  await driver.sees('page', 'Farbenhaus Berger');
  await driver.touch('Photo');
  await driver.sees('viewCamera', 'The damage');
  await driver.goesOn('viewList', 'The damage');
  await driver.goesOn('page', 'Remark');
  await driver.screen.getByLabel('Remark').fill('One is wet');
  await driver.screen.getByLabel('Name').fill('Eva');
  await driver.signs();

  // Comes after all entries but before the page is confirmed. The app shows a message, and the
  // page then returns with the entries that are to be sent.
  backend.state.dispatcher.change({ renew: 'T4711-2' });
  await driver.sees('resultView', 'Finish your work first.');
  await driver.goesOn('page', 'Remark');
  await driver.goesOn('list', 'Stops');
  // Gives an empty text until the file exists, so the poll goes on instead of failing. The line
  // expected in it holds the status, the remark, the signer and the names of both pictures.
  const readTour = async () => {
    const name = (await readdir(receivedFolder)).find((file) => /tour_4711.txt$/.test(file));
    return name ? String(await readFile(join(receivedFolder, name))) : '';
  };
  await expect.poll(readTour).toMatch(/47110201 .*: C50, "One is wet", signed by Eva, .*jpg, .*png/);
});
