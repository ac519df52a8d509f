/*
 * Switches training mode on and off by push messages and completes a departure check in each mode.
 * Only the real check may reach the back-end, even though it begins while the device is still
 * leaving training mode.
 */
import { expect, pictureFile, test } from './browserTest';

test('a check in training mode has an icon and is not sent, and the next one is real, however soon it begins', async ({
  backend,
  readyDriver: driver,
  page,
}) => {
  const mark = driver.screen.locator('.mox-practice-mark');
  const getSentChecks = () =>
    backend.requests.flatMap(({ operation, parameters }) =>
      operation.endsWith('/SetVehicleCheckResultList')
        ? parameters.Reqdata.VehicleCheckList.VehicleCheckResultElement
        : [],
    );
  const check = async (plate: string) => {
    await driver.startsCheck({ plate });
    await driver.goesOn('viewSignature', 'Departure check signature');
    return driver.signsOff();
  };
  await expect.poll(() => backend.pushes.devices.length).toBe(1);
  backend.pushes.push({ RecType: 'SET_TRAININGMODE', RecData: { Enabled: true } });
  await mark.waitFor();
  expect(await mark.evaluate((icon) => getComputedStyle(icon).animationName)).toBe('white-red-pulse');
  expect(await check('PRACTICE')).toBe('Departure check successfully finished!');
  await page.screenshot({ path: pictureFile('practised check') });
  backend.pushes.push({ RecType: 'SET_TRAININGMODE', RecData: { Enabled: false } });
  await expect.poll(() => backend.requests.at(-1)!.operation).toMatch(/GetGroupageService|RegisterToDevice/);
  // The device has already sent a request after the switch, yet the icon is still there. The next
  // check starts in just this interval.
  expect(await mark.count()).toBe(1);
  await driver.goesOn('mainpage', 'Main page');
  expect(await check('AB-CD 1')).toBe('Departure check successfully finished!');
  expect(await mark.count()).toBe(0);
  // toMatchObject also compares the length of an array, so a practice check that had been sent
  // would fail here.
  expect(getSentChecks()).toMatchObject([{ AddInfo: { VehicleList: [{ RegistrationNo: 'AB-CD 1' }] } }]);
});
