/**
 * In these tests, a check does not go straight to its end: something fails, the driver goes back, or a configuration
 * changes the steps.
 */
import type { Backend } from '../../backend/backend';
import { configure, countWaiting, refuseRows } from './appDatabase';
import { expect, test } from './browserTest';

/**
 * `method` is only the end of the operation, so `SetVehicleCheckResultList` finds
 * `VehicleCheck/json/SetVehicleCheckResultList`. The result holds just the `Reqdata` of each
 * request.
 */
const getRequests = ({ requests }: Backend, method: string) =>
  requests.filter(({ operation }) => operation.endsWith(method)).map(({ parameters }) => parameters.Reqdata);

/**
 * Takes the first element of each request, so the length of the result is the number of requests,
 * not of elements.
 */
const getChecks = (backend: Backend) =>
  getRequests(backend, 'SetVehicleCheckResultList').map(
    ({ VehicleCheckList }) => VehicleCheckList.VehicleCheckResultElement[0],
  );

// Starts with `openApp` instead of `readyDriver`, because the pages before the main page are what
// is tested.
test('contacts stay on their page if they cannot be stored', async ({ openApp, driver, page }) => {
  await openApp();
  await driver.sees('view', 'Privacy policy');
  await page.goBack();
  await driver.sees('view', 'Vehicle Check Contacts');
  const [name, email] = [driver.screen.getByPlaceholder('Name'), driver.screen.getByPlaceholder('E-Mail')];
  await name.fill('Erika Example');
  // The space makes the address invalid. The app has to block the button, but must leave the text
  // as it is, so that the driver can correct it.
  await email.fill('erika example@fleet.example');
  await expect.poll(() => driver.screen.locator('.mox_icons_ok').getAttribute('disabled')).not.toBeNull();
  expect(await email.inputValue()).toBe('erika example@fleet.example');
  await email.fill('erika@fleet.example');
  // The condition limits the refusal to the row of the contacts, and other data can still be
  // stored. The returned function ends the refusal.
  const makeRoom = await refuseRows(page, 'persistant_data', "NEW.name = 'vehicleCheckContacts'");
  await driver.goesOn('viewSaveError', 'The contacts could not be saved.');
  await driver.goesOn('view', 'Vehicle Check Contacts');
  expect([await name.inputValue(), await email.inputValue()]).toEqual([
    'Erika Example',
    'erika@fleet.example',
  ]);
  await makeRoom();
  await driver.goesOn('mainpage', 'Main page');
  // After the restart, the main page comes at once. This shows that the contacts were really
  // stored, and not just kept in memory.
  await page.reload();
  await driver.sees('mainpage', 'Main page');
});

test('no entry is lost if the driver goes back or the check cannot be saved', async ({
  readyDriver: driver,
  backend,
  page,
}) => {
  await driver.startsCheck();
  await driver.opens('Steering');
  await driver.marks('Free play');
  await driver.leavesArea();

  await driver.goesBack('viewVehicleData', 'Vehicle data');
  // One more step back would leave the check, so the app asks first. The driver declines, and the
  // defect has to be there still.
  await page.goBack();
  await driver.sees('viewConfirmAbort', 'Really abort?');
  await driver.touchCell(3);
  await driver.sees('viewVehicleData', 'Vehicle data');
  await driver.goesOn('viewVehicleCheckList', 'Departure checklist');
  await driver.goesOn('viewVehicleCheckResultList', 'Defects found (1)');
  await driver.goesOn('viewSignature', 'Departure check signature');
  await driver.touch('Not ready for travel');
  const name = driver.screen.getByPlaceholder('Driver name');
  await name.fill('Erika Example');
  await driver.signs();
  // Leaves the signature page after signing and returns to it. The test does not sign again, so
  // the name and the signature from before have to be enough to go on.
  await driver.goesBack('viewVehicleCheckResultList', 'Defects found (1)');
  await driver.goesOn('viewSignature', 'Departure check signature');

  // Without a condition, every new row of the queue is refused, so the check can be neither stored
  // nor sent until `makeRoom` is called.
  const makeRoom = await refuseRows(page, 'webservice_queue');
  await driver.goesOn('viewSaveError', 'The departure check could not be saved.');
  await driver.goesOn('viewSignature', 'Departure check signature');
  expect(await name.inputValue()).toBe('Erika Example');
  await makeRoom();
  await driver.goesOn('resultView', 'Departure check successfully finished!');
  const checks = getChecks(backend);
  expect(checks).toMatchObject([{ Value: 'NOK', AddInfo: { Signer: { Name: 'Erika Example' } } }]);
  // Counts the defects for each vehicle: `[1]` means one vehicle with one defect, so the failed
  // attempt has neither lost the entry nor doubled it.
  expect(
    checks[0].AddInfo.VehicleList.map(({ StatusList }: { StatusList: [] }) => StatusList.length),
  ).toEqual([1]);
  expect(await countWaiting(page)).toBe(0);
});

test('the driver can open the check and enter the vehicle with hardware keys', async ({
  readyDriver: driver,
  page,
}) => {
  // The arrow key has to select the entry for the check before Enter can open it.
  for (const key of ['ArrowDown', 'Enter']) await page.keyboard.press(key);
  await driver.sees('viewVehicleData', 'Vehicle data');
  for (const text of ['AB-CD 123', '120000']) {
    await page.keyboard.press('ArrowDown');
    // Types into whatever has the focus, unlike `fill`, which would choose the field itself. So
    // the text only arrives if the arrow key has moved the focus to the right field.
    await page.keyboard.type(text);
    await page.keyboard.press('Enter');
  }
  // An arrow key must not change the number in the field.
  await page.keyboard.press('ArrowDown');
  const [vehicle, mileage] = await driver.screen.locator('input:visible').all();
  expect([await vehicle.inputValue(), await mileage.inputValue()]).toEqual(['AB-CD 123', '120000']);
});

test('without a check list, the driver returns to the vehicle page if the check cannot be saved', async ({
  readyDriver: driver,
  backend,
  page,
}) => {
  // With this configuration, the way leads from the vehicle data through the operating hours
  // straight to saving, without a check list or a signature.
  await configure(page, {
    vehicleCheck: {
      registerOnly: true,
      vehicleCheckSignature: { editOperatingHours: 'optional' },
      vehicleData: { checkOperatingHours: 'true' },
    },
  });
  await driver.sees('mainpage', 'Main page');
  await driver.touch('Departure control');
  await driver.sees('viewVehicleData', 'Vehicle data');
  await driver.screen.locator('input:visible').first().fill('ab-cd 123');
  await driver.goesOn('viewConfirmOperatingHours', 'Operating hours');
  // The way back is tried once before anything fails, so the later return after the error is a
  // separate case.
  await driver.goesBack('viewVehicleData', 'Vehicle data');
  const makeRoom = await refuseRows(page, 'webservice_queue');
  await driver.goesOn('viewConfirmOperatingHours', 'Operating hours');
  await driver.goesOn('viewSaveError', 'The departure check could not be saved.');
  // There is no signature page to return to, so the error leads back to the vehicle data, and the
  // operating hours have to be confirmed again.
  await driver.goesOn('viewVehicleData', 'Vehicle data');
  await makeRoom();
  await driver.goesOn('viewConfirmOperatingHours', 'Operating hours');
  await driver.goesOn('resultView', 'Departure check successfully finished!');
  // Two attempts to save, but one check: the refused attempt must not be sent later. The number
  // typed in small letters arrives in capitals.
  expect(getChecks(backend)).toMatchObject([{ AddInfo: { VehicleList: [{ RegistrationNo: 'AB-CD 123' }] } }]);
});

test('a co-driver signs on a separate page, and can go back to the page of the driver', async ({
  readyDriver: driver,
  backend,
  page,
}) => {
  await configure(page, {
    vehicleCheck: { vehicleCheckSignature: { coSigner: true, showCoSignatureField: true } },
  });
  await driver.sees('mainpage', 'Main page');
  await driver.startsCheck();
  // Both signature pages are called `viewSignature`, so only the text in the second argument tells
  // which of them is open.
  await driver.goesOn('viewSignature', 'Drivername');
  await driver.screen.getByPlaceholder('Driver name').fill('Erika Example');
  await driver.signs();
  await driver.touchCell(4);
  const coSigner = driver.screen.getByPlaceholder('Co-driver name');
  await coSigner.fill('Kim Kollege');
  await driver.goesOn('viewSignature', 'Co-driver name');
  expect(await coSigner.inputValue()).toBe('Kim Kollege');
  // Goes back over both signature pages to the check list, and forward again. Neither name is
  // typed a second time, and the driver does not sign again, yet both names have to be in the
  // check that is sent.
  await driver.goesBack('viewSignature', 'Drivername');
  await driver.goesBack('viewVehicleCheckList', 'Departure checklist');
  await driver.goesOn('viewSignature', 'Drivername');
  await driver.goesOn('viewSignature', 'Co-driver name');
  await driver.signs();
  await driver.goesOn('resultView', 'Departure check successfully finished!');
  const [{ AddInfo }] = getChecks(backend);
  expect(AddInfo).toMatchObject({
    Signer: { Name: 'Erika Example' },
    CoSignerList: [{ Name: 'Kim Kollege' }],
  });
});

test('another vehicle is only registered after its check if the driver agrees', async ({
  readyDriver: driver,
  backend,
  page,
}) => {
  await configure(page, {
    vehicleCheck: { useVehicleCheckForUnregisteredVehicle: true, registerVehicleAfterVehicleCheck: "'ask'" },
  });
  await driver.sees('mainpage', 'Main page');
  await driver.startsCheck({ trailer: 'tr-ai 1' });
  await driver.touchCell(4);
  await driver.signsOff();
  await driver.goesOn('viewConfirmRegisterVehicle', 'AB-CD 123');
  // A request without a vehicle adds nothing to the list, because `flatMap` drops the empty array.
  // It is a function because the requests have to be read both before and after the driver agrees.
  const getRegistered = () =>
    getRequests(backend, 'RegisterToDevice').flatMap(({ Vehicle }) => Vehicle?.RegistrationNo ?? []);
  // The check is already signed off at this point, but the vehicle must not be registered before
  // the answer of the driver.
  expect(getRegistered()).toEqual([]);
  await driver.goesOn('mainpage', 'Main page');
  // Only the vehicle itself is registered, not the trailer, although the check contains both.
  expect(getRegistered()).toEqual(['AB-CD 123']);
  const VehicleList = [
    { Type: 'LKW', RegistrationNo: 'AB-CD 123', Mileage: 120000 },
    { Type: 'TRAILER', RegistrationNo: 'TR-AI 1' },
  ];
  expect(getChecks(backend)).toMatchObject([{ AddInfo: { VehicleList } }]);
});
