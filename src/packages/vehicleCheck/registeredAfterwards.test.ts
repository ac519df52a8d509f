// @vitest-environment jsdom
/** If a lorry is registered after its check, the trailer and the mileage of the check are registered with it. */
import { expect, test } from 'vitest';
import { vehicleCheck as settings } from '../../settings/vehicleCheck';
import { startChecks } from './testing/startChecks';

/** Starts a device that has a lorry and a trailer of its own, but on which any other vehicle can be checked. */
async function startApp(
  register: string,
  vehicleData: Partial<typeof settings.vehicleData> = {},
  registrationSettings: object = {},
) {
  // The later spread wins, so a test overrides single settings of the vehicle data and keeps the
  // rest. The signature field is hidden because `sign` below draws nothing and only steps on.
  const device = await startChecks(
    {
      useVehicleCheckForUnregisteredVehicle: true,
      registerVehicleAfterVehicleCheck: register,
      vehicleCheckSignature: { ...settings.vehicleCheckSignature, showSignatureField: false },
      vehicleData: { ...settings.vehicleData, ...vehicleData },
    },
    {},
    { geo: { storeTrackDistance: true }, registration: registrationSettings },
  );
  const app = await device.startApp();
  const { registration, geoModule } = app.model;
  // The device starts with lorry O 1 and trailer T 9. Tests look for T 9 afterwards to see that a
  // check left the coupled trailer alone.
  await registration.setRegistration('WEB1', '', 'O 1', 'O 1');
  await registration.setTrailer('T 9', 'T 9');
  const sign = async () => {
    // The number of pages before the signature depends on the settings, so this steps until that
    // page appears. The step after the loop leaves it.
    while ((await app.step('next')) !== 'viewSignature');
    await app.step('next');
  };
  // This `registration` is the model of the device. The one that `open` returns belongs to the
  // page and holds what is typed there.
  return { ...app, registration, geoModule, sign };
}

// The inner quotes belong to the value of the setting, which is why the comparison in the test
// contains them too.
test.each([
  { register: "'on'", isOnline: true },
  { register: "'on'", isOnline: false },
  { register: "'ask'", isOnline: true },
])('a lorry is registered after its check: $register, online: $isOnline', async ({ register, isOnline }) => {
  const app = await startApp(register, { prefillMileage: 'lastMileage' });
  // A large distance for O 1, which must not turn up as the mileage of CD 2.
  await app.geoModule.saveInitialPositionDistance(500_000_000);
  const { registration, vehicleCheck } = await app.open();
  registration.vehicleRegNo('CD 2');
  registration.trailerRegNo('T 1');
  vehicleCheck.mileage(7000);
  await app.sign();
  // The connection is set only after the signature, so it concerns just the steps that register
  // the lorry.
  app.setOnline(isOnline);
  if (register === "'ask'") expect(await app.step('next')).toBe('viewConfirmRegisterVehicle');
  await app.close();

  // A new check shows what was registered: its fields are filled from the device, and the mileage
  // comes from the `lastMileage` setting.
  const next = await app.open();
  expect([next.registration.vehicleRegNo(), next.registration.trailerRegNo()]).toEqual(['CD 2', 'T 1']);
  expect(Number(next.vehicleCheck.mileage())).toBe(7000);
});

test('the lorry of the device keeps the distance that it has driven since the signature', async () => {
  const app = await startApp("'on'", { editMileage: 'no' });
  const { vehicleCheck } = await app.open();
  // The check is signed at 7,000,000 and closed at 7,050,000. If closing wrote the signed value
  // back, the 50,000 in between would be lost.
  Object.assign(vehicleCheck.truckInfoModule, { currentMileage: () => 7_000_000 });
  await app.sign();
  await app.geoModule.saveInitialPositionDistance(7_050_000);
  await app.close();
  expect(app.geoModule.getPositionDistance()).toBe(7_050_000);
});

test('a trailer that was checked alone is not coupled', async () => {
  const app = await startApp("'on'");
  const { registration, vehicleCheck } = await app.open();
  vehicleCheck.onlyForTrailer(true);
  registration.trailerRegNo('T 1');
  await app.sign();
  await app.close();
  expect(app.registration.getTrailerRegNo()).toBe('T 9');
});

test('the lorry of the device keeps a trailer that its page does not show', async () => {
  const app = await startApp("'on'", {}, { trailer: { showMasterDataTrailerList: true } });
  await app.open();
  await app.sign();
  await app.close();
  expect(app.registration.getTrailerRegNo()).toBe('T 9');
});
