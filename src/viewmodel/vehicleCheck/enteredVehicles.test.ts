/*
 * The tests enter vehicles, meter readings and loading units as a driver would, and then look at
 * the check, the registration and the request that result. Each test gets its objects from its own
 * call of startCheck. The flag useForUnregisteredVehicle decides the path of saveVehicleData:
 * without it the registration is changed, with it the vehicles are kept only in the check.
 * saveVehicleData has to run before saveData, because it works out the vehicles to which the saved
 * mileage belongs. The settings object is shared by all tests and is therefore emptied after each
 * one.
 */
import { observable, observableArray } from 'knockout';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { Container } from '../../core/dependencyInjection';
import { MdSettings } from '../../masterData/mdSettings';
import { MdStatusVehicleCheck } from '../../masterData/mdStatusVehicleCheck';
import { LoadingUnit } from '../../model/data/loadingUnit';
import { VehicleType } from '../../model/data/vehicleType';
import { vehicleCheckRequest } from '../../model/webservice/requests/checkResults';
import { asSent, createWebService } from '../../model/webservice/testing/requestTools';
import { startCheck, statusesOf } from './testing/startCheck';

const settings = Container.get(MdSettings);

beforeAll(() => Container.get(MdStatusVehicleCheck).initialize());
beforeEach(() => {
  // A loading unit filter that throws is logged with console.error, and one test below provokes
  // this on purpose.
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
  // Restoring the mocks does not reset these settings, so the list settings of one test would
  // otherwise reach the next.
  settings.setTemporarySettings({});
});

const TRACTOR = { No: 'V1', RegistrationNo: 'AB 1', Type: 'TRACTOR', Group: 'TRUCK' };
/**
 * There is no No here, so mapVehicleData has to use the plate "AB 2" as the number as well.
 */
const CARRIER = { RegistrationNo: 'AB 2', Type: 'CARRIER', Group: 'TRAILER' };

test('typed plates are stored in upper case, and replace missing numbers', async () => {
  const { check, registration } = startCheck();
  const saveVehicle = vi.spyOn(registration, 'saveVehicleRegNo');
  const saveTrailer = vi.spyOn(registration, 'saveTrailerRegNo');
  // The plate is typed in lower case and no trailer is selected, so both the number and the plate
  // have to come from this text.
  registration.trailerRegNo('ab-c 1');
  await check.saveVehicleData();
  expect([registration.trailerNo(), registration.trailerRegNo()]).toEqual(['AB-C 1', 'AB-C 1']);
  expect(saveVehicle).toHaveBeenCalled();
  expect(saveTrailer).toHaveBeenCalledWith('m');
});

test('a vehicle from the list is used, and a trailer from the list is coupled or uncoupled', async () => {
  settings.setTemporarySettings({
    core: {
      registration: {
        vehicle: { showMasterDataVehicleList: true },
        trailer: { showMasterDataTrailerList: true },
      },
    },
  });
  const { check, registration } = startCheck();
  const setTrailer = vi.spyOn(registration, 'setTrailer');
  registration.selectedVehicle(TRACTOR);
  registration.selectedTrailer(CARRIER);
  registration.searchTextTrailer('AB 2');
  await check.saveVehicleData();
  expect([registration.vehicleNo(), registration.vehicleRegNo()]).toEqual(['V1', 'AB 1']);
  expect(setTrailer).toHaveBeenLastCalledWith('coupleTrailer');
  // Only the search text is emptied here. That alone has to turn the next save from coupling into
  // uncoupling.
  registration.searchTextTrailer('');
  await check.saveVehicleData();
  expect(setTrailer).toHaveBeenLastCalledWith('decoupleTrailer');
});

test('the sub types of an unregistered vehicle and its trailer decide the check lists', async () => {
  const { check, registration } = startCheck();
  const save = vi.spyOn(registration, 'saveVehicleRegNo');
  check.useForUnregisteredVehicle(true);
  registration.selectedVehicle(TRACTOR);
  registration.selectedTrailer(CARRIER);
  await check.saveVehicleData();
  // The key is "truck" whether or not the vehicle group is used, because the group "TRUCK" in
  // lower case gives the same key. The values are the sub types of the selected entries, not the
  // default lists.
  expect(check.listTypes).toEqual({ truck: 'TRACTOR', trailer: 'CARRIER' });
  expect(check.unregisteredVehicle()).toMatchObject({ vehicleNo: 'V1', vehicleSubType: 'TRACTOR' });
  // The back-end accepts a mileage only for vehicles with a number.
  expect(check.unregisteredTrailer()).toMatchObject({ vehicleNo: 'AB 2', vehicleRegNo: 'AB 2' });
  // The registration on the device must stay as it is when another vehicle is checked.
  expect(save).not.toHaveBeenCalled();
});

test('an unregistered vehicle and its trailer are identified by their typed plates', async () => {
  const { check, registration, record } = startCheck();
  check.useForUnregisteredVehicle(true);
  // Nothing is selected, so byPlate builds the entries: "AB 3" becomes both No and RegistrationNo,
  // as it is not the registered plate.
  registration.vehicleRegNo('AB 3');
  registration.trailerRegNo('AB 4');
  await check.saveVehicleData();
  expect(check.unregisteredVehicle()).toMatchObject({ vehicleNo: 'AB 3', vehicleRegNo: 'AB 3' });
  expect(check.unregisteredTrailer()).toMatchObject({ vehicleNo: 'AB 4', vehicleRegNo: 'AB 4' });
  // An empty plate yields no entry, and the trailer of the former save has to be cleared. An empty
  // plate of the lorry would leave the former lorry in place.
  registration.trailerRegNo('');
  await check.saveVehicleData();
  expect(check.unregisteredTrailer()).toBeUndefined();

  // The registered plate is written without the space, yet "AB 3" has to match it. The entry then
  // takes the number V3 instead of repeating the plate.
  Object.assign(record.vehicle, { vehicleNo: 'V3', vehicleRegNo: 'AB3' });
  await check.saveVehicleData();
  expect(check.unregisteredVehicle(), 'the device knows its number').toMatchObject({ vehicleNo: 'V3' });
});

test('the mileage of an unregistered vehicle is sent even if only its plate is known', async () => {
  const { check, registration, record } = startCheck();
  check.useForUnregisteredVehicle(true);
  check.editMileage(true);
  check.mileage(120_000);
  // A selected entry takes precedence over a typed plate. This one has no number, so the request
  // below can only contain "AB 3" as No if mapVehicleData copies the plate.
  registration.selectedVehicle({ RegistrationNo: 'AB 3' });
  await check.saveVehicleData();
  await check.saveData();
  const { Reqdata } = vehicleCheckRequest(check.data(), record, createWebService()._getRequestContext());
  expect(asSent(Reqdata).VehicleCheckList.VehicleCheckResultElement[0].AddInfo.VehicleList).toMatchObject([
    {
      No: 'AB 3',
      RegistrationNo: 'AB 3',
      Mileage: 120_000,
      OperationalSafety: 'OK',
      StatusList: [{ Value: 'OK' }],
    },
  ]);
});

test('the distance is counted from the mileage that the box reports or the driver types', async () => {
  const { check, truckInfo, parent, model } = startCheck();
  const elements = [new VehicleType('truck'), new VehicleType('trailer')];
  // The box reports the mileage in thousandths of the unit that the driver types: 120_000_400
  // becomes the start distance 120_000.4, while the elements and the stored tour start keep the
  // reported number.
  vi.spyOn(truckInfo, 'currentMileage').mockReturnValue(120_000_400);
  const startDistance = vi.spyOn(parent, 'saveInitialPositionDistance');
  check.editOperatingHours(true);
  check.operatingHours('900');
  check.addTruckInfos(elements, true);
  expect(startDistance).toHaveBeenLastCalledWith(120_000.4);
  expect(elements.map(({ mileage }) => mileage)).toEqual([120_000_400, 120_000_400]);
  // The typed hours are given only to the element named "truck", so the trailer stays at 0. The
  // mileage, in contrast, goes to both.
  expect(elements.map(({ operatingHours }) => operatingHours?.asHours())).toEqual([900, 0]);
  expect(model.stored.milageTourStart).toBe('120000400');

  // Once the mileage is edited, the typed value wins over the box, which still reports
  // 120_000_400. It is passed on without conversion.
  check.editMileage(true);
  check.mileage(120_001);
  check.addTruckInfos(elements);
  expect(startDistance).toHaveBeenLastCalledWith(120_001);
  expect(elements[0].mileage).toBe(120_001);

  // The page accepts an impossible mileage, so the check must ignore it.
  check.mileage('-5');
  // A new element is needed, because the earlier ones already have a mileage. It stays null, which
  // shows that the value of the box does not step in for the ignored one either.
  const truck = new VehicleType('truck');
  check.addTruckInfos([truck]);
  expect(startDistance).toHaveBeenLastCalledWith(120_001);
  expect(truck.mileage).toBeNull();
});

// "O-WN 1" is the registered plate, so byPlate finds the number V1 and _isOwnVehicle is true: 7000
// is stored once. "AB 3" becomes its own number, which differs from V1, so nothing is stored.
test.each([
  { plate: 'O-WN 1', calls: [[7000]] },
  { plate: 'AB 3', calls: [] },
])('the device stores the mileage of a check only for its own vehicle: $plate', async (row) => {
  const { check, registration, record, parent } = startCheck();
  // The number is needed as well as the plate, because _isOwnVehicle is false for a registered
  // vehicle without a number.
  Object.assign(record.vehicle, { vehicleNo: 'V1', vehicleRegNo: 'O-WN 1' });
  const startDistance = vi.spyOn(parent, 'saveInitialPositionDistance');
  check.useForUnregisteredVehicle(true);
  check.editMileage(true);
  check.mileage(7000);
  registration.vehicleRegNo(row.plate);
  await check.saveVehicleData();
  await check.saveData();
  expect(startDistance.mock.calls).toEqual(row.calls);
});

test('the page offers the loading units that match the filter and the typed number', async () => {
  const { check, parent } = startCheck();
  // C1, C10 and C2 are swap bodies, and only X1 is a silo.
  const units = ['C1', 'C10', 'C2', 'X1'].map((equipmentId, index) =>
    Object.assign(new LoadingUnit(), { equipmentId, truckType: index < 3 ? 'SWAP_BODY' : 'SILO' }),
  );
  Object.assign(parent, { loadingUnit: { data: () => ({ loadingUnits: () => units }) } });
  const list = observableArray<LoadingUnit>();
  const selected = observable<LoadingUnit | null | undefined>();
  const search = (text: string, filterLoadingUnitData: string) => {
    const useLoadingUnitMasterDataList = { filterLoadingUnitData, sortLoadingUnitLists: 'descending' };
    settings.setTemporarySettings({ vehicleCheck: { useLoadingUnitMasterDataList } });
    check.searchForLoadingUnit(text, list, selected, 'truck');
    return list().map(({ equipmentId }) => equipmentId);
  };
  // The numbers are compared as text, so "C2" comes before "C10" in descending order. The
  // lower-case "c" still finds them.
  expect(search('c', "type === 'truck' && loadingUnit.truckType === 'SWAP_BODY'")).toEqual([
    'C2',
    'C10',
    'C1',
  ]);
  // Reading "such" of an undefined property throws for every unit. Each one is then offered, and
  // the empty text matches all four.
  expect(search('', 'loadingUnit.no.such')).toHaveLength(4);
  // The search ignores case, but the selection does not: "x1" finds the only match without
  // selecting it, and "X1" selects it.
  expect(search('x1', '')).toEqual(['X1']);
  expect(selected()).toBeUndefined();
  search('X1', '');
  expect(selected()).toBe(units[3]);
});

test('a loading check is done when every question about every unit has an answer', async () => {
  const { check, model } = startCheck();
  check.vehicleCheckType('LOADING_CHECK');
  check.listTypes = { loadingUnit: 'loadingUnits' };
  // Without a source, the unit gets its number from the second argument and is added to the list
  // of the check.
  check.addLoadingUnit(null, 'L1');
  const [unit] = check.loadingUnitList();
  // Questions without answers are left out here, because checkLoadingCheckDone does not count them
  // either.
  const questions = unit.statusList.filter(({ entries }) => entries.length);
  expect(questions.map(({ entries }) => entries.map(({ value }) => value))).toEqual([
    ['00', '10'],
    ['01', '11'],
    ['02', '12'],
  ]);
  // uncheckData changes the counter of the unit in parentData and looks for a checked answer in
  // activeData, so both have to be set first.
  check.parentData(unit as never);
  for (const question of questions) {
    expect(check.loadingCheckDone()).toBe(false);
    check.activeData(question as never);
    // The first answer has to be checked before the call. uncheckData gets the second, unchecked
    // answer, finds the first one checked and raises the counter by one. After three questions the
    // counter is 3 and the check is done.
    question.entries[0].meta.checked(true);
    check.uncheckData(question.entries[1]);
  }
  expect(check.loadingCheckDone()).toBe(true);

  // Only the first attempt fails. saveLoadingUnitData neither waits for the saving nor passes on
  // its error, so the test has to poll for the calls.
  const send = vi.spyOn(model, 'sendVehicleCheckResult').mockRejectedValueOnce(new Error('disk full'));
  const setDone = vi.spyOn(model, 'setVehicleCheckDone');
  check.saveLoadingUnitData();
  await expect.poll(() => send.mock.calls.length).toBe(1);
  check.saveLoadingUnitData();
  await expect.poll(() => setDone.mock.calls.length).toBe(1);
  // Both attempts put L1 into the result. It appears once, because the second one removes the
  // entry with the same number before adding it again.
  const units = check.data().loadingUnitList();
  expect(units.map(({ no, status }) => [no, status.map(({ value }) => value)])).toEqual([
    ['L1', ['00', '01', '02']],
  ]);
  expect(statusesOf(check, 'loadingUnit')).toHaveLength(1);
});
