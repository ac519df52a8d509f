import type { Page } from 'playwright-core';
import type { Backend } from '../../backend/backend';
import { countWaiting, runSql } from './appDatabase';
import { expect, openEmptyPage, test } from './browserTest';

/** Limits the storage of the app to its present size. The limit ends when the page that has set it is closed. */
async function fillStorage(page: Page, { url }: Backend): Promise<void> {
  const context = page.context();
  const other = await context.newPage();
  await openEmptyPage(other);
  const cdp = await context.newCDPSession(other);
  const { origin } = new URL(url);
  const { usage } = await cdp.send('Storage.getUsageAndQuota', { origin });
  await cdp.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: usage });
  // A page in the background is slow.
  await page.bringToFront();
}

/** Whether an error has another cause than the full storage, for which the engine reports failed writes. */
const isUnexpected = (error: string) => !error.includes('Unknown write() failure');

test('the app starts with a full storage, and sends the waiting checks', async ({
  readyDriver: driver,
  backend,
  page,
  pageErrors,
  context,
}) => {
  await context.route('**/DataServices/**', (route) => route.abort());
  for (let count = 1; count <= 2; count++) await driver.checks();
  await openEmptyPage(page);
  // Deletes the files that are kept ready for further databases. A device may lack them if another version of the app
  // needed fewer, or if the first start ended early.
  const forget = () =>
    page.evaluate(async () => {
      const root = await navigator.storage.getDirectory();
      const folder = await (await root.getDirectoryHandle('.databases')).getDirectoryHandle('.opaque');
      const handles = folder as unknown as { values(): AsyncIterable<FileSystemFileHandle> };
      const unused: string[] = [];
      for await (const handle of handles.values())
        if ((await (await handle.getFile()).slice(0, 1).text()) === '\0') unused.push(handle.name);
      for (const name of unused) await folder.removeEntry(name);
      await root.removeEntry('startAnswers');
      return unused.length;
    });
  await expect.poll(() => forget().catch(String)).toBeGreaterThan(0);
  await fillStorage(page, backend);

  await context.unroute('**/DataServices/**');
  for (let starts = 1; starts <= 2; starts++) {
    await page.goto('/');
    await driver.sees('mainpage', 'Main page');
    await expect.poll(() => countWaiting(page)).toBe(0);
  }
  expect(backend.state.vehicleChecks).toHaveLength(2);
  await page.close();
  expect(pageErrors.splice(0).filter(isUnexpected)).toEqual([]);
});

test('with a full storage, a new database has room for the waiting checks and the next one', async ({
  readyDriver: driver,
  backend,
  page,
  pageErrors,
  context,
}) => {
  await context.route('**/DataServices/**', (route) => route.abort());
  for (let count = 1; count <= 2; count++) await driver.checks();
  await runSql(page, 'UPDATE database_info SET version = 9999');
  await fillStorage(page, backend);
  await page.reload();
  await page.getByText('Checks that were not sent yet may be missing.').waitFor();
  await page.getByRole('button', { name: 'Try again' }).click();
  await driver.setsUp();
  await driver.checks();

  await context.unroute('**/DataServices/**');
  await page.reload();
  await expect.poll(() => countWaiting(page)).toBe(0);
  expect(backend.state.vehicleChecks).toHaveLength(3);
  await page.close();
  expect(pageErrors.splice(0).filter(isUnexpected)).toEqual([]);
});
