/*
 * Checks how the registration view model and the stored registration keep a vehicle's number,
 * plate and details together, mostly for vehicles but in places for trailers too. The tests open a
 * page with `openRegistration`, fill its fields or selection like a driver, and then compare the
 * fields with what the registration holds. Back-end answers are prepared before the call that
 * triggers the request, because the call uses them at once. Master data settings are shared state:
 * they are set before the page is opened and reverted after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { Container } from '../../core/dependencyInjection';
import { MdSettings } from '../../masterData/mdSettings';
import { WebServiceClient } from '../../model/webservice/client';
import type { HttpAnswer } from '../../model/webservice/transport';
import { openRegistration, REGISTER } from './testing/openRegistration';

const settings = Container.get(MdSettings);
const TANKER = { No: '7', RegistrationNo: 'AB 7', Type: 'tank', Fleets: [{ BranchNo: '46', Name: 'Pool' }] };
/**
 * The names differ only in case. As searches ignore case, the text "twin" fits both entries and
 * identifies neither.
 */
const TWINS = [
  { No: '8', SymbolicName: 'Twin' },
  { No: '9', SymbolicName: 'twin' },
];

// The settings object outlives a test. Without this, a value such as `checkVehicleMasterData`
// would reach later tests, and some of them set nothing themselves.
afterEach(() => settings.revertTemporarySettings());

/**
 * `vehicle: true` comes before the spread, so a test can add further master data settings or
 * override this one.
 */
const useMasterData = (masterData: object = {}, registration: object = {}) =>
  settings.setTemporarySettings({ core: { masterData: { vehicle: true, ...masterData }, registration } });

test('the selected vehicle is registered, and the next one does not get its details', async () => {
  useMasterData();
  const { vm, registration, repository } = await openRegistration({ vehicles: [TANKER] });
  vm.setVehicleForListView();
  // The leading blank and the lower case are deliberate: `registerVehicle` trims the text and
  // ignores case, so " ab 7" still finds the plate "AB 7".
  vm.searchTextVehicle(' ab 7');
  await vm.registerVehicle(true);
  expect(registration.getVehicle()).toMatchObject({
    vehicleNo: '7',
    vehicleRegNo: 'AB 7',
    vehicleSubType: 'tank',
    registrationType: 'md',
    fleets: [{ branchNo: '46', name: 'Pool' }],
  });
  expect(await repository.loadPersistantData('lastVehicleNo')).toBe('7');

  // The page of the vehicle check registers the typed vehicle each time it is left.
  await vm.registerVehicleRegNo();
  // The number is still "7", so `_forgetFormerVehicle` returns early and the details stay.
  // Registering the same vehicle again must neither lose its fleet nor add it a second time.
  expect(registration.getVehicleFleets()).toHaveLength(1);
  vm.vehicleNo('CD 1');
  vm.vehicleRegNo('CD 1');
  await vm.registerVehicleRegNo();
  // "CD 1" does not name the former vehicle, so sub-type and fleets are cleared before the fields
  // are registered. Otherwise the new vehicle would be stored as a "tank" of the fleet "Pool".
  expect(registration.getVehicle()).toMatchObject({ vehicleRegNo: 'CD 1', vehicleSubType: '', fleets: [] });

  await vm.unregisterVehicle();
  expect(registration.getVehicleNo()).toBe('');
  // The stored text is overwritten with the empty number, so the former "7" does not remain as the
  // last vehicle.
  expect(await repository.loadPersistantData('lastVehicleNo')).toBe('');
});

test('a typed plate replaces a vehicle that the list has selected by itself, but not one that was chosen', async () => {
  useMasterData();
  const { vm } = await openRegistration({ vehicles: [TANKER, ...TWINS] });
  const fields = [
    [vm.vehicleNo, vm.vehicleRegNo, vm.selectedVehicle, () => vm.setVehicleForListView()],
    [vm.trailerNo, vm.trailerRegNo, vm.selectedTrailer, () => vm.setTrailerForListView()],
  ] as const;
  for (const [number, plate, selected, offer] of fields) {
    number('7');
    // Offers the list, optionally makes an explicit choice, types a plate and leaves the offer.
    // Returns what is selected afterwards. The order matters: the choice has to come after the
    // offer, and the plate after both.
    const see = (typed: string, chosen?: object) => {
      offer();
      if (chosen) selected(chosen as never);
      plate(typed);
      vm.dropOffers();
      return selected();
    };
    // `toBe` compares identity, so the selection has to be the list's own entry and not an equal
    // copy. The typed "ab 7 " counts as the plate "AB 7" in spite of its case and blank.
    expect(see('ab 7 ')).toBe(vm.viewVehicleList().find(({ No }) => No === '7'));
    // The selection came from the list alone, so the plate that does not fit it wins. In the next
    // line the same plate leaves the selection untouched, because the entry was chosen explicitly.
    expect(see('CD 1')).toBeUndefined();
    expect(see('CD 1', TWINS[0])).toBe(TWINS[0]);
  }
});

test('a text that fits two vehicles registers none of them', async () => {
  useMasterData();
  const { vm, registration } = await openRegistration({ vehicles: TWINS });
  vm.setVehicleForListView();
  vm.searchTextVehicle('Twin');
  await vm.registerVehicle();
  // Without a match, nothing is selected and the number field is empty. So an empty number is
  // registered, with the type for manual input, because only a selection leads to the master data
  // type.
  expect([registration.getVehicleNo(), registration.getDravikType()]).toEqual(['', 'm']);
});

test('a selected vehicle is not shown as registered if only its box can register it', async () => {
  useMasterData({}, { vehicle: { logonMode: 10 } });
  const { vm, registration } = await openRegistration();
  vm.selectedVehicle(TANKER);
  await vm.registerVehicle();
  // The tanker has no `address`, so it counts as chosen from the list and not as found by its box.
  // The registration keeps its present state, and `registeredVehicleNo` is read back from there
  // instead of from the field, which already contains "7".
  expect([registration.getVehicleNo(), vm.registeredVehicleNo()]).toEqual(['', '']);
});

test('a vehicle without a number does not count as the registered vehicle', async () => {
  const { vm, registration } = await openRegistration();
  await registration.setVehicleRegNo('AB 7');
  // The plate alone is not enough: `takeOwnVehicle` also requires a registered number. Once the
  // number "7" is stored with the same plate, the result changes to true.
  expect(vm.takeOwnVehicle()).toBe(false);
  await registration.setVehicleNo('7', 'AB 7');
  expect(vm.takeOwnVehicle()).toBe(true);
});

test.each([
  ['the former vehicle', 'V1'],
  ['no vehicle', ''],
])('after a failed registration, %s is registered again', async (_, former) => {
  useMasterData();
  const { vm, registration, backend, repository } = await openRegistration({ vehicles: [TANKER] });
  if (former) {
    vm.vehicleNo(former);
    await vm.registerVehicle();
    // The search text is only used if neither a selection nor a number is present. With "V1" still
    // in the field, the next call would register "V1" again instead of searching for "AB 7".
    vm.vehicleNo('');
  }
  vm.setVehicleForListView();
  vm.searchTextVehicle('AB 7');
  backend.prepare(REGISTER, { httpStatus: 503 });
  // `true` means online only, so the failure is passed on to the caller. The steps after the
  // request are skipped: neither the rollback values nor the stored last number change.
  await expect(vm.registerVehicle(true)).rejects.toThrow();
  expect(vm.registeredVehicleNo()).toBe(former);
  expect((await repository.loadPersistantData('lastVehicleNo')) ?? '').toBe(former);

  await vm.recoverVehicleRegistration();
  // The search text still says "AB 7", but recovery goes by the remembered values. The empty
  // sub-type shows that "tank" from the failed attempt has not stuck to the former vehicle.
  expect([registration.getVehicleNo(), vm.vehicleNo(), registration.getVehicleSubType()]).toEqual([
    former,
    former,
    '',
  ]);
});

test('the text that the driver is typing stays if something else changes', async () => {
  const { vm, registration, parent } = await openRegistration();
  await registration.setVehicleNo('V1', 'AB 1');
  vm.vehicleRegNo('CD');
  await registration.setDriverId('D1');
  // Only the driver has changed, so the unfinished plate "CD" stays although "AB 1" is registered.
  // A newly registered vehicle does replace it, as the next step shows.
  expect([vm.vehicleNo(), vm.vehicleRegNo(), vm.driverId()]).toEqual(['V1', 'CD', 'D1']);
  await registration.setVehicleNo('V2', 'EF 2');
  expect(vm.vehicleRegNo()).toBe('EF 2');
  expect(parent.onRegistrationChanged).toHaveBeenLastCalledWith(
    { vehicleNo: 'changed', vehicleRegNo: 'changed' },
    registration.getRegistration(),
  );
  for (const subscription of parent.subscriptions) subscription.dispose();
  await registration.setVehicleNo('V3', 'GH 3');
  // After the subscriptions are disposed, the registration moves on to "GH 3", but the field keeps
  // the last plate that it received.
  expect(vm.vehicleRegNo()).toBe('EF 2');
});

test('during a check, a late answer replaces the plate that it belongs to, but none that was typed later', async () => {
  const { vm, registration, backend, model } = await openRegistration();
  model.openCheck.isOpen.mockReturnValue(true);
  const enter = (plate: string) => {
    vm.vehicleRegNo(plate);
    vm.vehicleNo(plate);
  };
  /** Registers the vehicle whose number and plate are in the fields. The back-end answers with the given plate. */
  const register = (plate: string) => {
    const Result = { Vehicle: { No: `N ${plate}`, RegistrationNo: plate } };
    backend.prepare(REGISTER, { answer: { Result } });
    return vm.registerVehicleRegNo();
  };
  // The call is not awaited yet. It has already read the fields up to its first wait, so the
  // request belongs to "E-EE 4" and the plate typed below comes later.
  enter('E-EE 4');
  const registering = register('EEE4');
  vm.vehicleRegNo('E-EE 5');
  await registering;
  // The number was not touched meanwhile and takes the answer. The plate was, so the field keeps
  // "E-EE 5" while the registration has "EEE4".
  expect([vm.vehicleNo(), vm.vehicleRegNo(), registration.getVehicleRegNo()]).toEqual([
    'N EEE4',
    'E-EE 5',
    'EEE4',
  ]);

  // If the driver has typed nothing since, the answer replaces the plate, even if the same plate is entered again.
  for (const plate of ['E-EE 5', 'E-EE 5']) {
    enter(plate);
    await register('EEE5');
    expect([vm.vehicleNo(), vm.vehicleRegNo()]).toEqual(['N EEE5', 'EEE5']);
  }
});

type Opened = Awaited<ReturnType<typeof openRegistration>>;

/** Fills the fields like a page without a list, which uses the plate as number. */
const enterFields = (vm: Opened['vm'], plate: string) => {
  vm.vehicleRegNo(plate);
  vm.vehicleNo(plate);
};
/**
 * Returns a function that gets the page later, because the table rows are built before any page is
 * open. `choose` and `push` work in the same way.
 */
const enter =
  (plate: string) =>
  ({ vm }: Opened) => {
    enterFields(vm, plate);
    return vm.registerVehicleRegNo();
  };
const choose =
  (entry: object) =>
  ({ vm }: Opened) => {
    vm.selectedVehicle({ ...entry });
    return vm.registerVehicle();
  };
/** Registers a vehicle in the same way as the office does. */
const push =
  (items: object) =>
  ({ registration }: Opened) =>
    registration.change({ items });

const OWN = { No: '4711', RegistrationNo: 'E-EE 5', IdentificationNo: 'VIN5', Type: 'tank' };
/** The same vehicle, if the back-end has no number for it or has not answered yet. */
const UNNUMBERED = { ...OWN, No: OWN.RegistrationNo };

// `names` lists the expected number, plate, identification number and sub-type. Without an
// `answer`, the request fails, so the result has to come from what the device knows. For example,
// "F-FF 6" after "E-EE 5" loses "VIN5" and "tank", while "EEE5" is the same plate in another form
// and keeps them.
test.each<
  [what: string, known: object, register: (page: Opened) => Promise<void>, names: string[], answer?: object]
>([
  ['the same plate', OWN, enter('E-EE 5'), ['E-EE 5', 'E-EE 5', 'VIN5', 'tank']],
  ['an answer without plate', OWN, enter('E-EE 5'), ['4711', 'E-EE 5', 'VIN5', 'tank'], { No: '4711' }],
  ['the same plate in another form', OWN, enter('EEE5'), ['EEE5', 'EEE5', 'VIN5', 'tank']],
  ['the plate of another lorry', OWN, enter('F-FF 6'), ['F-FF 6', 'F-FF 6', '', '']],
  ['another lorry, no plate in answer', OWN, enter('F-FF 6'), ['4712', 'F-FF 6', '', ''], { No: '4712' }],
  ['the same lorry with its number', UNNUMBERED, choose(OWN), ['4711', 'E-EE 5', 'VIN5', 'tank']],
  ['a list entry without plate', OWN, choose({ No: '4712' }), ['4712', '', '', '']],
  ['a list entry after one without a number', UNNUMBERED, choose({ No: '4712' }), ['4712', '', '', '']],
  [
    'the number of another lorry, with the former plate',
    UNNUMBERED,
    ({ registration }) => registration.setRegistration('12', '', '4712', 'E-EE 5'),
    ['4712', '', '', ''],
  ],
  ['another number from the office', OWN, push({ vehicleNo: '4712' }), ['4712', '', '', '']],
  [
    'number and plate from the office',
    UNNUMBERED,
    push({ vehicleNo: '4711', vehicleRegNo: 'E-EE 5' }),
    ['4711', 'E-EE 5', 'VIN5', 'tank'],
  ],
  [
    'another number from the office, after a vehicle without one',
    UNNUMBERED,
    push({ vehicleNo: '4712' }),
    ['4712', '', '', ''],
  ],
  [
    'the plate as number from the office',
    OWN,
    push({ vehicleNo: 'E-EE 5' }),
    ['E-EE 5', 'E-EE 5', 'VIN5', 'tank'],
  ],
])('number, plate and details belong together: %s', async (_, known, register, names, answer) => {
  const page = await openRegistration();
  const { registration, backend, vm } = page;
  backend.prepare(REGISTER, { answer: { Result: { Vehicle: known } } });
  await registration.setVehicleNo('E-EE 5', 'E-EE 5');
  // Clearing drops the calls from the first registration, so only those caused by the step under
  // test are counted.
  const count = vi.spyOn(registration.geoModule, 'saveInitialPositionDistance').mockClear();
  backend.prepare(REGISTER, answer ? { answer: { Result: { Vehicle: answer } } } : { httpStatus: 503 });
  await register(page).catch(() => undefined);
  const { vehicleNo, vehicleRegNo, vehicleIdentNo, vehicleSubType } = registration.getVehicle();
  expect([vehicleNo, vehicleRegNo, vehicleIdentNo, vehicleSubType]).toEqual(names);
  expect([vm.vehicleNo(), vm.vehicleRegNo()]).toEqual([vehicleNo, vehicleRegNo]);
  // A remaining identification number means that the vehicle is still the same, so no new initial
  // distance may be saved. If it is empty, the vehicle has changed and exactly one is expected.
  expect(count, 'only another vehicle has another mileage').toHaveBeenCalledTimes(vehicleIdentNo ? 0 : 1);
});

test('the driver does not wait for a silent network, and the back-end gets the vehicle later', async () => {
  const { vm, registration, backend } = await openRegistration();
  const client = Container.get(WebServiceClient);
  const { transport } = client;
  let giveUp: ((answer: HttpAnswer) => void) | undefined;
  client.transport = () =>
    new Promise((resolve) => {
      giveUp = resolve;
    });
  enterFields(vm, 'F-FF 6');
  await vm.registerVehicleInTime(10);
  // `giveUp` is only set once the request has reached the transport. Until then the poll yields
  // undefined and goes on, so the request is certain to be pending before it is made to fail.
  await expect.poll(() => giveUp && registration.getVehicleNo()).toBe('F-FF 6');
  backend.requests.length = 0;
  // The working transport has to be back before the pending request fails, because the failure
  // triggers the resending.
  client.transport = transport;
  giveUp!({ outcome: 'error', readyState: 4, status: 0, statusText: '', response: null });
  const getVehicles = () => backend.requests.map(({ parameters }) => parameters.Reqdata?.Vehicle);
  // The array must match in length too, so exactly one request is expected after the failure.
  await expect.poll(getVehicles).toMatchObject([{ No: 'F-FF 6', RegistrationNo: 'F-FF 6' }]);
});

interface Page {
  mode: number;
  isChecked?: boolean;
  kind?: string;
  typed?: string;
  selected?: boolean;
  value?: string | number;
  key?: string;
}

test.each<[what: string, Page, allowed: boolean]>([
  ['one letter', { mode: 0, typed: 'a' }, false],
  ['one letter and a number', { mode: 0, typed: 'a', value: 7, isChecked: true }, true],
  ['a plate in lower case', { mode: 2, typed: ' ab 7 ', isChecked: true }, true],
  ['a text that fits two', { mode: 2, typed: 'twin', isChecked: true }, false],
  ['an unknown text', { mode: 22, typed: 'xy 1' }, true],
  ['an unknown text if only known vehicles are allowed', { mode: 22, typed: 'xy 1', isChecked: true }, false],
  ['a known plate of a trailer', { mode: 0, kind: 'TRAILER', value: 'AB 7', isChecked: true }, true],
  ['a plate as number', { mode: 0, kind: 'TRAILER', value: 'AB 7', key: 'No', isChecked: true }, false],
  ['a mode without a page', { mode: 1, typed: 'ab 7', selected: true }, false],
  ['a list without a choice', { mode: 20, typed: 'ab 7' }, false],
  ['a chosen vehicle', { mode: 20, selected: true }, true],
  ['a vehicle without a trailer', { mode: 20, selected: true, kind: 'TRAILER' }, false],
])('whether the page of the vehicle can be confirmed: %s', async (_, page, allowed) => {
  useMasterData({ checkVehicleMasterData: !!page.isChecked }, { vehicle: { logonMode: page.mode } });
  const { vm } = await openRegistration({ vehicles: [TANKER, ...TWINS] });
  vm.setVehicleForListView();
  vm.searchTextVehicle(page.typed);
  if (page.selected) vm.selectedVehicle(TANKER);
  // Undefined arguments are passed on as they are, so rows without `kind`, `value` or `key` also
  // cover the defaults. "AB 7" is accepted as a plate but not with the key "No", because the
  // tanker's number is "7".
  expect(vm.checkViewAllowVehicleRegistration(page.kind, page.value, page.key)).toBe(allowed);
});

test('a vehicle that the back-end does not know has to be confirmed, or is refused', async () => {
  useMasterData();
  const { vm, open, parent } = await openRegistration({ vehicles: [TANKER] });
  const ask = (page = vm) => [undefined, 7, '77'].map((no) => page.checkRegisterNewVehicle('TRUCK', no));
  // No number needs no confirmation, and the numeric 7 matches the text "7". Only the unknown "77"
  // has to be confirmed, and with checked master data the same question gives "notAllowed".
  expect(ask()).toEqual([false, false, true]);
  useMasterData({ checkVehicleMasterData: true });
  const checked = open();
  expect(checked.checkTrailerMasterData).toBe(true);
  expect(ask(checked)).toEqual([false, false, 'notAllowed']);
  expect(checked.selectedVehicle()).toBe(TANKER);

  vm.vehicleNo('77');
  // The vehicle arrives only through this request, and with a numeric `No`, which still has to
  // match the text "77" in the field.
  parent.software.requestVehicleMasterData.mockImplementationOnce(async () =>
    vm.mdVehicle.setData([{ No: 77 }]),
  );
  expect(await vm.checkMasterDataVehicle()).toBe(true);
});

test.each(['TRUCK', 'TRAILER'])(
  'a %s that the back-end has just sent appears in the open list',
  async (kind) => {
    const shown = { showMasterDataVehicleList: true, showMasterDataTrailerList: true };
    useMasterData({ checkVehicleMasterData: true }, { vehicle: shown, trailer: shown });
    const { vm } = await openRegistration({ vehicles: [TANKER] });
    vm.setVehicleForListView();
    vm.setTrailerForListView();
    vm.searchTextVehicle('xy 1');
    vm.searchTextTrailer('xy 1');
    expect(vm.checkRegisterNewVehicle(kind)).toBe('notAllowed');
    vm.mdVehicle.setData([TANKER, { No: '1', RegistrationNo: 'XY 1' }]);
    // The lists are not offered again and the text is not typed again, so the new entry has to
    // reach the open list through the changed master data alone.
    expect(vm.checkRegisterNewVehicle(kind)).toBe(false);
  },
);

test('the list is reduced to vehicles nearby, again after an interval, and complete after a reset', async () => {
  useMasterData(
    {},
    {
      vehicle: { logonMode: 20, reduceMasterDataList: { reduce: ['proximity'], intervalForGPRS: 5 } },
    },
  );
  const { vm, parent } = await openRegistration({ vehicles: [TANKER, ...TWINS] });
  const search = parent.software.requestVehicleIdsInProximity;
  const numbers = () => vm.viewVehicleList().map(({ No }) => No);
  vi.useFakeTimers();
  try {
    search.mockImplementation(async ([first]) => [first]);
    expect(vm.reduceMasterDataVehicleList()).toBe(true);
    await vi.advanceTimersByTimeAsync(0);
    expect(numbers()).toEqual(['7']);
    // Picks the second of the numbers passed in. The result "8" shows that the repeated search
    // starts from the complete list: from the reduced one, which only has "7", there would be no
    // second number.
    search.mockImplementation(async ([, second]) => [second]);
    await vi.advanceTimersByTimeAsync(5 * 60_000);
    expect(numbers()).toEqual(['8']);
    await vi.advanceTimersByTimeAsync(60 * 60_000);
    // A further hour brings no third search, so the search is repeated once after the interval of
    // five minutes and not periodically.
    expect(search).toHaveBeenCalledTimes(2);

    vm.searchVehicles();
    expect(vm.typeOfRadiusSearch()).toBe('gprs');
    vm.resetSearchVehicles();
    // The answer to this search comes too late.
    await vi.advanceTimersByTimeAsync(0);
    // The reset came before the answer. If the late answer were still applied, the list would
    // shrink to "8" again.
    expect([vm.typeOfRadiusSearch(), numbers()]).toEqual(['', ['7', '8', '9']]);
  } finally {
    // Runs even if an expectation fails. Otherwise the fake clock would stay in place after this
    // test.
    vi.useRealTimers();
  }
});
