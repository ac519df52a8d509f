/** In these tests, a driver checks one lorry after another, or corrects a wrong plate. */
import type { Backend } from '../../backend/backend';
import { configure } from './appDatabase';
import { expect, kill, pictureFile, test } from './browserTest';
import { Driver } from './driver';

/**
 * The same name selects the prepared answer and the requests that are counted, so the count refers
 * to the requests that can get this list.
 */
const LIST = 'MasterData/json/GetVehicleMasterData';

/** Returns the vehicles of each check at the back-end: their plates, with the codes of their defects. */
const getChecks = ({ state }: Backend) =>
  state.vehicleChecks.map(({ AddInfo }) =>
    (AddInfo!.VehicleList as { RegistrationNo: string; StatusList: { Value: string }[] }[]).map(
      ({ RegistrationNo, StatusList }) => [RegistrationNo, ...StatusList.map(({ Value }) => Value)],
    ),
  );

/** Begins a check of the lorry E-EE 4 and marks a defect. */
async function findsDefect(driver: Driver): Promise<void> {
  // The tests that call this build on its result: E-EE 4 is the plate that the defect was found
  // on, and there is exactly one defect, which the pages later show as "Defects found (1)".
  await driver.startsCheck({ plate: 'E-EE 4' });
  await driver.opens('Engine and drive');
  await driver.marks('Fuel level');
  await driver.leavesArea();
}

test.for([true, false])(
  'the check is for the plate in the field, not for a vehicle from a list (unregistered: %s)',
  async (useVehicleCheckForUnregisteredVehicle, { openApp, driver, backend, page }) => {
    await openApp();
    await driver.setsUp();
    // This check with E-EE 5 and a trailer is begun but not signed off. It leaves entries behind
    // that must not turn up in the check of the next lorry.
    await driver.startsCheck({ plate: 'E-EE 5', trailer: 'T-TT 1' });
    const registration = {
      vehicle: { showMasterDataVehicleList: true },
      // With this setting, the page does not show the trailer any more.
      trailer: { showMasterDataTrailerList: true },
    };
    await configure(page, {
      vehicleCheck: { useVehicleCheckForUnregisteredVehicle },
      core: { masterData: { vehicle: true }, registration },
    });
    await driver.sees('mainpage', 'Main page');
    // Both plates that are entered before the last step are in the list. G-GG 7 is not, so it can
    // reach the back-end only from the field.
    const VehicleMasterDataList = ['E-EE 5', 'F-FF 6'].map((No) => ({
      No,
      RegistrationNo: No,
      Activated: true,
    }));
    backend.prepare(LIST, { answer: { Result: { VehicleMasterDataList } } }, 9);
    // Counts anew at each call, so that `expect.poll` can repeat it until a request has arrived.
    const countLists = () => backend.requests.filter(({ operation }) => operation === LIST).length;
    await driver.entersVehicle({ plate: 'F-FF 6' });
    await expect.poll(countLists).toBe(1);
    await driver.goesOn('viewVehicleCheckList', 'Departure checklist');
    await driver.goesBack('viewVehicleData', 'Vehicle data');
    // The vehicle page asks for the list a second time when the driver returns. The test waits for
    // this request before it types, so the new plate is entered while a list with other vehicles
    // is in play.
    await expect.poll(countLists).toBe(2);
    await driver.screen.locator('input:visible').first().fill('G-GG 7');
    await driver.goesOn('viewVehicleCheckList', 'Departure checklist');
    await driver.touchCell(4);
    await driver.signsOff();
    // The outer array holds the checks, the next one their vehicles, and the innermost a plate
    // followed by its codes. So this demands one check with one vehicle: neither F-FF 6 nor the
    // trailer T-TT 1 may be left in it.
    expect(getChecks(backend)).toEqual([[['G-GG 7', 'OK']]]);
  },
);

test('defects and mileage stay when a plate is corrected, but are not used for another lorry', async ({
  readyDriver: driver,
  backend,
  page,
}) => {
  await findsDefect(driver);
  // Replaces only the plate, which is the first visible input. The mileage, the second one, stays
  // untouched, so the test can see what the app does with it. Must be called on a page from which
  // the way back leads to the vehicle data.
  const enters = async (plate: string) => {
    await driver.goesBack('viewVehicleData', 'Vehicle data');
    await driver.screen.locator('input:visible').first().fill(plate);
  };
  // Typed in lower case on purpose: the dialog below has to show E-EE 5.
  await enters('e-ee 5');
  await driver.goesOn('viewChangedVehicle', 'Do the defects belong to');
  const question = driver.screen.locator('.mox-dialog');
  // The dialog names the old plate, then the new one after a colon, and ends with a question about
  // the new one. Between them, only letters, digits, underscores and white space are accepted, so
  // the pattern does not depend on the exact words.
  expect(await question.innerText()).toMatch(/E-EE 4\s[\s\w]*:\sE-EE 5\s[\s\w]*\sE-EE 5\?$/);
  await page.screenshot({ path: pictureFile('another vehicle') });
  // A driver who goes back to the page is asked again.
  await page.goBack();
  await driver.sees('viewVehicleData', 'Vehicle data');
  await driver.goesOn('viewChangedVehicle', 'Do the defects belong to');
  // Going straight on keeps the defects for the corrected plate. That is why the defect is found
  // under E-EE 5 further down.
  await driver.goesOn('viewVehicleCheckList', 'Departure checklist');

  await enters('F-FF 6');
  await driver.goesOn('viewChangedVehicle', 'Do the defects belong to');
  // This is the other answer: F-FF 6 is another lorry. The driver gets back to the vehicle data
  // instead of the checklist, because a mileage is needed first.
  await driver.touchCell(3);
  // The mileage in the field belonged to E-EE 5.
  await driver.sees('viewVehicleData', 'Please enter the mileage of this vehicle.');
  await page.screenshot({ path: pictureFile('mileage of another vehicle') });
  expect(await driver.screen.locator('input:visible').nth(1).inputValue()).toBe('');
  // The keys go to whatever has the focus, so this works only if the app has put the cursor into
  // the emptied mileage field.
  await page.keyboard.type('7000');
  await driver.goesOn('viewVehicleCheckList', 'Departure checklist');
  // Without defects, the checklist leads directly to the signature. With the defect of E-EE 5 it
  // would lead to the list of results, as it does a few steps below.
  await driver.goesOn('viewSignature', 'Departure check signature');
  await driver.goesBack('viewVehicleCheckList', 'Departure checklist');
  // Back to the lorry that the defect was assigned to: no question comes up this time, and the
  // defect is there again.
  await enters('E-EE 5');
  await driver.goesOn('viewVehicleCheckList', 'Departure checklist');
  await driver.goesOn('viewVehicleCheckResultList', 'Defects found (1)');
  await driver.goesBack('viewVehicleCheckList', 'Departure checklist');
  // F-FF 6 is already known as another lorry, so the app neither asks again nor demands the
  // mileage again.
  await enters('F-FF 6');
  await driver.goesOn('viewVehicleCheckList', 'Departure checklist');
  await driver.touchCell(4);
  await driver.signsOff();
  // Only the lorry that was entered last is sent, and without the defect of E-EE 5.
  expect(getChecks(backend)).toEqual([[['F-FF 6', 'OK']]]);
  // The 7000 typed for F-FF 6 has survived the detour to E-EE 5.
  expect(backend.state.vehicleChecks).toMatchObject([{ AddInfo: { VehicleList: [{ Mileage: 7000 }] } }]);
});

test('after the app was killed, the driver is asked again to which lorry the defects belong', async ({
  context,
  readyDriver: driver,
  page,
}) => {
  await findsDefect(driver);
  await driver.goesBack('viewVehicleData', 'Vehicle data');
  await driver.screen.locator('input:visible').first().fill('E-EE 5');
  await driver.goesOn('viewChangedVehicle', 'Do the defects belong to');
  // The page ends while the question is still unanswered, so the app has no decision that it could
  // have stored.
  await kill(page);

  // A new page in the same browser context shares the stored data of the killed one, like an app
  // that is started again on the same device.
  const next = new Driver(await context.newPage());
  await next.page.goto('/');
  await next.sees('mainpage', 'Main page');
  await next.entersVehicle({ plate: 'E-EE 5' });
  await next.goesOn('viewChangedVehicle', 'Do the defects belong to');
  // The defect itself was kept: it is counted once the driver has answered that it belongs to E-EE
  // 5.
  await next.goesOn('viewDamageReport', 'Defects found (1)');
});

// `kept` is what the trailer field shows at the start of the next check: nothing for an own lorry,
// but the former trailer if unregistered vehicles are checked.
test.for([
  { isOwn: true, kept: '' },
  { isOwn: false, kept: 'KS-DA 816' },
])(
  'an unknown trailer is not coupled if only known ones are allowed (own lorry: $isOwn)',
  async ({ isOwn, kept }, { readyDriver: driver, backend, page }) => {
    // The trailer gets coupled before the settings change, while unknown ones are still accepted.
    await driver.startsCheck({ plate: 'E-EE 5', trailer: 'KS-DA 816' });
    await configure(page, {
      core: { masterData: { checkVehicleMasterData: true } },
      vehicleCheck: { useVehicleCheckForUnregisteredVehicle: !isOwn },
    });
    await driver.sees('mainpage', 'Main page');
    // The device has not loaded the vehicle list yet.
    await driver.startsCheck({ plate: 'E-EE 5', trailer: 'KS-DA 816' });
    await driver.goesBack('viewVehicleData', 'Vehicle data');
    const trailer = driver.screen.locator('input:visible').last();
    await trailer.fill('T-TT 1');
    // The refused trailer does not block the check: the driver can go on from this message to the
    // checklist.
    await driver.goesOn('viewDenyCoupleNewTrailerVehicle', 'This trailer is not in the vehicle list.');
    await driver.goesOn('viewVehicleCheckList', 'Departure checklist');
    await driver.touchCell(4);
    await driver.signsOff();
    // In both cases the lorry is checked alone, so neither T-TT 1 nor KS-DA 816 may appear here.
    expect(getChecks(backend)).toEqual([[['E-EE 5', 'OK']]]);
    await driver.goesOn('mainpage', 'Main page');
    await driver.entersVehicle({ plate: 'E-EE 5' });
    // A locator searches again at each use, so `trailer` now means the field on the newly opened
    // page.
    expect(await trailer.inputValue()).toBe(kept);
  },
);
