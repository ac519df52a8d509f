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
  // Earlier versions of the app had no such file, and now there is no room for one.
  const forget = () =>
    page.evaluate(async () => (await navigator.storage.getDirectory()).removeEntry('startAnswers'));
  await expect.poll(() => forget().then(() => 'done', String)).toBe('done');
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
  const errors = pageErrors.splice(0);
  expect(errors.filter((error) => !error.includes('Unknown write() failure'))).toEqual([]);
});
