/** In these tests, only the box of a lorry may register it, as in some companies. */
import { configure } from './appDatabase';
import { expect, test } from './browserTest';

// 12 is the mode `HYBRID_DRAVIK`: a vehicle that the driver types is not registered, only one that the box reports.
const registration = { vehicle: { logonMode: 12 } };

test('the driver can check a lorry by typing its plate, although only its box may register it', async ({
  readyDriver: driver,
  backend,
  page,
}) => {
  // This lorry is entered before the mode is set, so the typed plate below has to take effect in
  // an app that already knew another lorry.
  await driver.startsCheck({ plate: 'E-EE 4' });
  await configure(page, {
    core: { registration },
    vehicleCheck: { registerVehicleAfterVehicleCheck: "'ask'" },
  });
  await driver.sees('mainpage', 'Main page');
  await driver.startsCheck({ plate: 'E-EE 5', mileage: '5000' });
  await driver.touchCell(4);
  await driver.signsOff();
  // The array must have exactly this one element, so the check that was begun for the first lorry
  // has not been sent. The mileage was typed as text and arrives as a number.
  expect(backend.state.vehicleChecks).toMatchObject([
    { AddInfo: { VehicleList: [{ No: 'E-EE 5', RegistrationNo: 'E-EE 5', Mileage: 5000 }] } },
  ]);
  // The driver is not asked whether to register it.
  await driver.goesOn('mainpage', 'Main page');
});

test('the lorry and trailer that were typed last are offered again, although none is registered', async ({
  readyDriver: driver,
  page,
}) => {
  await configure(page, { core: { registration } });
  await driver.sees('mainpage', 'Main page');
  // Reloading discards what the page holds in memory, so whatever is offered afterwards was
  // stored.
  const restart = async () => {
    await page.reload();
    await driver.sees('mainpage', 'Main page');
  };
  // The round without a trailer comes first, when no trailer has been typed yet. The second round
  // shows that a trailer is added to what is offered.
  for (const trailer of ['', 'T-TT 1']) {
    await driver.startsCheck({ plate: 'E-EE 5', trailer, mileage: '5000' });
    await restart();
    await driver.touch('Departure control');
    await driver.sees('viewVehicleData', 'Vehicle data');
    const fields = await driver.screen.locator('input:visible').all();
    const shown = await Promise.all(fields.map((field) => field.inputValue()));
    // The fields are read in the order of the page: plate, mileage, trailer.
    expect(shown).toEqual(['E-EE 5', '5000', trailer]);
    // Leaves the form, as the next round has to begin on the main page.
    await restart();
  }
});

test('the driver sees the earlier damages of a typed lorry and its trailer', async ({
  readyDriver: driver,
  backend,
  page,
}) => {
  await configure(page, { core: { registration }, vehicleCheck: { showDamageReport: true } });
  await driver.sees('mainpage', 'Main page');
  // Both checks use the same vehicles, so the damage marked in the first one must appear in the
  // second.
  const vehicles = { plate: 'E-EE 5', trailer: 'T-TT 1' };
  await driver.entersVehicle(vehicles);
  await driver.goesOn('viewDamageReport', 'Defect list');
  await driver.goesOn('viewVehicleCheckList', 'Departure checklist');
  await driver.opens('Engine and drive');
  await driver.marks('Fuel level');
  await driver.leavesArea();
  await driver.goesOn('viewVehicleCheckResultList', 'Defects found');
  await driver.goesOn('viewSignature', 'Departure check signature');
  await driver.touch('Ready for travel');
  await driver.signsOff();
  await driver.goesOn('mainpage', 'Main page');

  await driver.entersVehicle(vehicles);
  await driver.touchCell(4);
  await driver.sees('viewDamageReport', 'Fuel level');
  // The first check has asked for damages too, so just the latest request counts.
  const [{ parameters }] = backend.requests
    .filter(({ operation }) => operation.endsWith('GetDamageStatusReport'))
    .slice(-1);
  // Searching the text finds the trailer wherever it stands in the parameters.
  expect(JSON.stringify(parameters)).toContain('T-TT 1');
});
