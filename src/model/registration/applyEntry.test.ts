/*
 * Checks applyEntry on records built in memory: what it returns for the request to the back-end,
 * and what it leaves in the record. The helper register fills a record with items, and enter
 * compiles the expressions of the current settings before it applies an entry to that record.
 * Temporary settings must therefore be in place before enter is called. Since the record is
 * changed in place, several tests apply one entry after another to the same record and check each
 * step.
 */
import { afterEach, expect, test } from 'vitest';
import { Container } from '../../core/dependencyInjection';
import { MdSettings } from '../../masterData/mdSettings';
import { Driver } from '../data/driver';
import { Registration } from '../data/registrationRecord';
import { RegistrationType, VehicleLogon } from '../utils/appConstants';
import { type AppliedEntry, applyEntry, type Entry } from './applyEntry';
import { DerivedValues } from './derivedValues';
import { type ChangeMap, type Items, writeItem } from './registrationItems';

const settings = Container.get(MdSettings);
// The settings object is shared by all tests here, so an expression left in it would change the
// values that later tests enter.
afterEach(() => settings.revertTemporarySettings());

const { DRAVIK, DRIVER, MANUALLY, MASTER_DATA, SERVER_PUSH } = RegistrationType;

/** Returns the record of a device with these registered items. */
function register(items: Partial<Items> = {}, vehicleType = ''): Registration {
  const record = new Registration();
  // The items come after the default device number, so a case can override it, as the first row
  // below does with an empty one.
  for (const [name, value] of Object.entries({ deviceId: '1', ...items }))
    writeItem(record, name as keyof Items, value);
  // Set after the items, so that it holds whatever the writing of a vehicle number does to the
  // vehicle.
  record.vehicle.registrationType = vehicleType;
  return record;
}

/**
 * Changes the given record and returns what was applied. An entry without items enters none, which
 * leaves only its other members, such as force, to have an effect.
 */
function enter(
  record: Registration,
  entry: Partial<Entry>,
  logonMode: number = VehicleLogon.BOTH_DRAVIK_DIALOG,
) {
  const derived = new DerivedValues(record, settings);
  derived.compile();
  return applyEntry(record, { items: {}, ...entry }, derived, logonMode);
}

// Null or an empty text removes an item, while undefined leaves it alone, as with the user 'u'.
// When V1 becomes V2 and the plate is still R1, the plate counts as that of the former vehicle and
// is unregistered, unless force names it. A vehicle that is replaced is not listed as removed.
test.for<[Partial<Items>, Partial<Entry>, ChangeMap, isRegistered: boolean, AppliedEntry['removed']]>([
  [{ deviceId: '' }, { items: { deviceId: ' 7 ' } }, { deviceId: 'changed' }, true, {}],
  [{}, { items: { tourNo: '5' } }, { tourNo: 'registered' }, false, {}],
  [{}, { force: true }, {}, true, {}],
  [{ driverNo: '1' }, { items: { driverNo: '2' } }, { driverNo: 'changed' }, true, {}],
  [{ driverNo: '1' }, { items: { driverNo: null } }, { driverNo: 'unregistered' }, false, { driverNo: '1' }],
  [{ driverNo: '1', user: 'u' }, { items: { driverNo: '1', user: undefined } }, {}, false, {}],
  [
    { vehicleNo: 'V1', vehicleRegNo: 'R1' },
    { items: { vehicleNo: 'V2', vehicleRegNo: 'R1' } },
    { vehicleNo: 'changed', vehicleRegNo: 'unregistered' },
    true,
    {},
  ],
  [
    { vehicleNo: 'V1', vehicleRegNo: 'R1' },
    { items: { vehicleNo: 'V2' }, force: 'vehicleRegNo' },
    { vehicleNo: 'changed' },
    true,
    {},
  ],
  [
    { vehicleNo: 'R1', vehicleRegNo: 'R1' },
    { items: { vehicleNo: '', vehicleRegNo: 'R1' } },
    { vehicleNo: 'unregistered', vehicleRegNo: 'unregistered' },
    false,
    { vehicleNo: 'R1' },
  ],
  [
    { vehicleNo: 'V1', vehicleRegNo: 'R1' },
    { items: { vehicleNo: '', vehicleRegNo: '' } },
    { vehicleNo: 'unregistered', vehicleRegNo: 'unregistered' },
    false,
    { vehicleNo: 'V1', vehicleRegNo: 'R1' },
  ],
])('a device with %j applies %j', ([items, entry, changes, isRegistered, removed]) => {
  // toEqual ignores members that are undefined, but an additional change with a value fails the
  // case.
  expect(enter(register(items), entry)).toEqual({ changes, isRegistered, removed });
});

test('a new driver, vehicle or subcontractor gets no details of the former one', () => {
  const record = register({ driverNo: '1', vehicleNo: 'V1', subcontractor: 'S1' }, MANUALLY);
  Object.assign(record.driver, { driverName1: 'One', driverCardNo: 'C1', preferredLanguage: 'de' });
  Object.assign(record.vehicle, { vehicleIdentNo: 'I1', vehicleSubType: 'tank', vehicleExternalNo: 5 });
  record.subcontractor.name = 'One';
  const signature = { signerName: '', signerType: 'EMPLOYEE', signatureData: 'drawn' };
  enter(record, {
    items: { driverNo: '2', vehicleNo: 'V2', subcontractor: 'S2' },
    driver: { registrationType: MANUALLY, signature },
    vehicle: { vehicleSubType: 'box' },
  });
  // Comparing with a new Driver proves that name, card and language are back at their defaults,
  // not just different.
  expect(record.driver).toEqual(
    Object.assign(new Driver(), { driverNo: '2', registrationType: MANUALLY, signature }),
  );
  // The subtype 'box' comes from the entry, so details that are entered together with a new number
  // must survive the clearing of the old ones.
  expect(record.vehicle).toMatchObject({ vehicleIdentNo: '', vehicleSubType: 'box', vehicleExternalNo: 0 });
  expect(record.subcontractor.name).toBe('');
});

// Mode and type together decide whether the entered number is taken as it is, goes through the
// expression, or is refused so that V1 and R1 stay. An empty plate means that the new number was
// taken without one.
test.for<[mode: keyof typeof VehicleLogon, type: string, vehicleNo: string, plate: string]>([
  ['BOTH_DRAVIK_DIALOG', MANUALLY, 'V2', 'R2'],
  ['BOTH_DRAVIK_DIALOG', SERVER_PUSH, 'V2', ''],
  ['DRAVIK_GPS', DRIVER, 'V2', ''],
  ['CONFIG', MANUALLY, 'V2!', 'R2!!'],
  ['DIALOG', MASTER_DATA, 'V2', 'R2'],
  ['DIALOG', SERVER_PUSH, 'V1', 'R1'],
  ['DRAVIK', DRAVIK, 'V2', 'R2'],
  ['DRAVIK', MANUALLY, 'V1', 'R1'],
  ['DRAVIK', '', 'V2', 'R2'],
  ['HYBRID_DRAVIK', DRIVER, 'V2!', 'R2!!'],
  ['HYBRID_DRAVIK', DRAVIK, 'V2', 'R2'],
  ['HYBRID_DRAVIK', '', 'V1', 'R1'],
])(
  'in mode %s a vehicle of type "%s" is registered as %s with the plate "%s"',
  ([mode, registrationType, vehicleNo, vehicleRegNo]) => {
    // Each run adds one mark, which makes runs countable: 'V2!' went through the expression once,
    // 'R2!!' twice, the second time on the result of the first.
    const expression = "fromDialogInput + '!'";
    settings.setTemporarySettings({
      core: { registration: { vehicleNo: expression, vehicleRegNo: expression } },
    });
    const record = register({ vehicleNo: 'V1', vehicleRegNo: 'R1' });
    enter(
      record,
      { items: { vehicleNo: 'V2', vehicleRegNo: 'R2' }, vehicle: { registrationType } },
      VehicleLogon[mode],
    );
    expect(record.vehicle).toMatchObject({ vehicleNo, vehicleRegNo });
  },
);

test('expressions of the settings can use the registration type of the vehicle', () => {
  const vehicleNo = "vehicle.registrationType === 'd' ? 'D' + fromDialogInput : null";
  settings.setTemporarySettings({ core: { registration: { vehicleNo } } });
  const record = register({ vehicleNo: 'V1' }, MANUALLY);
  // The record starts with another type, so 'DV2' results only if the type of the entry is in the
  // record before the expression runs.
  const entry = { items: { vehicleNo: 'V2' }, vehicle: { registrationType: DRIVER } };
  enter(record, entry, VehicleLogon.CONFIG);
  expect(record.vehicle.vehicleNo).toBe('DV2');
});

test('the addressee is derived from tour and branch, and sent to the back-end', () => {
  const record = register({ branch: 'B1' });
  const started = enter(record, { items: { tourNo: 'T1' } });
  // A tour without a branch caused no registration in the table above. Here branch B1 and tour T1
  // give the addressee 'BB1_TT1', and that makes it one.
  expect(started.changes).toEqual({ tourNo: 'registered', comObj: 'registered', hubComObj: 'registered' });
  expect([started.isRegistered, record.comObj.comId]).toEqual([true, 'BB1_TT1']);

  // Marks the addressee, to show that a new tour changes its id but keeps its other state.
  record.comObj.active = true;
  expect(enter(record, { items: { tourNo: 'T2' } }).changes.comObj).toBe('changed');
  expect(record.comObj.active).toBe(true);
  const ended = enter(record, { items: { tourNo: '' } });
  // The branch is still there, but without a tour there is no addressee. The removed one carries
  // the id it had last, with T2.
  expect(ended).toMatchObject({ isRegistered: false, removed: { comObj: { comId: 'BB1_TT2' } } });
});

test('an expression that fails changes nothing, and an invalid one leaves the former one in use', () => {
  const setExpressions = (registration: object) => settings.setTemporarySettings({ core: { registration } });
  const record = register();
  // One instance serves all steps, because it has to remember the last expression that could be
  // compiled.
  const derived = new DerivedValues(record, settings);
  const enterBranch = (branch: string) => {
    derived.compile();
    applyEntry(record, { items: { branch } }, derived, 0);
    return record.branch;
  };
  // The expression for the addressee fails when it runs, which must not keep the branch from
  // becoming 'B'.
  setExpressions({ branch: 'fromDialogInput.toUpperCase()', comObj: 'missing.tourNo' });
  expect(enterBranch('b')).toBe('B');
  // This cannot be compiled, so the upper-case expression stays in use and 'c' becomes 'C'.
  setExpressions({ branch: '(' });
  expect(enterBranch('c')).toBe('C');
  // This compiles but fails when it runs, so it does replace the former expression, and the text
  // is taken as entered.
  setExpressions({ branch: 'missing.branch' });
  expect(enterBranch('d')).toBe('d');
  // A result of null also leaves the entered text, trimmed.
  setExpressions({ branch: 'null' });
  expect(enterBranch(' e ')).toBe('e');
});

test('every request includes the vehicle name from the box, but changed settings alone cause no request', () => {
  const record = register({ vehicleNo: 'V1' }, DRAVIK);
  record.vehicle.vehicleSymbolicName = 'Red one';
  const named = { vehicleSymbolicName: 'changed' };
  // Nothing is entered, yet the name alone causes a request. With isRepeated it no longer does,
  // unless force is set as well.
  expect(enter(record, {})).toMatchObject({ isRegistered: true, changes: named });
  expect(enter(record, { isRepeated: true })).toMatchObject({ isRegistered: false, changes: {} });
  expect(enter(record, { isRepeated: true, force: true })).toMatchObject({ changes: named });
});
