import type { Backend } from '../../backend/backend';
import { runSql } from './appDatabase';
import { expect, test } from './browserTest';
import type { Driver } from './driver';
import { prepareReminder } from './reminder';

test('the check of the day opens by itself when the settings say so', async ({ openApp, page }) => {
  await prepareReminder(page);
  await openApp();
  const screen = page.locator('.mox-active-page');
  await screen.getByText("By using the app 'Morvell'").waitFor();
  await page.clock.fastForward('01:00:00');
  await screen.getByText('Vehicle data').waitFor();
});

test('it takes the place of what the last one has left on the screen', async ({ openApp, page, driver }) => {
  await prepareReminder(page);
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

/** Now another driver has the device, and another lorry. Nobody practises. */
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
    'was to be practised',
    async ({ screen }, backend) => {
      backend.pushes.push({ RecType: 'SET_TRAININGMODE', RecData: { Enabled: true } });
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
      // Now it counts that he is at work.
      await driver.page.clock.fastForward('01:00');
      registerOthers(backend);
      const findChanges = () =>
        runSql(driver.page, "SELECT name FROM persistant_data WHERE name = 'officeChanges'");
      await expect.poll(findChanges).toHaveLength(1);
      await driver.page.clock.fastForward('12:00:00');
    },
  ],
  [
    'is touched before the device has heard of the night',
    async (driver, backend) => {
      await findsDefect(driver);
      await driver.page.clock.fastForward('12:00:00');
      await driver.leavesArea();
      registerOthers(backend);
    },
  ],
])(
  'a check that %s makes way for that of the driver and the lorry of the day',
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
