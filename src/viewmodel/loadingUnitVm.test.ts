// @vitest-environment jsdom
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { moment } from '../core/date';
import { Container } from '../core/dependencyInjection';
import type { CheckResult } from '../masterData/inputProcessor';
import { MdSettings } from '../masterData/mdSettings';
import { GeoFence } from '../model/data/geoFence';
import { GeoPosition } from '../model/data/geoPosition';
import { LoadingUnit } from '../model/data/loadingUnit';
import { LoadingUnitSet } from '../model/data/loadingUnitSet';
import type { Model } from '../model/model';
import { WebServiceClient } from '../model/webservice/client';
import { startTour } from './groupage/testing/startTour';
import { LoadingUnitVm } from './loadingUnitVm';
import type { RegistrationFields } from './registration/fields';
import { openPage } from './testing/openPage';

const HUB = 'INVENTORY_HUB';

/**
 * One model serves all tests, since starting a tour is shared setup. The stored units are
 * therefore deleted before each test; without arguments, the deletion has no limit.
 */
let model: Model;
beforeAll(async () => {
  ({ model } = await startTour());
});
beforeEach(() => model.deleteLoadingUnits());
// Runs after failed tests too, so a test that stops while timers are faked does not stall the next
// one.
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

/**
 * The defaults fit the hub of `openHub`, so a test names only what matters to it. The fixed time
 * lets tests tell a kept `dateTime` from a new one, which is compared with now.
 */
const unit = (equipmentId: string, members: Partial<LoadingUnit> = {}) =>
  Object.assign(new LoadingUnit(), {
    equipmentId,
    truckType: 'SWAP_BODY',
    checkpoint: HUB,
    addrId: '0',
    currentStatus: 'PARKED',
    dateTime: moment('2026-12-01T08:00:00Z'),
    ...members,
  });

/**
 * A question mark makes an input invalid. The scanner stub passes '?' for a text that does not
 * start with the requested type, so 'loadingunit7' is valid as 'loadingunit' but not as
 * 'parkingposition'.
 */
const check = (input: string): CheckResult => ({
  dataType: '',
  filtered: input,
  valid: !input.includes('?'),
  ruleType: '',
  output: { id: input },
});

/** Opens the loading units of a hub. The `stored` ones are on the device, and known to the back-end. */
async function openHub(stored: LoadingUnit[] = [], settings: object = {}) {
  // The second argument marks the unit as known to the back-end, so it does not count as an unsent
  // entry.
  for (const each of stored) await model.saveLoadingUnit(each, true);
  const mdSettings = Container.get(MdSettings);
  // The settings object is shared through the container, so the overrides of the former test are
  // removed first.
  mdSettings.overrideSettings(null);
  mdSettings.overrideSettings({ loadingUnitManager: { [HUB]: settings } });
  const none = () => '';
  const registration = { branch: () => '12', vehicleNo: () => '815' };
  const vm = new LoadingUnitVm({
    registration: new Proxy(registration, {
      // Any other registration field reads as an empty text, so code that reads more fields does
      // not fail.
      get: (known, name) => known[name as keyof typeof known] ?? none,
    }) as unknown as RegistrationFields,
    currentDateTime: () => moment(),
    checkScannerInput: (input, type) => check(input.startsWith(type) ? input : '?'),
    checkKeyboardInput: check,
  });
  // Checkpoint and settings come before `getData`, which uses both to select the units.
  vm.setInitialCheckpoint(HUB);
  vm.setInitialConfigPath(HUB, 'loadingUnitManager');
  await vm.getData();
  return vm;
}

/**
 * Returns the spy, so a test can also inspect the arguments of the requests.
 */
const answerWith = (...units: LoadingUnit[]) =>
  vi.spyOn(model, 'requestLoadingUnitsByBranches').mockResolvedValue(units);

/**
 * Sorted, so the expectations do not depend on the order in which units were added.
 */
const statusesOf = (vm: LoadingUnitVm) =>
  vm
    .data()
    .loadingUnits()
    .map(({ equipmentId, currentStatus }) => `${equipmentId} ${currentStatus}`)
    .sort();

// Each unit stands for one case: A is changed, B is deleted, C is not mentioned and stays, D is
// new, E has a type that the filter excludes, and F is deleted but was never on the device.
test('an update adds, changes and deletes units, and stores the result', async () => {
  const vm = await openHub([unit('A'), unit('B'), unit('C')], { filterTruckTypes: ['SWAP_BODY'] });
  const deleted = { deleted: true };
  answerWith(
    unit('A', { currentStatus: 'EMPTY', checkpoint: 'NEUTRAL' }),
    unit('B', deleted),
    unit('D'),
    unit('E', { truckType: 'CONTAINER' }),
    unit('F', deleted),
  );
  await vm.setDataRequest();
  // `setDataRequest` does not wait for the writes, and B disappears only after its deletion from
  // the storage, so the result is polled.
  await vi.waitFor(() => expect(statusesOf(vm)).toEqual(['A EMPTY', 'C PARKED', 'D PARKED']));
  // A second view model reads the storage, which shows that the changes were not only made in
  // memory.
  const again = await openHub();
  await vi.waitFor(async () => {
    await again.getData();
    expect(statusesOf(again)).toEqual(['A EMPTY', 'C PARKED', 'D PARKED']);
  });
});

// A is being edited before the request, B is opened during it, C is saved during it and D is first
// entered during it. None of them may take the status EMPTY from the answer.
test('units that the driver edits during an update keep their values, and a failed update releases them', async () => {
  const vm = await openHub([unit('A'), unit('B'), unit('C')]);
  const [a, b, c] = ['A', 'B', 'C'].map((id) => vm.data().findByEquipmentId(id, HUB)!);
  vi.spyOn(model, 'requestLoadingUnitsByBranches').mockRejectedValueOnce(new Error('down'));
  // A stays in progress through the failed update and the next one.
  a!.meta!.switchInProgress();
  await expect(vm.setDataRequest()).rejects.toThrow('down');
  expect(a!.meta!.updateInProgress()).toBe(false);

  // The body runs while the request is pending, so it acts as the driver at that time.
  vi.spyOn(model, 'requestLoadingUnitsByBranches').mockImplementation(async () => {
    b!.meta!.switchInProgress();
    await vm.saveTruckData('C', null, null, null, { code: 'DAMAGED' });
    await vm.saveTruckData('D', 'SWAP_BODY', null, null, { code: 'DAMAGED' });
    return ['A', 'B', 'C', 'D'].map((id) => unit(id, { currentStatus: 'EMPTY' }));
  });
  await vm.setDataRequest();
  expect(statusesOf(vm)).toEqual(['A PARKED', 'B PARKED', 'C DAMAGED', 'D DAMAGED']);
  // A and B were only opened, without an entry, so there is nothing to send for them.
  const unsent = await model.repository.loadUnsentLoadingUnits();
  expect(unsent.loadingUnits().map(({ equipmentId }) => equipmentId)).toEqual(['C', 'D']);
  // Sending also ends the progress of units that were open without a change.
  await vm.sendUnsentLoadingUnits();
  expect([a, b, c].map((each) => each!.meta!.inProgress())).toEqual([false, false, false]);
});

test('entries made during an update are kept, even if no stored units were read before', async () => {
  const vm = await openHub();
  // This set never passes through `setData`, so it has no handler that adds meta. A gets its meta
  // from the update itself, and without it the later entry could not be protected.
  vm.data(new LoadingUnitSet());
  answerWith(unit('A'));
  await vm.setDataRequest();
  vi.spyOn(model, 'requestLoadingUnitsByBranches').mockImplementation(async () => {
    await vm.saveTruckData('A', null, null, null, { code: 'DAMAGED' });
    return [unit('A', { currentStatus: 'EMPTY' })];
  });
  await vm.setDataRequest();
  expect(statusesOf(vm)).toEqual(['A DAMAGED']);
});

test('an entry for a unit that the back-end has just deleted is still put into the queue', async () => {
  const vm = await openHub([unit('A')]);
  const enqueue = vi.spyOn(model.webserviceQueue, 'enqueue');
  // The entry is made after the update has sent the unsent units. It can only be queued by the
  // second sending, which takes place because the answer contains a deleted unit.
  vi.spyOn(model, 'requestLoadingUnitsByBranches').mockImplementation(async () => {
    await vm.saveTruckData('A', 'SWAP_BODY', null, null, { code: 'DAMAGED' });
    return [unit('A', { deleted: true })];
  });
  await vm.setDataRequest();
  await vi.waitFor(() => expect(statusesOf(vm)).toEqual([]));
  // Exactly one task is expected: the entry must be neither lost nor queued twice.
  const tasks = enqueue.mock.calls.map(([task]) => task);
  expect(tasks).toMatchObject([
    { parameters: { params: { Reqdata: { LoadingUnitElementList: [{ No: 'A' }] } } } },
  ]);
});

test('only changes are requested if the last answer was for the same branch', async () => {
  // The clock of the device is ahead.
  const DateTime = moment().subtract(1, 'hour').toISOString();
  const ResponseData = { StatusName: 'OK', ServerData: { DateTime } };
  // Tells the model a back-end time that is one hour behind the device.
  Container.get(WebServiceClient).backendClock.update({ ResponseData });
  const vm = await openHub([], { dataRequest: { filterDataRequest: { branch: true } } });
  const request = answerWith(unit('A'));
  await vm.setDataRequest(true);
  const { timestamp, branch } = model.getLastUpdateLoadingUnitRequestTime()!;
  // The stored time follows the back-end's clock; the device's clock would give a difference of
  // 3600 seconds.
  expect(moment(timestamp).diff(DateTime, 'seconds')).toBe(0);
  await vm.setDataRequest(true);
  // A time that was stored for another branch must not be used, since units of branch 12 could be
  // missed.
  model.setLastUpdateLoadingUnitRequestTime({ timestamp, branch: '46' });
  await vm.setDataRequest(true);
  // An earlier version has stored the time of the device.
  model.setLastUpdateLoadingUnitRequestTime({ timestamp: moment().toISOString(), branch });
  await vm.setDataRequest(true);
  // Only the second request passes a time. The first finds none for its branch, the third finds
  // branch 46, and the fourth finds a time that is an hour ahead of the back-end.
  expect(request.mock.calls.map(([ofBranch, lastTime]) => [ofBranch, lastTime])).toEqual([
    [true, undefined],
    [true, timestamp],
    [true, undefined],
    [true, undefined],
  ]);
});

test('a unit is saved with its time and position, even if no name is found for the place', async () => {
  const vm = await openHub([unit('A')]);
  const position = Object.assign(new GeoPosition(), { coord: { latitude: 51.3, longitude: 9.5 } });
  vi.spyOn(vm.geoModule, 'currentPosition').mockReturnValue(position);
  const findPlaces = vi.spyOn(model, 'getGeoFencesByGeoCoordinate');
  // Only the first search is answered with a name; the second gets a promise that never settles.
  findPlaces.mockResolvedValueOnce([Object.assign(new GeoFence(), { name: 'Depot Kassel' })]);
  await vm.saveTruckData('B', 'SWAP_BODY', null, null, { code: 'EMPTY' }, 'Plane offen');
  const added = vm.activeData()!;
  expect(added).toMatchObject({ equipmentId: 'B', addr: { name1: 'Depot Kassel' }, remark: 'Plane offen' });
  // The number comes from the registration stub in `openHub`, so the origin was filled from there.
  expect(added.origin.vehicle.vehicleNo).toBe('815');
  expect(moment().diff(added.dateTime, 'minutes')).toBe(0);

  // Only the timeout functions are faked, so other timers that the storage may need go on running.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  findPlaces.mockReturnValueOnce(new Promise(() => {}));
  // Awaiting this here would block the test, because the search ends only when the faked time
  // advances by its limit of 3000 ms.
  const saving = vm.saveTruckData('A', null, null, null, { code: 'EMPTY' });
  await vi.advanceTimersByTimeAsync(3000);
  vi.useRealTimers();
  await saving;
  expect(vm.activeData()).toMatchObject({ equipmentId: 'A', geoPos: position });
});

// A remark or an unchanged status keeps the old time and place. A new status replaces both, and so
// does an action, even with the same status.
test.each([
  ['another remark', null, null, false],
  ['the same status', null, 'PARKED', false],
  ['another status', null, 'EMPTY', true],
  ['an action', 'ZU', 'PARKED', true],
])('%s is saved with the former time and place, or with new ones', async (_, action, code, isNews) => {
  // The latitude tells the places apart: 51 is stored with the unit, 52 is the current position.
  const place = (latitude: number) => Object.assign(new GeoPosition(), { coord: { latitude, longitude: 9 } });
  const vm = await openHub([unit('A', { geoPos: place(51) })]);
  const position = vi.spyOn(vm.geoModule, 'currentPosition').mockReturnValue(place(52));
  vi.spyOn(model, 'getGeoFencesByGeoCoordinate').mockResolvedValue([]);
  const note = async () => {
    await vm.saveTruckData('A', null, null, action, code ? { code } : null);
    const { dateTime, geoPos } = vm.activeData()!;
    return [moment().diff(dateTime, 'minutes') === 0, geoPos.coord.latitude];
  };
  expect(await note()).toEqual([isNews, isNews ? 52 : 51]);
  // Without a current position, a new entry gets an empty position with latitude 0 instead of the
  // former place, while a mere remark keeps 51.
  position.mockReturnValue(null);
  // The first call has set the status to EMPTY, so it is put back; otherwise the same code would
  // no longer count as news.
  if (isNews) vm.activeData()!.currentStatus = 'PARKED';
  expect(await note()).toEqual([isNews, isNews ? 0 : 51]);
});

test('the name of a place may come late, and does not send the unit again', async () => {
  const vm = await openHub();
  const enqueue = vi.spyOn(model.webserviceQueue, 'enqueue');
  const position = Object.assign(new GeoPosition(), { coord: { latitude: 51.3, longitude: 9.5 } });
  vi.spyOn(vm.geoModule, 'currentPosition').mockReturnValue(position);
  let resolveName!: (places: GeoFence[]) => void;
  // The executor runs at once, so `resolveName` is set before anything can call it.
  const name = new Promise<GeoFence[]>((resolve) => {
    resolveName = resolve;
  });
  vi.spyOn(model, 'getGeoFencesByGeoCoordinate').mockReturnValue(name);
  const saving = vm.saveTruckData('A', 'SWAP_BODY', null, null, { code: 'EMPTY' });
  const { repository } = model;
  // The entry is stored as unsent while the search for the name is still open.
  await vi.waitFor(async () =>
    expect((await repository.loadUnsentLoadingUnits()).loadingUnits()).toHaveLength(1),
  );
  // The back-end's answer with the name of the place arrives while the unit is being put into the queue.
  const load = repository.loadUnsentLoadingUnits.bind(repository);
  // The units are loaded before the name arrives, so the sending works with copies that lack it.
  // Saving then finishes before the sending goes on.
  vi.spyOn(repository, 'loadUnsentLoadingUnits').mockImplementationOnce(async () => {
    const units = await load();
    resolveName([Object.assign(new GeoFence(), { name: 'Depot Kassel' })]);
    await saving;
    return units;
  });
  // The second call would queue the unit again if storing the name had marked it as unsent. The
  // name must also survive the end of the first sending.
  await vm.sendUnsentLoadingUnits();
  await vm.sendUnsentLoadingUnits();
  expect(enqueue).toHaveBeenCalledTimes(1);
  const [stored] = (await model.getLoadingUnitData(HUB)).loadingUnits();
  expect(stored!.addr?.name1).toBe('Depot Kassel');
});

// With 'auto', the prefix decides the target, and an id is taken only if any id is allowed. A
// fixed field takes just its own kind of code, whatever the last flag says.
test.each<[field: string, text: string, takesAnyId: boolean, taken: string]>([
  ['auto', 'loadingunit7', true, 'id loadingunit7'],
  ['auto', 'loadingunit7', false, ''],
  ['auto', 'parkingposition3', false, 'place parkingposition3'],
  ['parkingPosition', 'loadingunit7', true, ''],
  ['loadingUnitId', 'loadingunit7', false, 'id loadingunit7'],
  ['loadingUnitId', 'parkingposition3', true, ''],
])('with the field "%s" a scan of "%s" (any id: %s) fills "%s"', async (field, text, takesAnyId, taken) => {
  const vm = await openHub([], { showParkingPosition: true });
  vm.preferredScanField(field);
  // Records which callback ran and with what value; it stays empty if the scan is refused.
  let filled = '';
  const fill = (name: string) => (value: string) => {
    filled = `${name} ${value}`;
  };
  expect(vm.checkScannerInput(text, fill('id'), fill('place'), takesAnyId)).toBe(taken !== '');
  expect(filled).toBe(taken);
});

test('typed data is complete if it has everything that the settings require', async () => {
  const vm = await openHub([], { showPosition: true });
  // Fixes the arguments that do not vary here, so each line below changes one input.
  const isComplete = (
    id: string,
    type: object | null,
    status: object | null,
    position: object | null = null,
  ) => vm.checkDataInput(null, 'loadingunit', 'parkingposition', id, type, position, null, status);
  const [type, status] = [{ id: 'SWAP_BODY' }, { code: 'EMPTY' }];
  // A position object with an empty id makes the data incomplete, whereas null as position is
  // accepted.
  expect([
    isComplete('A', type, status),
    isComplete('', type, status),
    isComplete('?', type, status),
    isComplete('A', null, status),
    isComplete('A', type, null),
    isComplete('A', type, status, { id: '' }),
    isComplete('A', type, status, { id: '1' }),
  ]).toEqual([true, false, false, false, false, false, true]);
});

test('a scanned unit is opened for editing; an unknown one can be added if the settings allow it', async () => {
  const vm = await openHub([unit('A')]);
  const startNew = vi.fn();
  expect([vm.getScannedLoadingUnit('A', startNew), vm.getScannedLoadingUnit('B', startNew)]).toEqual([
    'EditLoadingUnit',
    'NewLoadingUnit',
  ]);
  // The known unit A must not start a new entry.
  expect(startNew).toHaveBeenCalledExactlyOnceWith('B');
  expect(vm.activeData()!.equipmentId).toBe('A');
  // Empty settings no longer allow new units, so the same unknown id now has no effect.
  vm.checkpointSettings = {};
  expect(vm.getScannedLoadingUnit('B', startNew)).toBe('Nothing');
});

test('a driver who couples a vehicle can choose from the stored units of all addresses', async () => {
  // Both the checkpoint and the address differ from those of the hub, so the unit shows up only if
  // the address does not limit the list.
  await model.saveLoadingUnit(unit('A', { checkpoint: 'NEUTRAL', addrId: 'D12' }), true);
  // The container element has to exist before the page is opened.
  document.body.innerHTML = '<div id="zel3pagecontainer"></div>';
  const { loadingUnit, registration } = openPage('').vm;
  registration.setCurrentCouple([]);
  await vi.waitFor(() => expect(loadingUnit.data().loadingUnits()).toHaveLength(1));
  await loadingUnit.deleteLoadingUnitsForProcess('NEUTRAL');
  expect((await model.getLoadingUnitData('NEUTRAL')).loadingUnits()).toEqual([]);
});

test('lists are sorted by the expression of the settings', async () => {
  // The value 1 puts itemA behind itemB, so smaller ids move to the end and the order is
  // descending.
  const sortFunction = 'itemA.equipmentId < itemB.equipmentId ? 1 : -1';
  const vm = await openHub([unit('A'), unit('C'), unit('B')], { loadingUnitManagerList: { sortFunction } });
  expect(
    vm
      .data()
      .loadingUnits()
      .map(({ equipmentId }) => equipmentId),
  ).toEqual(['C', 'B', 'A']);
});

test('a countdown shows how long a status is still valid, or since when it is not', async () => {
  const vm = await openHub();
  const format = '%dh %02.2dm';
  // The extra second points away from now, so the time that passes during the test does not change
  // the shown minutes: 125 minutes and 1 second still show as 2h 05m.
  const inMinutes = (minutes: number) =>
    unit('A', {
      currentStatusValidTime: moment().add(minutes, 'minutes').add(Math.sign(minutes), 'seconds'),
    });
  const show = (minutes: number) => vm.getCurrentStatusValidTimeCountDownString(inMinutes(minutes), format);
  // Time that is left has a minus sign, time since the end has none, and without a unit there is
  // only a dash.
  expect([show(125), show(-125), vm.getCurrentStatusValidTimeCountDownString(null, format)]).toEqual([
    '-2h 05m',
    '2h 05m',
    '-',
  ]);
  // The extra second makes it about 1.517 minutes, which is within the tolerance of 0.05.
  expect(vm.getStatusTimeDiff(inMinutes(-1.5))).toBeCloseTo(1.5, 1);
});
