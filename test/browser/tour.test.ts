/*
 * Plays a driver at the first stop of the tour: opens it from the list, scans eight packages, and
 * returns to the list. The statuses shown must climb from package to consignment to stop as the
 * scans come in.
 */
import { expect, loadModuleInto, pictureFile, test } from './browserTest';

test('the driver scans the packages of a stop, and the list shows the progress', async ({ page }) => {
  const path = 'test/browser/tour/tourPage.ts';
  const tour = await loadModuleInto<typeof import('./tour/tourPage')>(page, path, true);
  await tour.evaluate(({ start }) => start());
  const takePicture = async (name: string) => {
    await page.evaluate(() => document.fonts.ready);
    await page.screenshot({ path: pictureFile(name) });
  };
  const top = page.locator('.mox-active-page');
  await top.getByText('1. Gartenmarkt Linde').click();

  const barcode = top.getByPlaceholder('Barcode');
  const scan = async (label: string) => {
    await barcode.fill(label);
    await barcode.press('Enter');
    // The next scan may only begin when this one is shown, because the handler empties the input
    // and saves asynchronously.
    await top.getByText(`${label} · Delivered`).waitFor();
  };
  await scan('47110101001');
  await scan('47110101003');
  await top.getByText('47110101 · Begun').waitFor();
  await takePicture('tour stop');
  for (const number of [2, 4, 5, 6, 7, 8]) await scan(`4711010100${number}`);
  await top.getByText('47110101 · Delivered').waitFor();

  await page.locator('.mox-active-page .mox-footer-navbar a').click();
  await top.getByText('1. Gartenmarkt Linde · Begun').waitFor();
  expect(await top.locator('.mox-row').count()).toBe(5);
  await takePicture('tour list');
});
