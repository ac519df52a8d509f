import { openEmptyPage, test } from './browserTest';

test('the check of the day opens by itself when the settings say so', async ({ openApp, page }) => {
  await page.clock.install({ time: new Date(2026, 2, 10, 7) });
  await openEmptyPage(page, true);
  await page.evaluate(async () => {
    const file = window.mox.platform.file!;
    const vehicleCheckReminder = { vehicleCheckDaily: true, startVehicleCheckCondition: 'true' };
    const data = JSON.stringify({ vehicleCheckReminder });
    await file.writeFile({ uri: `${await file.getUri('data')}/settings.json`, data, encoding: 'utf-8' });
  });
  await openApp();
  const screen = page.locator('.mox-active-page');
  await screen.getByText("By using the app 'Morvell'").waitFor();
  await page.clock.fastForward('01:00:00');
  await screen.getByText('Vehicle data').waitFor();
});
