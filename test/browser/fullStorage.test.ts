import type { Backend } from '../../backend/backend';
import { expect, openEmptyPage, test } from './browserTest';

const CHECK = 'VehicleCheck/json/SetVehicleCheckResultList';

const countChecks = ({ requests }: Backend) => requests.filter(({ operation }) => operation === CHECK).length;

test('a browser whose storage is full starts the app, which sends the checks that wait', async ({
  readyDriver: driver,
  backend,
  page,
  pageErrors,
  context,
}) => {
  await context.route('**/DataServices/**', (route) => route.abort());
  for (let count = 1; count <= 2; count++) {
    await driver.startsCheck();
    await driver.touchCell(4);
    await driver.signsOff();
    await driver.goesOn('mainpage', 'Main page');
  }

  // The limit holds as long as the page that has set it.
  const other = await context.newPage();
  await openEmptyPage(other);
  await openEmptyPage(page);
  // Files that another version of the app did not need, or that a first start did not come to.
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
  const cdp = await context.newCDPSession(other);
  const origin = new URL(backend.url).origin;
  const { usage } = await cdp.send('Storage.getUsageAndQuota', { origin });
  await cdp.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: usage });

  await context.unroute('**/DataServices/**');
  for (let starts = 1; starts <= 2; starts++) {
    await page.goto('/');
    await driver.sees('mainpage', 'Main page');
    await expect.poll(() => countChecks(backend)).toBeGreaterThanOrEqual(2 * starts);
  }
  expect(backend.state.vehicleChecks).toHaveLength(2);
  // The engine names each write that fails.
  await page.close();
  const errors = pageErrors.splice(0);
  expect(errors.filter((error) => !error.includes('Unknown write() failure'))).toEqual([]);
});
