/*
 * Saves registrations, drivers and vehicles through a repository and checks what comes back, which
 * rows they get and which rows stay as they were. Before each test a new plugin and repository are
 * made and co-drivers are switched on. `load` starts a second repository on the same plugin and
 * puts it into the shared variable, so the result is built from stored rows and not from the saved
 * record, and later calls in the test go to the new repository.
 */
import { beforeEach, expect, test } from 'vitest';
import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import { moment } from '../../core/date';
import { setObjectValue } from '../../core/objectPath';
import type { SQLitePlugin } from '../../device/sqlite/plugin';
import { ComObject } from '../data/comObject';
import { Driver } from '../data/driver';
import { Registration } from '../data/registrationRecord';
import { TachoArchiveInstruction } from '../data/tachoArchiveInstruction';
import { TachoArchiveLog } from '../data/tachoArchiveLog';
import type { ColumnFields } from './columnFields';
import { driverFields, registrationFields, vehicleFields } from './mapping/registrationColumns';
import type { Repository } from './repository';
import { sql } from './sql';
import { startRepository } from './testing/startRepository';

let plugin: SQLitePlugin;
let repository: Repository;

/**
 * `saveRegistration` reads this setting at each call. With 'no' the co-driver gets neither a row
 * in md_driver nor a reference in the registration.
 */
function useCoDriver(enable: 'no' | 'optional') {
  repository.mdSettings.setTemporarySettings({ core: { registration: { coDriver: { enable } } } });
}

function register(driver: Partial<Driver>, more: Partial<Registration> = {}): Registration {
  const registration = Object.assign(new Registration(), more);
  Object.assign(registration.driver, driver);
  return registration;
}

/** Fills each field with its own name. */
function fill(record: object, fields: ColumnFields): void {
  // As the values differ from field to field, a column that is mapped to the wrong field shows up
  // in the comparison.
  for (const field of Object.values(fields)) setObjectValue(record, field, field);
}

/**
 * JSON drops undefined values and turns a moment into its ISO text, so two records are compared by
 * their data alone.
 */
const content = (registration: Registration) => JSON.parse(JSON.stringify(registration));

/** Loads the registration as the next start of the app does. */
async function load(): Promise<Registration> {
  repository = await startRepository(plugin);
  return repository.loadRegistration();
}

beforeEach(async () => {
  plugin = createSqlitePlugin();
  repository = await startRepository(plugin);
  useCoDriver('optional');
});

test('a registration survives a restart with its drivers, its vehicle and all other parts', async () => {
  const instruction = Object.assign(new TachoArchiveInstruction(), {
    hash: 'h',
    timestamp: '2024-05-17T08:30:00.000Z',
  });
  const saved = new Registration();
  fill(saved, registrationFields);
  fill(saved.driver, driverFields);
  fill(saved.vehicle, vehicleFields);
  Object.assign(saved, { deviceId: '12', tourNo: '4711', comObj: new ComObject({ tourNo: '4711' }) });
  Object.assign(saved.driver, {
    driverNo: '7',
    driverName1: "O'Neill",
    preferredLanguage: 'de',
    driverLicenseCheck: { severity: 'OK', appointment: moment('2025-01-01T00:00:00.000Z') },
    tachoArchiveLog: Object.assign(new TachoArchiveLog(), { instructionList: [instruction] }),
  });
  saved.coDriver.driverNo = '8';
  saved.registrationAddInfo.driver.phone = '0123';
  Object.assign(saved.vehicle, { vehicleExternalNo: 5, fleets: [{ no: '1' }] });
  await repository.saveRegistration(saved);
  // The save has also changed `saved` itself: the vehicle type is now 'truck' and the row ids are
  // set. So the record is compared as it is after the call.
  expect(content(await load())).toEqual(content(saved));

  Object.assign(saved, { tourNo: '4712', comObj: new ComObject() });
  await repository.updateSavedRegistration(saved);
  const loaded = await load();
  expect(content(loaded)).toEqual(content(saved));
  // The comparison of JSON texts cannot see classes, so the class of the nested instruction is
  // checked separately.
  expect(loaded.driver.tachoArchiveLog?.instructionList[0]).toBeInstanceOf(TachoArchiveInstruction);
  // Only `saveRegistration` writes the presets. The update to tour '4712' therefore leaves '4711'
  // here.
  expect(await repository.loadPersistantData('lastTourNo')).toBe('4711');
  expect(await repository.loadPersistantData('lastDriverNoForPreset')).toBe('7');
});

// The test stores rows 1 to 3 first. Number '2' wins over card 'C1' and gives row 2. Number '3' is
// unknown, so row 4 is added, although row 1 has the same card. Without a number, 'C1' leads to
// row 1. The card 'null' is compared as NULL, so it does not even match row 3, which holds this
// text, and the id stays 0.
test.for<[what: string, driver: Partial<Driver>, row: number | undefined]>([
  ['a known number', { driverNo: '2', driverCardNo: 'C1' }, 2],
  ['a new number with the card of the driver before', { driverNo: '3', driverCardNo: 'C1' }, 4],
  ['a card without a number', { driverCardNo: 'C1' }, 1],
  ['an unread card', { driverCardNo: 'null' }, 0],
  ['neither number nor card', {}, 0],
])('a driver is found by number, or else by card: %s', async ([, driver, row]) => {
  await repository.write(
    ...[
      { driver_no: '1', driver_card_no: 'C1' },
      { driver_no: '2', driver_card_no: '' },
      { driver_no: '', driver_card_no: 'null' },
    ].map((columns) => repository.qb.insertIntoTable('md_driver', columns)),
  );
  const registration = register(driver);
  await repository.saveRegistration(registration);
  expect(registration.driver.dbId).toBe(row);
  // Drivers without a number show the one of the row that was found: '1' for row 1, or an empty
  // text if there is no row.
  expect((await load()).driver).toMatchObject({ dbId: row, driverNo: driver.driverNo ?? (row ? '1' : '') });
});

test('the registration that was saved last is active, and known drivers and vehicles get no second row', async () => {
  const registrations = ['1', '2', '1'].map((driverNo) => register({ driverNo }, { tourNo: driverNo }));
  // The saves are started without waiting for each other. Drivers '1', '2', '1' need two rows, and
  // the three vehicles have equal key columns, so they share one.
  await Promise.all(registrations.map((registration) => repository.saveRegistration(registration)));
  expect(registrations.map(({ dbId, driver, vehicle }) => [dbId, driver.dbId, vehicle.dbId])).toEqual([
    [1, 1, 1],
    [2, 2, 1],
    [3, 1, 1],
  ]);
  expect(await repository.select(sql`SELECT id FROM registration WHERE active = 1`)).toEqual([{ id: 3 }]);

  const [registration] = registrations;
  // The record still has id 1 while its new row 4 is being written. The update is meant for row 4,
  // which it finds by `active = 1`; a search by the record's id would change row 1.
  const saving = repository.saveRegistration(registration);
  registration.tourNo = 'changed meanwhile';
  await repository.updateSavedRegistration(registration);
  await saving;
  expect(await load()).toMatchObject({ dbId: 4, tourNo: 'changed meanwhile' });
});

test('a registration of an earlier version gets empty texts, and no device number instead of 0', async () => {
  // Columns that are not named here stay NULL, and loading has to turn them into the defaults of a
  // new record.
  await repository.write(
    sql`INSERT INTO md_driver (driver_no) VALUES ('1')`,
    sql`INSERT INTO registration (deviceid, md_driver_id, active) VALUES ('0', 1, 1)`,
  );
  const expected = register({ driverNo: '1', dbId: 1 }, { dbId: 1 });
  expect(content(await load())).toEqual(content(expected));
});

test('no co-driver is stored if the settings do not allow co-drivers', async () => {
  useCoDriver('no');
  const registration = register({ driverNo: '1' });
  registration.coDriver.driverNo = '2';
  await repository.saveRegistration(registration);
  expect((await load()).coDriver).toEqual(new Driver());
});

test('the data of a driver change only the row of this driver', async () => {
  const stored = [
    ['1', 'C1'],
    ['2', 'C2'],
    ['', ''],
    ['', 'null'],
  ];
  await repository.write(
    ...stored.map(([driver_no, driver_card_no]) =>
      repository.qb.insertIntoTable('md_driver', { driver_no, driver_card_no }),
    ),
  );
  // The name 'X' is a marker: the first three updates must match no row, so it must not appear in
  // the result.
  const update = (driver: Partial<Driver>) =>
    repository.updateMdDriverData(Object.assign(new Driver(), { driverName1: 'X' }, driver));
  // Outside the box types the number decides. It is empty here, so neither the card 'C2' nor the
  // rows with an empty number match.
  await update({ driverCardNo: 'C2' });
  // Type 't' is matched by card only. The number '2' does not count, and the empty card matches
  // nothing.
  await update({ registrationType: 't', driverNo: '2' });
  await update({ registrationType: 't', driverNo: '2', driverCardNo: 'null' });
  // Matched by number, so row 1 gets the new card 'C9'.
  await update({ driverNo: '1', driverCardNo: 'C9', driverName1: 'One' });
  // Matched by card, so row 2 changes its number from '2' to '5'.
  await update({ registrationType: 'tgps', driverNo: '5', driverCardNo: 'C2', driverName1: 'Two' });
  const rows = await repository.select(sql`SELECT driver_no, driver_card_no, driver_name_1 FROM md_driver`);
  expect(rows.map((row) => Object.values(row))).toEqual([
    ['1', 'C9', 'One'],
    ['5', 'C2', 'Two'],
    ['', '', null],
    ['', 'null', null],
  ]);
});
