/*
 * Plays a driver who enters two different vehicles and gets the stored damages for each, then
 * closes one and signs the check. The prepared backend answer holds damages of three plates at
 * once, so the app has to pick those of the entered ones. The closed damage is followed up to the
 * check that the backend receives.
 */
import { configure } from './appDatabase';
import { expect, pictureFile, test } from './browserTest';

const photo = {
  ImageId: 'photo1',
  SeriesId: 'photos1',
  DateTime: '2027-03-04T05:06:07.000Z',
  Content: 'R0lGODlhAQABAAAAACwAAAAAAQABAAA=',
  ContentType: 'DAMAGE',
};

/**
 * The status stands both on the damage and on its reason code; the final expectation looks at the
 * one on the reason code.
 */
const damage = (Value: string, Code: string, ImageList: object[] = []) => ({
  DateTime: '2027-03-04T05:06:07.000Z',
  Value,
  DamageStatus: 'ADDED',
  AddInfo: { ReasonCodeList: [{ Code, DamageStatus: 'ADDED' }], ImageList },
});

test('the driver sees the earlier damages of the entered vehicle and trailer, and can close them', async ({
  openApp,
  driver,
  backend,
  page,
}) => {
  const report = {
    'AB-CD 123': [damage('TAP', 'FL'), damage('LDFTI', 'ROL')],
    'XY-Z 9': [damage('LDRTL', 'ROR', [photo])],
    'TR-AI 1': [damage('TD', 'RL')],
  };
  backend.prepare(
    'Damage/json/GetDamageStatusReport',
    { answer: { Result: { DamageStatusReport: report, LastVehicleCheck: {} } } },
    9,
  );
  await openApp();
  await driver.sees('view', 'Privacy policy');
  await configure(page, { vehicleCheck: { showDamageReport: true, toggleDamageStatus: true } });
  await driver.setsUp();
  const damages = () => driver.screen.locator('.mox-sub-caption').allInnerTexts();

  await driver.touch('Departure control');
  await driver.sees('viewVehicleData', 'Vehicle data');
  // The second field, the mileage, is skipped and stays as it is.
  const [vehicle, , trailer] = await driver.screen.locator('input:visible').all();
  // Typed in small letters, while the report has 'AB-CD 123' as key, so the match depends on the
  // app's conversion.
  await vehicle.fill('ab-cd 123');
  await trailer.fill('tr-ai 1');
  await driver.goesOn('viewDamageReport', 'Defects found (3)');
  // Two damages of the vehicle and one of the trailer make 3; the one of 'XY-Z 9' must not appear.
  expect(await damages()).toEqual(['Front left', 'Rear outer left', 'Rear left']);
  await page.screenshot({ path: pictureFile('earlier damages') });

  await driver.goesBack('viewVehicleData', 'Vehicle data');
  await vehicle.fill('xy-z 9');
  // Without clearing the trailer, its damage would be listed again and the count would be 2.
  await trailer.fill('');
  await driver.goesOn('viewDamageReport', 'Defects found (1)');
  expect(await damages()).toEqual(['Rear outer right']);

  // The first touch means "repaired", the next one "closed".
  await driver.screen.locator('.mox_icons_marked_invers_x').click();
  // A second touch only counts after half a second.
  await page.waitForTimeout(500);
  await driver.screen.locator('.mox-orange').click();
  await driver.goesOn('viewVehicleCheckList', 'Departure checklist');
  await driver.opens('Rear/side lighting equipment');
  await driver.touch('Tail lights');
  // The second cell of the row leads to the pictures of the defect.
  await driver.cellsOf('Rear right').nth(1).click();
  await driver.sees('viewList', 'Picture number');
  await driver.goesOn('viewVehicleCheckListParts', 'Rear/side lighting equipment');
  await driver.leavesArea();
  await driver.goesOn('viewVehicleCheckResultList', 'Defects found (1)');
  await driver.touchCell(4);
  await driver.signsOff();
  // The reason code changes from ADDED to CLOSED, while the earlier photo must come back with it
  // unchanged.
  const AddInfo = { ReasonCodeList: [{ Code: 'ROR', DamageStatus: 'CLOSED' }], ImageList: [photo] };
  expect(backend.state.vehicleChecks[0].AddInfo!.VehicleList).toMatchObject([
    { No: 'XY-Z 9', StatusList: [{ Value: 'LDRTL', AddInfo }] },
  ]);
});
