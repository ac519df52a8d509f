/** Some companies let only the box of a lorry register it. */
import { configure } from './appDatabase';
import { expect, test } from './browserTest';

test('where only its box may register a lorry, the driver checks the one that he has typed', async ({
  readyDriver: driver,
  backend,
  page,
}) => {
  await driver.startsCheck({ plate: 'E-EE 4' });
  await configure(page, {
    // HYBRID_DRAVIK
    core: { registration: { vehicle: { logonMode: 12 } } },
    vehicleCheck: { registerVehicleAfterVehicleCheck: "'ask'" },
  });
  await driver.sees('mainpage', 'Main page');
  await driver.startsCheck({ plate: 'E-EE 5', mileage: '5000' });
  await driver.touchCell(4);
  await driver.signsOff();
  expect(backend.state.vehicleChecks).toMatchObject([
    { AddInfo: { VehicleList: [{ No: 'E-EE 5', RegistrationNo: 'E-EE 5', Mileage: 5000 }] } },
  ]);
  // Nobody asks whether to register it.
  await driver.goesOn('mainpage', 'Main page');
});
