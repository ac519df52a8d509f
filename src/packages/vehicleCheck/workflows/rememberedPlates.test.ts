// @vitest-environment jsdom
import { observable } from 'knockout';
import { expect, test } from 'vitest';
import { moment } from '../../../core/date';
import { ENTERED_VEHICLES } from '../../../model/data/unfinishedCheck';
import type { BaseVm } from '../../../viewmodel/baseVm';
import { makeRememberedPlates } from './rememberedPlates';

/**
 * The mileage starts undefined, and offerMileage later writes offeredMileage onto this object.
 * Passing one object to open twice therefore plays a single check whose page opens again, while a
 * new object is a new check.
 */
const makeCheck = () => ({
  mileage: observable<number | string | undefined>(),
  // Stays false whatever is passed, so saveRegNos takes the path that registers the vehicle and
  // does not write ENTERED_VEHICLES itself.
  useForUnregisteredVehicle: (_isUsed?: boolean) => false,
});
/**
 * Shared by the tests and not cleared between them, so a plate or mileage saved in one is loaded
 * in the next.
 */
const stored: Record<string, string | undefined> = {};

/** Opens the page of the vehicle data while the vehicle with this plate is registered. */
async function open(plate: string, vehicleCheck = makeCheck(), { keepsVehicle = false, appType = '' } = {}) {
  const done = async () => undefined;
  const vehicleRegNo = observable(plate);
  const { mileage } = vehicleCheck;
  const plates = makeRememberedPlates({
    registration: {
      vehicleRegNo,
      vehicleNo: observable(''),
      trailerRegNo: observable(''),
      trailerNo: observable(''),
      registration: {
        keepsVehicle: () => keepsVehicle,
        getVehicleNo: () => plate,
        getVehicleRegNo: () => plate,
      },
      getAppType: () => appType,
      takeOwnVehicle: () => false,
      dropOffers: () => undefined,
      saveTrailerRegNo: done,
      registerVehicleRegNo: done,
    },
    vehicleCheck,
    settings: () => ({}),
    loadPersistantData: async (name: string) => stored[name],
    savePersistantData: async (name: string, text: string) => {
      stored[name] = text;
    },
    model: {
      savePersistantGroup: async (_group: string, texts: Map<string, string>) =>
        void Object.assign(stored, Object.fromEntries(texts)),
    },
  } as unknown as BaseVm);
  // Loading has to come first: the restoring call reads the saved plates, the mileage and the
  // vehicles of an interrupted check.
  await plates.loadRegNos();
  await plates.saveRegNos(true);
  return { vehicleRegNo, mileage, plates, vehicleCheck };
}

test('a mileage is offered only for its own vehicle, and a typed one stays', async () => {
  const first = await open('');
  first.vehicleRegNo('ab 1');
  first.mileage(120_000);
  await first.plates.saveRegNos();

  // The saved mileage belongs to AB 1, so this page gets 0. Restoring does not store a mileage, so
  // 120000 is still there for the next opening.
  expect((await open('CD 2')).mileage()).toBe(0);
  const { vehicleRegNo, mileage, plates } = await open('AB-1');
  expect(mileage()).toBe(120_000);
  vehicleRegNo('CD 2');
  expect(mileage()).toBe(0);
  vehicleRegNo('AB 1');
  expect(mileage()).toBe(120_000);
  // 5000 differs from the offered 120000, so it counts as typed and the change of plate does not
  // clear it.
  mileage('5000');
  vehicleRegNo('CD 2');
  expect(mileage()).toBe('5000');

  vehicleRegNo('AB 1');
  mileage(120_000);
  await plates.saveRegNos();
  // Saving has unset offeredPlate, so the subscription returns at once, although 120000 equals the
  // mileage that was offered.
  vehicleRegNo('V 17');
  expect(mileage(), 'the back-end knows the vehicle by another plate').toBe(120_000);
});

test('entered plates are offered until the driver removes them from the list', async () => {
  const first = await open('EF 3');
  expect(first.plates.savedVehicleRegNos()).toContain('EF 3');
  // Needs no await, as the shortened list is written to the record before the call returns.
  first.plates.removeVehicleRegNo('EF 3');
  expect((await open('')).plates.savedVehicleRegNos()).not.toContain('EF 3');
});

test.each<[what: string, typed: string | undefined, entered: string, shown: unknown]>([
  ['was typed stays if the plate is corrected', '130000', 'AB 2', '130000'],
  ['was only offered stays if the vehicle is the same', undefined, 'V 17', 120_000],
  ['was only offered is cleared if the vehicle is another one', undefined, 'AB 2', 0],
])('when the driver comes back to the page, a mileage that %s', async (_, typed, entered, shown) => {
  const last = await open('AB 1');
  last.mileage(120_000);
  await last.plates.saveRegNos();

  const first = await open('AB 1');
  if (typed) first.mileage(typed);
  await first.plates.saveRegNos();
  // The back-end knows the vehicle by another plate.
  const again = await open('V 17', first.vehicleCheck);
  // If 120000 is both shown and offered, V 17 becomes the plate of the offer, so AB 2 clears it to
  // 0. A shown 130000 differs from the offer, so the page makes none and the plate has no effect.
  again.vehicleRegNo(entered);
  expect(again.mileage()).toBe(shown);
});

test.each<[offered: string, when: string, appType: string, registered: string, shown: [string, unknown]]>([
  ['the last checked vehicle', 'only others can register a vehicle, and have not', '', '', ['CD 2', 7000]],
  ['the registered vehicle', 'others have registered one', '', 'O 1', ['O 1', 0]],
  ['no vehicle', 'the app waits for a smart login', 'SMART', '', ['', 0]],
])('%s is offered when %s', async (_offered, _when, appType, registered, shown) => {
  const device = { keepsVehicle: true, appType };
  const last = await open(registered, makeCheck(), device);
  last.vehicleRegNo('CD 2');
  last.mileage(7000);
  await last.plates.saveRegNos();
  // A new check has no mileage yet, so 7000 can only come from storage, and it needs CD 2, the
  // plate it was saved with.
  const { vehicleRegNo, mileage } = await open(registered, makeCheck(), device);
  expect([vehicleRegNo(), mileage()]).toEqual(shown);
});

test.each([
  [11, 'CD 2'],
  [13, 'O 1'],
])('%i hours after the app has ended in a check of CD 2, %s is offered', async (hours, offered) => {
  // The limit of isExpired lies between the two rows: at 11 hours the stored vehicle replaces O 1,
  // at 13 hours the record is dropped on loading.
  const time = moment().subtract(hours, 'hours').toISOString();
  stored[ENTERED_VEHICLES] = JSON.stringify({ vehicle: 'CD 2', trailer: 'T 1', time });
  const { vehicleRegNo } = await open('O 1', makeCheck(), { keepsVehicle: true, appType: '' });
  expect(vehicleRegNo()).toBe(offered);
});
