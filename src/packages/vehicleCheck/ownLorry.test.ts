// @vitest-environment jsdom
/**
 * In these tests, only the box of a lorry can register it. The driver checks another lorry once, and then their own
 * again.
 */
import { expect, test } from 'vitest';
import { vehicleCheck as settings } from '../../settings/vehicleCheck';
import { startChecks } from './testing/startChecks';

/** Kilometres: the mileage that the driver reads, and the distance that the device has counted. */
const [READ, COUNTED] = [7000, 100];

test.each([
  {
    has: 'a registered lorry',
    own: 'O 1',
    next: { plate: 'O 1', trailer: 'T 9', mileage: 500_000 + COUNTED },
  },
  { has: 'none', own: '', next: { plate: 'CD 2', trailer: 'T 1', mileage: READ } },
  {
    has: 'a plate from an earlier version',
    own: '',
    left: 'O 1',
    next: { plate: 'CD 2', trailer: 'T 1', mileage: READ },
  },
])('a device that has $has offers $next.plate after a check of CD 2', async ({ own, left, next }) => {
  const device = await startChecks(
    {
      vehicleCheckSignature: { ...settings.vehicleCheckSignature, showSignatureField: false },
      vehicleData: { ...settings.vehicleData, prefillMileage: 'lastMileage' },
    },
    {},
    // 12 is the mode `HYBRID_DRAVIK`: a vehicle that the driver types is not registered, only one that the box reports.
    { registration: { vehicle: { logonMode: 12 } }, geo: { storeTrackDistance: true } },
  );
  let app = await device.startApp();
  const { registration, geoModule } = app.model;
  if (left) await registration.setVehicleRegNo(left);
  if (own) {
    const Result = { Vehicle: { No: own, RegistrationNo: own }, SecondDeviceOnVehicle: { Type: 'ZK4' } };
    device.backend.prepare('Registration/json/RegisterToDevice', { answer: { Result } });
    await registration.requestCurrentRegistration();
    await registration.setTrailer('T 9', 'T 9');
    await geoModule.saveInitialPositionDistance(500_000_000);
  }
  const read = ({ registration: entered, vehicleCheck }: Awaited<ReturnType<typeof app.open>>) => ({
    plate: entered.vehicleRegNo(),
    trailer: entered.trailerRegNo(),
    mileage: Number(vehicleCheck.mileage()),
  });
  const open = async () => {
    const viewmodel = await app.open();
    return { viewmodel, shown: read(viewmodel) };
  };
  const signOff = async () => {
    while ((await app.step('next')) !== 'viewSignature');
    await app.step('next');
    await app.close();
  };

  const { viewmodel } = await open();
  viewmodel.registration.vehicleRegNo('CD 2');
  viewmodel.registration.trailerRegNo('T 1');
  viewmodel.vehicleCheck.mileage(READ);
  await app.step('next');
  // The driver goes back to the page of the vehicle.
  expect(await app.step('prev')).toBe('viewVehicleData');
  const entered = { plate: 'CD 2', trailer: 'T 1', mileage: READ };
  expect(read(viewmodel)).toEqual(entered);
  await app.step('next');
  await app.kill();
  app = await device.startApp();
  expect((await open()).shown).toEqual(entered);
  await signOff();
  expect(app.model.registration.getTrailerRegNo()).toBe(own ? 'T 9' : 'T 1');

  const driven = app.model.geoModule.getPositionDistance() + COUNTED * 1000;
  await app.model.geoModule.saveInitialPositionDistance(driven);
  expect((await open()).shown).toEqual(next);
});
