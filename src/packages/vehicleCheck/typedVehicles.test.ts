// @vitest-environment jsdom
/**
 * In these tests, only trailers that the back-end knows may be coupled. The page of the vehicle has extra buttons to
 * register a vehicle and to couple a trailer.
 */
import { expect, test } from 'vitest';
import { vehicleCheck as settings } from '../../settings/vehicleCheck';
import { startChecks } from './testing/startChecks';

/**
 * The lorry L 1 and two trailers form the whole master data, so L 2 and T-TT 9, which the tests
 * below type, are unknown to the back-end.
 */
const vehicles = [
  { No: '100', RegistrationNo: 'L 1', Group: 'TRUCK', Activated: true },
  { No: '901', RegistrationNo: 'T-TT 1', Group: 'TRAILER', Activated: true },
  // Some back-ends list trailers as lorries.
  { No: '902', RegistrationNo: 'T-TT 2', Group: 'TRUCK', Activated: true },
];
const operations = {
  'MasterData/json/GetVehicleMasterData': () => ({ Result: { VehicleMasterDataList: vehicles } }),
};
const core = { masterData: { checkVehicleMasterData: true } };

test.each([
  ['901', 'T-TT 1'],
  ['902', 'T-TT 2'],
])('trailer %s, typed by its number, stays when the driver comes back to the page', async (No, plate) => {
  // With editTrailerNo the trailer field is looked up by number, so typing 901 must end in the
  // plate T-TT 1.
  const vehicleData = { ...settings.vehicleData, editTrailerNo: true };
  const device = await startChecks({ vehicleData }, operations, core);
  const app = await device.startApp();
  const { registration } = await app.open();
  registration.vehicleRegNo('L 1');
  registration.trailerRegNo(No);
  // The second visit types nothing. It passes only if the trailer that was found on the first
  // visit survives the way back to the page.
  for (const _visit of [1, 2]) {
    expect(await app.step('next')).toBe('viewVehicleCheckList');
    expect(app.model.registration.getTrailer()).toMatchObject({ vehicleNo: No, vehicleRegNo: plate });
    await app.step('prev');
  }
  // L 1 is in the list, but as the plate of a lorry, so being known there is not enough for a
  // trailer.
  registration.trailerRegNo('L 1');
  expect(await app.step('next'), 'the plate of the lorry').toBe('viewDenyCoupleNewTrailerVehicle');
});

test('the page of the vehicle is shown again after a trailer was refused', async () => {
  const device = await startChecks({}, operations, core);
  const app = await device.startApp();
  const { registration } = await app.open();
  registration.vehicleRegNo('L 1');
  registration.trailerRegNo('T-TT 9');
  expect(await app.step('coupleTrailer')).toBe('viewDenyCoupleNewTrailer');
  expect(await app.step('next')).toBe('viewVehicleData');
  // The refusal empties the fields of the trailer only. The typed lorry must still be there, so
  // the driver need not enter it again.
  expect([registration.vehicleRegNo(), registration.trailerRegNo()]).toEqual(['L 1', '']);
});

test('a typed vehicle is not registered with the number of the former one', async () => {
  const device = await startChecks({}, operations, core);
  const app = await device.startApp();
  // A complete registration with number 100 comes first, so that a former number exists which
  // could wrongly be kept for L 2.
  await app.model.registration.setRegistration('WEB1', '', '100', 'L 1');
  const { registration } = await app.open();
  registration.vehicleRegNo('L 2');
  expect(await app.step('registerVehicle')).toBe('viewVehicleData');
  // L 2 is not in the master data, so the typed text has to serve as both number and plate.
  expect(app.model.registration.getVehicle()).toMatchObject({ vehicleNo: 'L 2', vehicleRegNo: 'L 2' });
});
