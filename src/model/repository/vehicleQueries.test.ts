/*
 * Saves vehicles through the positional `saveVehicleData` and reads them back, to pin down which
 * row a call without a row id reaches and which stored values it replaces.
 */
import { beforeEach, expect, test } from 'vitest';
import { Registration } from '../data/registrationRecord';
import type { Repository } from './repository';
import { startRepository } from './testing/startRepository';

let repository: Repository;
beforeEach(async () => {
  repository = await startRepository();
});

test('a trailer is added, changed and deleted; an empty text keeps what is stored', async () => {
  const id = await repository.saveVehicleData(0, 'T1', 'UL-T 1', 'IDENT', 0, 'trailer', 'm', '');
  expect(await repository.saveVehicleData(id, 'T2', '', '', 0, 'trailer', '', 'tank')).toBe(id);
  // The texts UL-T 1 and m survive the empty ones, but the identification number of a trailer is
  // cleared on every save, so IDENT is not stored even by the first call.
  const trailer = { dbId: id, vehicleNo: 'T2', vehicleRegNo: 'UL-T 1', vehicleIdentNo: '' };
  expect(await repository.loadTrailerData()).toEqual([
    { ...trailer, vehicleType: 'trailer', registrationType: 'm', vehicleSubType: 'tank' },
  ]);
  await repository.deleteTrailerData(id);
  expect(await repository.loadTrailerData()).toEqual([]);
});

test('without a row id, the registered vehicle is changed if it has the given number', async () => {
  const registration = new Registration();
  for (const vehicleNo of ['1', '2']) {
    registration.vehicle.vehicleNo = vehicleNo;
    await repository.saveRegistration(registration);
  }
  const save = (vehicleNo: string) =>
    repository.saveVehicleData(0, vehicleNo, `UL-A ${vehicleNo}`, '', 9, 'truck', 'm', '', []);
  // Vehicle 1 is no longer the one of the active registration, so no row matches and the result is
  // 0.
  expect(await save('1')).toBe(0);
  expect((await repository.loadRegistration()).vehicle.vehicleRegNo).toBe('');
  // Vehicle 2 belongs to the active registration, so its row is found by number and updated.
  expect(await save('2')).toBe(registration.vehicle.dbId);
  expect((await repository.loadRegistration()).vehicle).toMatchObject({
    vehicleRegNo: 'UL-A 2',
    vehicleExternalNo: 9,
  });
});
