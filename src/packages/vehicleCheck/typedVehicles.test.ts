// @vitest-environment jsdom
/** Only trailers that the back-end knows may be coupled here, and the page of the vehicle has buttons for what OK does. */
import { expect, test } from 'vitest';
import { vehicleCheck as settings } from '../../settings/vehicleCheck';
import { startChecks } from './testing/startChecks';

const trailer = { No: '901', RegistrationNo: 'T-TT 1', Activated: true };
const operations = {
  'MasterData/json/GetVehicleMasterData': () => ({ Result: { VehicleMasterDataList: [trailer] } }),
};
const core = { masterData: { checkVehicleMasterData: true } };

test('a trailer that was typed by its number stays when the driver comes back to the page', async () => {
  const vehicleData = { ...settings.vehicleData, editTrailerNo: true };
  const device = await startChecks({ vehicleData }, operations, core);
  const app = await device.startApp();
  const { registration } = await app.open();
  registration.vehicleRegNo('L 1');
  registration.trailerRegNo('901');
  for (const _visit of [1, 2]) {
    expect(await app.step('next')).toBe('viewVehicleCheckList');
    expect(app.model.registration.getTrailer()).toMatchObject({ vehicleNo: '901', vehicleRegNo: 'T-TT 1' });
    await app.step('prev');
  }
});

test('who may not couple a trailer is still at the page of the vehicle', async () => {
  const device = await startChecks({}, operations, core);
  const app = await device.startApp();
  const { registration } = await app.open();
  registration.vehicleRegNo('L 1');
  registration.trailerRegNo('T-TT 9');
  expect(await app.step('coupleTrailer')).toBe('viewDenyCoupleNewTrailer');
  expect(await app.step('next')).toBe('viewVehicleData');
  expect([registration.vehicleRegNo(), registration.trailerRegNo()]).toEqual(['L 1', '']);
});

test('a typed vehicle is not registered by the number of the former one', async () => {
  const device = await startChecks({}, operations, core);
  const app = await device.startApp();
  await app.model.registration.setRegistration('WEB1', '', '100', 'L 1');
  const { registration } = await app.open();
  registration.vehicleRegNo('L 2');
  expect(await app.step('registerVehicle')).toBe('viewVehicleData');
  expect(app.model.registration.getVehicle()).toMatchObject({ vehicleNo: 'L 2', vehicleRegNo: 'L 2' });
});
