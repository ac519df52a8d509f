// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { provideServices } from '../../application/providedServices';
import { moment } from '../../core/date';
import { Container } from '../../core/dependencyInjection';
import { MdSettings } from '../../masterData/mdSettings';
import { GeoModule } from '../positions/geoModule';
import { Registration } from '../registration/registration';
import { TruckInfoModule, type TruckInfos } from './truckInfoModule';

provideServices();
// This registration is shared by all tests of the file, so a test that changes the vehicle has to
// restore it at its end.
Object.assign(Container.get(Registration).getRegistration().vehicle, {
  vehicleNo: 'V1',
  vehicleIdentNo: 'VIN1',
});

/**
 * In seconds, as the records expect, while the fake clock needs milliseconds. The month counts
 * from 0, so 2 is March.
 */
const NOON = Date.UTC(2026, 2, 10, 12) / 1000;
const MINUTE = 60_000;

beforeEach(() => {
  vi.useFakeTimers({ now: NOON * 1000 });
  // Vitest runs the returned function after each test, so neither the fake clock nor temporary
  // settings reach the next one.
  return () => {
    vi.useRealTimers();
    Container.get(MdSettings).revertTemporarySettings();
  };
});

/**
 * Collects the calls of all five listeners in one list, in their order. Taking the reports also
 * empties the list, so each check sees only what came after the previous one.
 */
function start() {
  const truck = new TruckInfoModule();
  const reported: unknown[] = [];
  const follow = (name: string) => (value: unknown) => reported.push([name, value]);
  truck.addMileageListener(follow('mileage'));
  truck.addFuelLevelListener(follow('fuel level'));
  truck.addGasConsumptionListener(follow('gas'));
  truck.addDriverListener(follow('driver'));
  truck.addDrivingStateChangedListener((_time, _position, state) => reported.push(['driving', state]));
  return { truck, takeReports: () => reported.splice(0) };
}

const common = { state: 1, mileage: 500_000, driver: 'card 1' };
/** Adds a record of the vehicle's box, which has no gas consumption and no VIN. */
const fromBox = (truck: TruckInfoModule, { state, mileage, driver } = common) =>
  truck.onNewZKData(NOON, state, -1, 0, driver, 0, 0, '', 0, mileage, 70, 40);
/** Adds a record that the back-end has pushed, which has no fuel level. */
const fromBackend = (truck: TruckInfoModule, vin: string, { state, mileage, driver } = common) =>
  truck.onNewZKData(NOON, state, NOON, 0, driver, 0, 0, '', 0, mileage, 70, undefined, vin, 'tgps', 9);

test('the latest record counts, and listeners are called for values that have changed', () => {
  const { truck, takeReports } = start();
  // Without a record the current mileage is null, but the last mileage is 0.
  expect([truck.currentMileage(), truck.getLastMileage(), truck.isAvailable()]).toEqual([null, 0, false]);
  fromBox(truck);
  // The first record calls every listener, even the one for gas, which gets undefined because the
  // box has no such value.
  expect(takeReports()).toEqual([
    ['mileage', 500_000],
    ['fuel level', 40],
    ['gas', undefined],
    ['driver', 'card 1'],
    ['driving', 1],
  ]);
  // State 2 is reported as 0, not driving. The mileage of -1 is no reading, so the 500,000 stay
  // and nothing is reported for them.
  fromBox(truck, { ...common, state: 2, mileage: -1 });
  expect(takeReports()).toEqual([['driving', 0]]);
  expect(truck.currentMileage()).toBe(500_000);
});

test('single values can be set, and listeners are called for them', () => {
  const { truck, takeReports } = start();
  // Only one of the three calls is reported: -1 is ignored, and the second 40 is no change. The
  // mileage differs, as 7 is reported both times.
  for (const level of [-1, 40, 40]) truck.setFuelLevel(level);
  for (const mileage of [7, 7]) truck.setMileage(mileage);
  truck.setWorkingStateTime(NOON);
  // A time of -1 clears the one set before, so undefined is expected below.
  truck.setWorkingStateTime(-1);
  truck.setTachoTime(NOON);
  truck.dispatchDrivingStateChanged(moment(), Container.get(GeoModule).lastPosition(), 1);
  expect(takeReports()).toEqual([
    ['fuel level', 40],
    ['mileage', 7],
    ['mileage', 7],
    ['driving', 1],
  ]);
  expect([truck.getCurrentWorkingStateTime(), truck.getLastTachoTime()?.unix()]).toEqual([undefined, NOON]);
});

test('data of another vehicle are never used for the registered one', () => {
  const { truck } = start();
  // The blanks around the VIN must not prevent the match.
  fromBackend(truck, ' VIN1 ');
  expect([truck.currentMileage(), truck.getDravikType()]).toEqual([500_000, 'tgps']);
  fromBackend(truck, 'VIN2', { ...common, mileage: 7 });
  // The current values are withheld for the other vehicle, while the last mileage is given
  // whichever vehicle it belongs to.
  expect([truck.currentMileage(), truck.currentDriver(), truck.getLastMileage()]).toEqual([null, null, 7]);
  // The vehicle number identifies the vehicle as well as the VIN does.
  fromBackend(truck, 'V1');
  expect(truck.currentMileage()).toBe(500_000);
});

test('data of one vehicle are not used for the next one', () => {
  const { vehicle } = Container.get(Registration).getRegistration();
  const { truck } = start();
  fromBox(truck);
  // The new registration alone makes the held record unusable, without any new data.
  Object.assign(vehicle, { vehicleNo: 'V2', vehicleIdentNo: '' });
  expect([truck.currentMileage(), truck.isOfRegisteredVehicle()]).toEqual([null, false]);
  // An older record of the right vehicle is better than a newer one of another.
  const telematicsTime = moment((NOON - 60) * 1000);
  // This record is one minute older than the held one. It is still accepted, because the held one
  // belongs to V1.
  truck.updateCurrentVehicleInfos({
    telematicsTime,
    mileage: 9,
    fuelLevel: 0,
    totalFuelUsed: 0,
    totalGasUsed: 0,
  });
  expect([truck.getLastMileage(), truck.isOfRegisteredVehicle()]).toEqual([9, true]);
  // Restores the shared registration for the tests that follow.
  Object.assign(vehicle, { vehicleNo: 'V1', vehicleIdentNo: 'VIN1' });
});

test('the app asks the back-end for newer data until the vehicle drives', async () => {
  // The timeout is in minutes, and is set before the module starts to plan its requests.
  Container.get(MdSettings).setTemporarySettings({ core: { dravik: { validityTimeout: 10 } } });
  const { truck, takeReports } = start();
  const infos: TruckInfos = {
    telematicsTime: moment(),
    mileage: 600_000,
    fuelLevel: 0,
    totalFuelUsed: 0,
    totalGasUsed: 0,
  };
  // Each answer is the same object, so a later change of its mileage shows up in the next answer
  // while its time stays the same.
  const requestCurrentVehicleInfos = vi.fn(async () => infos);
  truck.initialize({ requestCurrentVehicleInfos });
  await vi.advanceTimersByTimeAsync(10 * MINUTE);
  expect(takeReports()).toEqual([['mileage', 600_000]]);
  infos.mileage = 1;
  // The second answer has the time of the first one, so its mileage of 1 is dropped.
  await vi.advanceTimersByTimeAsync(10 * MINUTE);
  expect(truck.getLastMileage(), 'the answer is no newer').toBe(600_000);

  // State 1 means that the vehicle drives. The request already planned still takes place as the
  // third, and then the remaining time of the 60 minutes passes without another.
  fromBox(truck);
  await vi.advanceTimersByTimeAsync(60 * MINUTE);
  expect(
    requestCurrentVehicleInfos,
    'the last one was planned before the vehicle drove',
  ).toHaveBeenCalledTimes(3);
});
