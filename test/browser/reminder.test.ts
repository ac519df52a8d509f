/*
 * Tests how the daily departure check opens by itself, and what becomes of an open check when the
 * office changes the driver, the lorry or training mode. Playwright's fake clock starts at 7:00,
 * and the tests jump forward to the due hour or over long breaks. Changes are pushed through the
 * backend, and their effect is read from the pages, the app's database and the checks that reached
 * the backend. An untouched or long abandoned check gives way to the new registration, while a
 * check the driver is working on keeps it waiting.
 */
import type { Backend } from '../../backend/backend';
import { runSql } from './appDatabase';
import { expect, test } from './browserTest';
import type { Driver } from './driver';
import { prepareReminder } from './reminder';

test('the daily check opens by itself if the settings require it', async ({ openApp, page }) => {
  await prepareReminder(page);
  await openApp();
  const screen = page.locator('.mox-active-page');
  await screen.getByText("By using the app 'Morvell'").waitFor();
  await page.clock.fastForward('01:00:00');
  await screen.getByText('Vehicle data').waitFor();
});

test('the daily check replaces the result of the last one on the screen', async ({
  openApp,
  page,
  driver,
}) => {
  await prepareReminder(page);
  await openApp();
  await driver.setsUp();
  await driver.startsCheck();
  await driver.goesOn('viewSignature', 'Departure check signature');
  await driver.signsOff();
  // The first jump leads from 7:00 to 8:00 on the same day, the second to 8:00 on the next day,
  // when a new check is due.
  for (const hours of ['01', '24']) await page.clock.fastForward(`${hours}:00:00`);
  await driver.sees('viewVehicleData', 'Vehicle data');
  await driver.touchCell(3);
  await driver.sees('mainpage', 'Main page');
  // The count includes hidden elements, so the old result must be gone from the document, not just
  // covered by another page.
  expect(await page.getByText('successfully finished').count()).toBe(0);
});

/** Registers another driver and another lorry, and switches training mode off. */
function registerOthers({ pushes }: Backend): void {
  pushes.push({ RecType: 'SET_TRAININGMODE', RecData: { Enabled: false } });
  const RecData = { DriverNo: '2', VehicleNo: 'B-BB 2', VehicleRegNo: 'B-BB 2' };
  pushes.push({ RecType: 'MODIFY_REGISTRATION', RecData });
}

async function findsDefect(driver: Driver): Promise<void> {
  await driver.screen.locator('input').first().fill('A-AA 1');
  await driver.goesOn('viewVehicleCheckList', 'Departure checklist');
  await driver.opens('Brakes');
  await driver.marks('Leaks');
}

test.for<[name: string, begin: (driver: Driver, backend: Backend) => unknown]>([
  ['has opened by itself', (_driver, backend) => registerOthers(backend)],
  [
    'was switched to training mode',
    async ({ screen }, backend) => {
      backend.pushes.push({ RecType: 'SET_TRAININGMODE', RecData: { Enabled: true } });
      // Without this wait, training mode could be switched off again before the open check was
      // ever in it.
      await screen.locator('.mox-practice-mark').waitFor();
      registerOthers(backend);
    },
  ],
  [
    'was left before a photo was taken',
    async (driver, backend) => {
      await findsDefect(driver);
      await driver.cellsOf('Leaks').nth(1).click();
      await driver.page.locator('video').waitFor();
      // After this minute, the driver counts as being at work.
      await driver.page.clock.fastForward('01:00');
      registerOthers(backend);
      const findChanges = () =>
        runSql(driver.page, "SELECT name FROM persistant_data WHERE name = 'officeChanges'");
      // The saved row proves that the change arrived while the driver was at work and was put off.
      // Only then may the 12 hours pass, from 8:01 to 20:01, or the test would not show that a
      // waiting change is applied after the break.
      await expect.poll(findChanges).toHaveLength(1);
      await driver.page.clock.fastForward('12:00:00');
    },
  ],
  [
    'is touched after the night, just before the new registration arrives',
    async (driver, backend) => {
      await findsDefect(driver);
      await driver.page.clock.fastForward('12:00:00');
      // After a long break, a touch that changes nothing does not mean yet that the driver works on this check.
      await driver.screen.getByRole('banner').click();
      registerOthers(backend);
    },
  ],
])(
  'a check that %s is replaced by one for the new driver and lorry',
  async ([, begin], { openApp, page, driver, backend }) => {
    await prepareReminder(page);
    await openApp();
    await driver.setsUp();
    await expect.poll(() => backend.pushes.devices.length).toBe(1);
    await page.clock.fastForward('01:00:00');
    await driver.sees('viewVehicleData', 'Vehicle data');
    await begin(driver, backend);
    await expect.poll(() => driver.screen.locator('input').first().inputValue()).toBe('B-BB 2');
    await driver.goesOn('viewVehicleCheckList', 'Departure checklist');
    await driver.goesOn('viewSignature', 'Departure check signature');
    await driver.signsOff();
    // The arrays must have the same length, so exactly one check may arrive. The abandoned one
    // must not be sent, and its defect "Leaks" must not turn up in the check of the new lorry,
    // whose only status is OK.
    expect(backend.state.vehicleChecks).toMatchObject([
      {
        AddInfo: {
          Origin: { DriverId: '2' },
          VehicleList: [{ RegistrationNo: 'B-BB 2', StatusList: [{ Value: 'OK' }] }],
        },
      },
    ]);
    await driver.goesOn('mainpage', 'Main page');
    expect(await page.locator('video').count()).toBe(0);
  },
);

test('changes by the office wait while the driver works on a check, even after a long break', async ({
  openApp,
  page,
  driver,
  backend,
}) => {
  await page.clock.install({ time: new Date().setHours(7, 0, 0, 0) });
  await openApp();
  await driver.setsUp();
  await driver.checks();

  let tours = 0;
  /** Expects that a registration which is pushed now has to wait. */
  const isAtWork = async () => {
    await expect.poll(() => backend.pushes.devices.length).toBe(1);
    // A new number for each push lets the query find exactly this change among those already
    // waiting. The quotes in its pattern keep T1 from matching T10.
    const TourNo = `T${++tours}`;
    backend.pushes.push({ RecType: 'MODIFY_REGISTRATION', RecData: { TourNo } });
    const findWaiting = () =>
      runSql(
        page,
        `SELECT 1 FROM persistant_data WHERE name = 'officeChanges' AND value LIKE '%"${TourNo}"%'`,
      );
    await expect.poll(findWaiting).toHaveLength(1);
    // biome-ignore lint/suspicious/noExplicitAny: support finds the app there, too
    await page.evaluate(() => (window as any).mox.main.application.model.officeChanges.carryOut());
    // The row is read once, without polling, because the app has just been told to carry out its
    // waiting changes. If it is still there, the change is held back and not merely unprocessed.
    expect(await findWaiting(), TourNo).toHaveLength(1);
  };
  const comesBackAnd = async (act: () => Promise<unknown>) => {
    // Each break lasts longer than an hour, and the single act after it must be enough to count as
    // work again. The eight breaks add up to 8 hours 40 minutes, so the test ends at about 15:40
    // on the same day.
    await page.clock.fastForward('01:05:00');
    await act();
    await isAtWork();
  };
  const { screen } = driver;
  const plate = screen.locator('input').first();
  await driver.touch('Departure control');
  await driver.sees('viewVehicleData', 'Vehicle data');
  await isAtWork();
  await comesBackAnd(() => plate.fill('A-AA 1'));
  // Opens the list of plates before the break, so that choosing a row is the only act after it.
  await plate.click();
  await comesBackAnd(() => screen.locator('.mox-combobox-row').first().click());
  await comesBackAnd(() => driver.goesOn('viewVehicleCheckList', 'Departure checklist'));
  await driver.opens('Brakes');
  await comesBackAnd(() => driver.marks('Leaks'));
  await comesBackAnd(() => driver.cellsOf('Leaks').nth(1).click());
  await page.locator('video').waitFor();
  await comesBackAnd(() => driver.goesOn('viewList', 'Picture number'));
  await driver.goesOn('viewVehicleCheckListParts', 'Brakes');
  await driver.leavesArea();
  await driver.goesOn('viewVehicleCheckResultList', 'Defects found');
  await driver.goesOn('viewSignature', 'Departure check signature');
  await comesBackAnd(() => driver.touch('Ready for travel'));
  await comesBackAnd(() => driver.signs());
});
