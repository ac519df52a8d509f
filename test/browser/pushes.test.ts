/*
 * Sends the app samples of all its push types while a driver is in the middle of a check, and
 * compares what reaches the back-end with what was entered. `pushAll` does this at three points:
 * after the vehicle data, within a remark and before the signature. Errors that the app reports
 * meanwhile are collected from the console and judged at the end. A second test covers browsers
 * whose clock is wrong.
 */
import type { Page } from 'playwright-core';
import type { Backend } from '../../backend/backend';
import { pushes } from '../../src/application/pushes';
import { countWaiting, runSql } from './appDatabase';
import { expect, test } from './browserTest';

/** The beginning of a message on the console about an error that the app has reported. */
const REPORTED = 'ERROR: ';

const now = new Date().toISOString();
const couple = { VehicleNo1: 'V9', VehicleNo2: 'T9', LoadingUnitNo1: 'L1', FromTime: now };

/** For each type of push that has data, the data of the pushes that the test sends. */
const data: Record<string, object[]> = {
  UPD_SETTINGS: [{ SoftwareVersion: '99.0' }],
  REPORT: [{ Period: { From: now, To: now } }],
  DEBUG: [
    { type: 'queryDB', query: 'SELECT COUNT(*) FROM registration' },
    { type: 'copyApplicationDB' },
    { type: 'evaluateScript', script: 'model.getAppType()' },
  ],
  UPD_TRANSLATIONS: [{ code: 'en' }],
  ROUTE_TO: [{ Module: 'vehicleCheck', CallParams: { type: 'vehicleCheck', startView: 'vehicleData' } }],
  EXECUTE_COMMAND: [{ Command: 'SEND_DEVICE_INFO' }, { Command: 'CLEAR_ONLINE_TASKS', Category: 16 }],
  MODIFY_REGISTRATION: [
    { VehicleNo: 'V9', VehicleRegNo: 'ZZ-ZZ 9', DriverNo: '9', TourNo: '9', UserName: 'eva' },
  ],
  USER_UNREGISTERED: [{ UserName: 'eva', DateTime: '2101-01-01T00:00:00Z' }],
  CONNECT_BLUETOOTH: [{ DeviceAddress: '00:11', DeviceName: 'Box', DeviceType: 'DRAVIK' }],
  DISCONNECT_BLUETOOTH: [{ DeviceType: 'DRAVIK' }],
  SET_TRAININGMODE: [{ Enabled: true }, { Enabled: false }],
  DRAVIK_DRIVERCARD_CHANGE: [{ ActivityStatus: 'DRVOP', Driver: { CardNo: 'C9' } }],
  DRAVIK_D8_INFO: [
    {
      Workingstate: 'DRIVING',
      ChangeTime: now,
      TelematicTime: now,
      Vehicle: { IdentificationNo: 'V9', Mileage: 900_000 },
    },
  ],
  FIX_CONNECTION: [{}],
  VEHICLE_COUPLED: [couple],
  VEHICLE_DECOUPLED: [couple],
  COUPLE_STATE_CHANGED: [couple],
  UPDATE_CUSTOMER_MASTERDATA: [{ BranchNo: ['12'] }],
  SENSOR_TOLERANCE_EXCEEDED: [{ Sensors: [{ No: '1' }] }],
  MDM_INSTALL: [{ Type: 'QORE_APK', Version: '99.0' }],
  REASSIGN_DEVICE: [{ VehicleNo: 'V9', ComId: '1' }],
};

/**
 * Each type is sent once without data, then once for each entry above. SET_TRAININGMODE, for
 * example, gives three records. A type that is new in `pushes` is included without any change
 * here, but only without data.
 */
const samples = [...(pushes.keys() as Iterable<string>)].flatMap((RecType) => [
  { RecType },
  ...(data[RecType] ?? []).map((RecData) => ({ RecType, RecData })),
]);

/** Sends all pushes. Resolves when the app has got them. */
async function pushAll({ pushes: channel }: Backend, page: Page): Promise<void> {
  for (const record of samples) channel.push(record);
  // This last push adds a plus sign to the title, which tells the test that the app has got to the
  // end of the series.
  channel.push({ RecType: 'DEBUG', RecData: { type: 'evaluateScript', script: "document.title += '+'" } });
  await page.waitForFunction(() => document.title.endsWith('+'));
  // Without this reset, the next call would find the old plus sign and return too early.
  await page.evaluate(() => (document.title = 'App'));
}

/**
 * Compares only the end of the operation, so the path before the method does not matter. The
 * results are in the order of the requests.
 */
const getRequests = ({ requests }: Backend, method: string) =>
  requests.filter(({ operation }) => operation.endsWith(method)).map(({ parameters }) => parameters.Reqdata);

test('a check arrives as the driver has entered it, whatever the back-end pushes meanwhile', async ({
  openApp,
  driver,
  backend,
  page,
  pageErrors,
}) => {
  const errors: Promise<string>[] = [];
  page.on('console', (message) => {
    // The second argument on the console is the error object in the page. Its message can only be
    // fetched asynchronously, so the promises are collected here and awaited at the end.
    if (message.text().startsWith(REPORTED))
      errors.push(message.args()[1].evaluate(({ message }) => message));
  });
  await openApp();
  await driver.setsUp();
  // Pushes sent before the device is connected might not reach it, so the test waits for the
  // connection.
  await expect.poll(() => backend.pushes.devices.length).toBe(1);
  await driver.entersVehicle();
  await pushAll(backend, page);
  await driver.goesOn('viewVehicleCheckList', 'Departure checklist');
  await driver.opens('Engine and drive');
  await driver.marks('Other');
  await driver.sees('editRemark', 'Remark');
  const remark = driver.screen.locator('textarea');
  await remark.fill('Oil');
  await pushAll(backend, page);
  // Unlike `fill`, this adds to the text that is there. If the pushes had redrawn the page or
  // moved the focus, "Oil leaks" would not come out whole.
  await remark.pressSequentially(' leaks');
  await driver.goesOn('viewVehicleCheckListParts', 'Engine and drive');
  await driver.leavesArea();
  await driver.goesOn('viewVehicleCheckResultList', 'Defect list');
  await driver.goesOn('viewSignature', 'Departure check signature');
  await driver.touch('Not ready for travel');
  await pushAll(backend, page);
  expect(await driver.signsOff()).toBe('Departure check successfully finished!');

  // The result must be sent exactly once, so there may be no further requests.
  const [{ VehicleCheckList }, ...others] = getRequests(backend, 'SetVehicleCheckResultList');
  expect(others).toEqual([]);
  const [{ Value, AddInfo }] = VehicleCheckList.VehicleCheckResultElement;
  expect([Value, AddInfo.Signer.Name]).toEqual(['NOK', 'Erika Example']);
  // The pushes named the plate ZZ-ZZ 9 and the mileage 900000. Neither may replace what the driver
  // has entered.
  expect(AddInfo.VehicleList).toMatchObject([
    { RegistrationNo: 'AB-CD 123', Mileage: 120000, StatusList: [{ AddInfo: { Remark: 'Oil leaks' } }] },
  ]);
  await expect.poll(() => countWaiting(page)).toBe(0);

  await driver.goesOn('mainpage', 'Main page');
  const getVehicle = () => getRequests(backend, 'RegisterToDevice').at(-1).Vehicle?.No;
  // The pushed registration is only used for the next check.
  await expect.poll(getVehicle).toBe('V9');
  // The row goes away some time after the registration, hence the polling.
  const countLeft = () => runSql(page, "SELECT name FROM persistant_data WHERE name = 'officeChanges'");
  await expect.poll(countLeft).toEqual([]);
  const texts = await Promise.all(errors);
  // The samples without data make the app report that something is lacking. Any other reported
  // error fails the test.
  expect(texts.filter((text) => !text.startsWith('The push lacks'))).toEqual([]);
  // Changes the array in place, because a new one would not be seen by others that hold
  // `pageErrors`. Only the reports judged above are taken out; other errors stay.
  pageErrors.splice(0, pageErrors.length, ...pageErrors.filter((text) => !text.startsWith(REPORTED)));
});

test.for([-2, 1])(
  'a browser gets pushes even if its clock is wrong by %i hours',
  async (hours, { backend, openApp, page, driver }) => {
    // An hour has 3,600,000 milliseconds, so -2 sets the clock 7,200,000 back. This must happen
    // before the app starts and reads the time.
    await page.clock.install({ time: Date.now() + hours * 3_600_000 });
    await openApp();
    await driver.setsUp();
    await expect.poll(() => backend.pushes.devices.length).toBe(1);
  },
);
