import type { Page } from 'playwright-core';
import { openEmptyPage } from './browserTest';

/** Prepares a page on which the daily check opens by itself. The clock begins an hour before that. */
export async function prepareReminder(page: Page): Promise<void> {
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
