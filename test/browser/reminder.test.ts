import type { Page } from 'playwright-core';
import { expect, openEmptyPage, test } from './browserTest';

/** An hour before the check of the day is to open by itself. */
async function prepare(page: Page): Promise<void> {
  const today = new Date();
  await page.clock.install({ time: today.setHours(7, 0, 0, 0) });
  await openEmptyPage(page, true);
  await page.evaluate(async () => {
    const file = window.mox.platform.file!;
    const vehicleCheckReminder = { vehicleCheckDaily: true, startVehicleCheckCondition: 'true' };
    const data = JSON.stringify({ vehicleCheckReminder });
    await file.writeFile({ uri: `${await file.getUri('data')}/settings.json`, data, encoding: 'utf-8' });
  });
}

test('the check of the day opens by itself when the settings say so', async ({ openApp, page }) => {
  await prepare(page);
  await openApp();
  const screen = page.locator('.mox-active-page');
  await screen.getByText("By using the app 'Morvell'").waitFor();
  await page.clock.fastForward('01:00:00');
  await screen.getByText('Vehicle data').waitFor();
});

test('it takes the place of what the last one has left on the screen', async ({ openApp, page, driver }) => {
  await prepare(page);
  await openApp();
  await driver.setsUp();
  await driver.startsCheck();
  await driver.goesOn('viewSignature', 'Departure check signature');
  await driver.signsOff();
  for (const hours of ['01', '24']) await page.clock.fastForward(`${hours}:00:00`);
  await driver.sees('viewVehicleData', 'Vehicle data');
  await driver.touchCell(3);
  await driver.sees('mainpage', 'Main page');
  expect(await page.getByText('successfully finished').count()).toBe(0);
});
