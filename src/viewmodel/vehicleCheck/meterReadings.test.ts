/*
 * The tests change the lorry of a check and look at which mileage remains. Their helpers keep the
 * order that the meters rely on: keepReadings, keepVehicles, the new vehicle in the record, then
 * settleChangedVehicle and followVehicles. A value equal to the last noted one counts as not typed
 * for the new lorry.
 */
import { beforeAll, expect, test } from 'vitest';
import { Container } from '../../core/dependencyInjection';
import { MdStatusVehicleCheck } from '../../masterData/mdStatusVehicleCheck';
import { Vehicle } from '../../model/data/vehicle';
import { startCheck, tap } from './testing/startCheck';

beforeAll(() => Container.get(MdStatusVehicleCheck).initialize());

test('a mileage stays with its lorry, and has to be entered for another one', () => {
  const { check, record } = startCheck();
  check.operatingHours('2350');
  /**
   * Lets the driver enter a vehicle again. Returns the mileage of the check, or "asked" if the driver has to enter it.
   */
  function enter(vehicleNo: string, typed?: number, isSame = false): unknown {
    // The readings are noted before the typing, so that a typed value can be told from the former
    // one.
    check.keepReadings();
    if (typed) check.mileage(typed);
    check.keepVehicles();
    record.vehicle = Object.assign(new Vehicle(), { vehicleNo });
    check.settleChangedVehicle(isSame);
    check.followVehicles();
    return check.lacksMileage ? 'asked' : check.mileage();
  }
  expect(enter('V1', 1000)).toBe(1000);
  tap(check, 'truck/engine/fuelLevel');
  expect(enter('V2', undefined, true), 'the plate was put right').toBe(1000);
  // The 1000 of V2 was not typed again and V3 has no reading, so the mileage is cleared.
  expect(enter('V3')).toBe('asked');
  expect(check.operatingHours()).toBe('');
  expect(enter('V3', 3000)).toBe(3000);
  expect(enter('V2')).toBe(1000);
  expect(check.operatingHours()).toBe('2350');
  expect(enter('V3', 3001)).toBe(3001);

  tap(check, 'truck/engine/fuelLevel');
  // 3001 equals the value just noted for V3 and is therefore cleared. In the next call the noted
  // value is empty, so 3001 stays.
  expect(enter('V4', 3001), 'the same by chance').toBe('asked');
  expect(enter('V4', 3001)).toBe(3001);
});

test('after a restart with another lorry, a mileage that the page has filled in need not be typed', async () => {
  const first = startCheck();
  const enter = async ({ check, record }: typeof first, vehicleNo: string, offered: number) => {
    // Here the value is set before keepReadings, as if the page had filled it in.
    check.mileage(offered);
    check.keepReadings();
    check.keepVehicles();
    record.vehicle = Object.assign(new Vehicle(), { vehicleNo });
    const isAsked = await check.hasChangedVehicle();
    check.settleChangedVehicle(false);
    check.followVehicles();
    return [isAsked, check.lacksMileage, check.mileage()];
  };
  await enter(first, 'V1', 1000);
  tap(first.check, 'truck/engine/fuelLevel');
  // Pending promise callbacks can run before the stored data is copied.
  await new Promise((resolve) => setTimeout(resolve));

  const next = startCheck();
  Object.assign(next.model.stored, first.model.stored);
  expect(await enter(next, 'V2', 2000)).toEqual([true, false, 2000]);
});
