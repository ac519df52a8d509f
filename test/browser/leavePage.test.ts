import { chromium } from 'playwright-core';
import { expect, test as plainTest } from './browserTest';
import { getLaunchOptions } from './launchOptions';

/**
 * This browser keeps pages in memory after the driver has left them. The browser of the other tests does not.
 * WebSockets are simulated, because some browsers keep no page with an open connection.
 */
const test = plainTest.extend('context', async ({ backend }, { onCleanup }) => {
  const ignoreDefaultArgs = ['--disable-back-forward-cache'];
  const browser = await chromium.launch({ ...getLaunchOptions(), ignoreDefaultArgs });
  onCleanup(() => browser.close());
  const viewport = { width: 400, height: 720 };
  const context = await browser.newContext({ baseURL: backend.url, locale: 'en-GB', viewport });
  await context.routeWebSocket(/./, () => undefined);
  return context;
});

test('a page releases the databases when the driver leaves it, and has the check when the driver comes back', async ({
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
  // If the browser has kept the page, it is reloaded. A busy browser does not keep every page, so this is tried again.
  await expect.poll(leaveAndComeBack).toEqual(['reload']);
  await driver.entersVehicle();
  await driver.goesOn('viewDamageReport', 'Defects found (1)');
});
