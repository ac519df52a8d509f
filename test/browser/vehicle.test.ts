/*
 * Loads a simulated vehicle screen into the page and steps through it on a fake clock: the search
 * finds a box, a click connects it, and then driving times and weight appear.
 */
import { expect, loadModuleInto, pictureFile, test } from './browserTest';

test('the driver selects the box of the vehicle, and sees the driving times and the loaded weight', async ({
  page,
}) => {
  // Installed before the module is loaded, so that its timers run on this clock. Months count from
  // 0, so 4 is May.
  await page.clock.install({ time: new Date(2026, 4, 5, 8, 0) });
  const path = 'test/browser/vehicle/vehiclePage.ts';
  const vehicle = await loadModuleInto<typeof import('./vehicle/vehiclePage')>(page, path, true);
  await vehicle.evaluate(({ start }) => start());
  const takePicture = async (name: string) => {
    await page.evaluate(() => document.fonts.ready);
    await page.screenshot({ path: pictureFile(name) });
  };
  const top = page.locator('.mox-active-page');
  await page.clock.runFor(30_000);
  const box = top.getByText('MOX Dravik premium <AB 7 ');
  await box.waitFor();
  await takePicture('vehicle boxes');
  await box.click();
  await page.clock.runFor(120_000);
  await top.getByText('Left until the next break').waitFor();
  await takePicture('vehicle connected');
  const about = (time: string) => expect.stringMatching(time);
  // The dot stands for any character: `01:4.` accepts 01:40 to 01:49.
  expect(await top.locator('b').allInnerTexts()).toEqual([
    'MOX Dravik premium <AB 7 >',
    about('01:4.'),
    about('02:4.'),
    about('07:1.'),
    '1250.5 kg',
  ]);
});
