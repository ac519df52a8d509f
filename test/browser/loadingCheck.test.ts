/*
 * Tests the check of a loading unit, which is opened by a direct route with parameters instead of
 * through the menu. The first test follows the number of the unit from the input field or the
 * scanner to the finished check in the back end. The second one starts with a damage that the back
 * end reports, adds another, kills the page and goes on in a new one.
 */
import type { Page } from 'playwright-core';
import { runSql } from './appDatabase';
import { expect, kill, pictureFile, test } from './browserTest';
import { Driver } from './driver';

/**
 * `void` drops the result of the call, so the test does not wait for the routing. Callers have to
 * wait for the view they expect.
 */
const routeTo = (page: Page, callParams: object) =>
  page.evaluate((params) => void window.mox.debug!.routeTo('vehicleCheck', params), callParams);

test('a loading unit is typed or scanned before it is checked', async ({
  readyDriver: driver,
  backend,
  page,
}) => {
  await routeTo(page, { startView: 'viewLoadingUnitData' });
  await driver.sees('viewLoadingUnitData', 'Loading unit data');
  // The empty rest proves that the number is the one visible field.
  const [number, ...others] = await driver.screen.locator('input:visible').all();
  expect(others).toEqual([]);
  const ok = driver.screen.locator('.mox_icons_ok');
  await expect.poll(() => ok.getAttribute('disabled')).not.toBeNull();
  const scan = (data: string) =>
    page.evaluate((data) => window.mox.debug!.onScanDone({ type: 'CODE128', data }), data);
  await scan('123456789012345678');
  await expect.poll(() => number.inputValue()).toBe('123456789012345678');
  await page.screenshot({ path: pictureFile('loading unit') });
  await number.fill('WB 11');
  await driver.goesOn('viewVehicleCheckList', 'Loading checklist');
  await driver.goesBack('viewLoadingUnitData', 'Loading unit data');
  expect(await number.inputValue()).toBe('WB 11');
  // The first scan just filled the field. This one, after the return to the page, replaces the
  // typed number and also leads on to the checklist.
  await scan('WB 12');
  await driver.sees('viewVehicleCheckList', 'Loading checklist');
  await driver.touchCell(4);
  await driver.signsOff('Loading check signature');
  expect(backend.state.vehicleChecks).toMatchObject([
    { CheckType: 'LOADING_CHECK', AddInfo: { LoadingUnitList: [{ No: 'WB 12' }] } },
  ]);
});

test('a loading check begins with the earlier damages, and continues after the app was killed', async ({
  openApp,
  context,
  driver,
  backend,
  page,
}) => {
  const damage = { DateTime: '2027-03-04T05:06:07.000Z', Value: 'LDRPL', DamageStatus: 'ADDED' };
  const answer = { Result: { DamageStatusReport: { 'WB 1': [damage] } } };
  backend.prepare('Damage/json/GetDamageStatusReport', { answer }, 2);
  const callParams = {
    type: 'loadingCheck',
    loadingUnit: { equipmentId: 'WB 1', truckType: 'SWAP_BODY' },
    showDamageReport: true,
  };
  await openApp();
  await driver.setsUp();
  await routeTo(page, callParams);
  await driver.sees('viewDamageReport', 'Defects found (1)');
  await driver.goesOn('viewVehicleCheckList', 'Loading checklist');
  await driver.opens('Rear/side lighting equipment');
  await driver.touch('Tail lights');
  await driver.marks('Rear left');
  // The page may be killed only after the marked damage has reached the database, or there would
  // be nothing to continue with.
  const kept = "SELECT name FROM persistant_data WHERE value LIKE '%LDRTL%'";
  await expect.poll(() => runSql(page, kept)).toHaveLength(1);
  await kill(page);

  // The new page belongs to the same context, so it finds the database of the killed one.
  const next = new Driver(await context.newPage());
  await next.page.goto('/');
  await next.sees('mainpage', 'Main page');
  await routeTo(next.page, callParams);
  // One damage comes from the back end, the other was marked before the page was killed.
  await next.sees('viewDamageReport', 'Defects found (2)');
});
