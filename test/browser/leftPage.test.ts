import { chromium } from 'playwright-core';
import { expect, test as plainTest } from './browserTest';
import { getLaunchOptions } from './launchOptions';

/** The browser of the other tests keeps no page that was left, and some keep none that has a connection open. */
const test = plainTest.extend('context', async ({ backend }, { onCleanup }) => {
  const ignoreDefaultArgs = ['--disable-back-forward-cache'];
  const browser = await chromium.launch({ ...getLaunchOptions(), ignoreDefaultArgs });
  onCleanup(() => browser.close());
  const viewport = { width: 400, height: 720 };
  const context = await browser.newContext({ baseURL: backend.url, locale: 'en-GB', viewport });
  await context.routeWebSocket(/./, () => undefined);
  return context;
});

test('a page that was left lets go of the databases, and has the check when the driver comes back', async ({
  readyDriver: driver,
  page,
}) => {
  await driver.startsCheck();
  await driver.opens('Brakes');
  await driver.marks('Leaks');
  await driver.leavesArea();

  const getLocks = () => page.evaluate(async () => (await navigator.locks.query()).held);
  const getStart = () => performance.getEntriesByType('navigation').map((entry) => entry.toJSON().type);
  const leaveAndComeBack = async () => {
    await page.goto('/defaultSettings.json');
    await expect.poll(getLocks).toEqual([]);
    await page.evaluate(() => history.back());
    await driver.sees('mainpage', 'Main page');
    return page.evaluate(getStart);
  };
  // A page that the browser has kept is loaded again. A busy browser does not keep each.
  await expect.poll(leaveAndComeBack).toEqual(['reload']);
  await driver.entersVehicle();
  await driver.goesOn('viewDamageReport', 'Defects found (1)');
});
