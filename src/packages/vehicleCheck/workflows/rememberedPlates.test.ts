// @vitest-environment jsdom
import { observable } from 'knockout';
import { expect, test } from 'vitest';
import type { BaseVm } from '../../../viewmodel/baseVm';
import { makeRememberedPlates } from './rememberedPlates';

const stored: Record<string, string | undefined> = {};

/** The page with the vehicle data opens while this vehicle is registered. */
async function open(plate: string) {
  const done = async () => undefined;
  const vehicleRegNo = observable(plate);
  const mileage = observable<number | string | undefined>();
  const plates = makeRememberedPlates({
    registration: {
      vehicleRegNo,
      vehicleNo: observable(''),
      trailerRegNo: observable(''),
      trailerNo: observable(''),
      getAppType: () => 'VEHICLECHECK',
      dropOffers: () => undefined,
      saveTrailerRegNo: done,
      registerVehicleRegNo: done,
    },
    vehicleCheck: { mileage, useForUnregisteredVehicle: () => false },
    loadPersistantData: async (name: string) => stored[name],
    savePersistantData: async (name: string, text: string) => {
      stored[name] = text;
    },
  } as unknown as BaseVm);
  await plates.loadRegNos();
  await plates.saveRegNos(true);
  return { vehicleRegNo, mileage, plates };
}

test('a mileage is offered for its own vehicle only, and what the driver types stays', async () => {
  const first = await open('');
  first.vehicleRegNo('ab 1');
  first.mileage(120_000);
  await first.plates.saveRegNos();

  expect((await open('CD 2')).mileage()).toBe(0);
  const { vehicleRegNo, mileage, plates } = await open('AB-1');
  expect(mileage()).toBe(120_000);
  vehicleRegNo('CD 2');
  expect(mileage()).toBe(0);
  vehicleRegNo('AB 1');
  expect(mileage()).toBe(120_000);
  mileage('5000');
  vehicleRegNo('CD 2');
  expect(mileage()).toBe('5000');

  vehicleRegNo('AB 1');
  mileage(120_000);
  await plates.saveRegNos();
  vehicleRegNo('V 17');
  expect(mileage(), 'the back-end knows the vehicle by another plate').toBe(120_000);
});
