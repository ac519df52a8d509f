/*
 * Tests how loading units and miscellaneous items are stored, filtered, sent and deleted. Much of
 * it concerns the send state: an entry made on the device stays unsent until exactly that entry is
 * marked as sent, and a state from the back-end must not overwrite it before. Units and items
 * follow the same rules here, so several tests run the same steps on both.
 */
import { beforeEach, expect, test } from 'vitest';
import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import { moment } from '../../core/date';
import type { SQLitePlugin } from '../../device/sqlite/plugin';
import { Address } from '../data/address';
import { Image } from '../data/image';
import { LoadingUnit } from '../data/loadingUnit';
import type { LoadingUnitSet } from '../data/loadingUnitSet';
import { MiscItem } from '../data/miscItem';
import { StateSummary } from '../data/trackedObject';
import type { Repository } from './repository';
import { sql } from './sql';
import { startRepository } from './testing/startRepository';

/**
 * Each test gets a new plugin and so an empty database. The plugin is kept so that a test can
 * start a second repository on the same data.
 */
let plugin: SQLitePlugin;
let repository: Repository;

beforeEach(async () => {
  plugin = createSqlitePlugin();
  repository = await startRepository(plugin);
});

/**
 * All units share this time unless a test sets another. For entries of one unit with equal times,
 * `loadLoadingUnits` takes the one with the higher row id.
 */
const time = moment('2024-05-17T08:30:00.000Z');
const summary = Object.assign(new StateSummary(), { state: 3, counter: 2 });
const photo = Object.assign(new Image(), { id: 'i', content: 'data:image/jpeg;base64,AA==', datetime: time });
const photos = { photos: { type: 'imageList', value: [photo] } };

const createUnit = (equipmentId: string, more: Partial<LoadingUnit> = {}) =>
  Object.assign(new LoadingUnit(), { equipmentId, dateTime: time }, more);

/** Returns the members of a record without `changed`, which is set even by reading it from the database. */
const content = (record: object) => ({ ...JSON.parse(JSON.stringify(record)), changed: undefined });
const numbers = (set: LoadingUnitSet) => set.loadingUnits().map(({ equipmentId }) => equipmentId);
const loadNumbers = async (...filter: Parameters<Repository['loadLoadingUnits']>) =>
  numbers(await repository.loadLoadingUnits(...filter));

test('loading units and miscellaneous items survive a restart unchanged', async () => {
  const addr = Object.assign(new Address(), { id: '7', name1: "Müller's" });
  const unit = createUnit('U1', {
    ...{ addr, addrId: '7', owner: { addr, branch: 'B' }, truckType: 'SWAP_BODY', remark: 'dirty' },
    ...{ currentStatus: 'PARKED', currentState: 5, currentStatusValidTime: time, action: 'WASH' },
    sealList: [{ id: 's', status: 'OK' }],
    equipmentList: [{ no: '1', quantity: 2, status: 'OK', type: 'BELT' }],
    ...{ taskIdsPro: ['P1'], taskIdsJob: ['J1'], images: [photo], stateSummaryList: [summary] },
    ...{ keyValuePairs: photos, addInfoKeyValuePairs: photos, resetKeyValuePairs: true, subType: 'C' },
  });
  unit.geoPos.coord.latitude = 48.4;
  unit.origin.driver.driverNo = '4711';
  const item = Object.assign(new MiscItem(), {
    ...{
      ident: 'I1',
      itemType: 'KEY',
      branch: 'B',
      active: false,
      sortId: '3',
      flags: ['A'],
      dateTime: time,
    },
    ...{ addressGroups: [{ id: '1', name: 'N', label: 'L' }], stateSummaryList: [summary] },
  });
  await repository.saveLoadingUnit(unit);
  await repository.saveMiscItem(item);

  // The second repository has to read everything from the database, since it shares only the
  // plugin with the first.
  repository = await startRepository(plugin);
  const [loaded] = (await repository.loadLoadingUnits('INVENTORY_HUB')).loadingUnits();
  expect(content(loaded)).toEqual(content(unit));
  // `content` compares JSON, where a time and its text look the same. This line checks that the
  // time is a moment again, also inside the nested photo.
  expect([loaded.currentStatusValidTime, loaded.keyValuePairs]).toEqual([time, photos]);
  const [loadedItem] = await repository.loadMiscItems(['KEY']);
  expect(content(loadedItem)).toEqual(content(item));
  expect(await repository.loadMiscItems(['BOX'])).toEqual([]);
});

test('units are found by checkpoint, address, type and task id, each number once', async () => {
  await repository.saveLoadingUnit(createUnit('U1', { addrId: '7', truckType: 'A', taskIdsJob: ['12'] }));
  await repository.saveLoadingUnit(createUnit('U2', { addrId: '8', truckType: 'B', taskIdsJob: ['1', '2'] }));
  // This entry has another address than the first one of U2, so both rows are kept.
  await repository.saveLoadingUnit(createUnit('U2', { remark: 'second' }));
  await repository.saveLoadingUnit(createUnit(''));
  await repository.saveLoadingUnit(createUnit('U3', { checkpoint: 'NEUTRAL' }));
  // The address '0' and empty lists do not filter. U2 appears once despite its two rows, while the
  // unit without a number and the one at the other checkpoint are missing.
  expect(await loadNumbers('INVENTORY_HUB', '0', [], [])).toEqual(['U2', 'U1']);
  expect(await loadNumbers('INVENTORY_HUB', '7')).toEqual(['U1']);
  // Only the first entry of U2 has type 'B'. It is found because the filter runs before the latest
  // entry is chosen.
  expect(await loadNumbers('INVENTORY_HUB', null, ['B', 'C'])).toEqual(['U2']);
  // Task ids are compared as a whole, so '1' does not find U1 with its task '12'.
  expect(await loadNumbers('INVENTORY_HUB', null, null, ['1'])).toEqual(['U2']);
});

test('a unit that is saved again, while its row is added or after it was read for sending, is one row to be sent', async () => {
  const unit = createUnit('U1');
  // The first save is not awaited, so the next two are requested before the unit has the id of its
  // row. They must still end up in the same row.
  const saves = [repository.saveLoadingUnit(unit)];
  for (const remark of ['second', 'third'])
    saves.push(repository.saveLoadingUnit(Object.assign(unit, { remark })));
  // The columns are read when `saveLoadingUnit` is called, so a later change of the object is not
  // stored.
  unit.remark = 'not saved';
  await Promise.all(saves);
  expect(await repository.select(sql`SELECT id, remark FROM loading_unit`)).toEqual([
    { id: unit.dbId, remark: 'third' },
  ]);

  await repository.saveLoadingUnit(createUnit('U2'));
  // The back-end already knows this state, so U3 is missing from the unsent units.
  await repository.saveLoadingUnit(createUnit('U3'), true);
  const unsent = await repository.loadUnsentLoadingUnits();
  expect(numbers(unsent)).toEqual(['U1', 'U2']);
  // U1 changes after the unsent units were read. Marking that older copy as sent must not cover
  // the new photo, so U1 stays unsent while U2 is done.
  await repository.saveLoadingUnit(Object.assign(unit, { images: [photo] }));
  await repository.updateLoadingUnitSendState(unsent);
  expect(numbers(await repository.loadUnsentLoadingUnits())).toEqual(['U1']);

  const item = Object.assign(new MiscItem(), { ident: 'I1' });
  await repository.saveMiscItem(item);
  const items = await repository.loadUnsentMiscItems();
  await repository.saveMiscItem(Object.assign(item, { currentStatus: 'OUT' }));
  await repository.updateMiscItemsSendState(items);
  expect(await repository.loadUnsentMiscItems()).toMatchObject([{ currentStatus: 'OUT' }]);
  // Nothing has changed since this read, so now the item counts as sent.
  await repository.updateMiscItemsSendState(await repository.loadUnsentMiscItems());
  expect(await repository.loadUnsentMiscItems()).toEqual([]);
});

test('an older state from the back-end does not replace an entry that is still to be sent', async () => {
  const [unit, item] = [createUnit('U1'), Object.assign(new MiscItem(), { ident: 'I1' })];
  // Both records start as known to the back-end, so nothing is waiting to be sent.
  await repository.saveLoadingUnit(unit, true);
  await repository.saveMiscItem(item, true);
  // Another screen has its own copies.
  const [sameUnit] = (await repository.loadLoadingUnits('INVENTORY_HUB')).loadingUnits();
  const [sameItem] = await repository.loadMiscItems();
  await repository.saveLoadingUnit(Object.assign(sameUnit, { currentStatus: 'GIVEN' }));
  await repository.saveMiscItem(Object.assign(sameItem, { currentStatus: 'GIVEN' }));
  // In the first round 'GIVEN' is still unsent, so 'TAKEN' is ignored. The end of that round marks
  // 'GIVEN' as sent, so in the second round 'BACK' is stored and nothing is left to send.
  for (const currentStatus of ['TAKEN', 'BACK']) {
    await repository.saveLoadingUnit(Object.assign(unit, { currentStatus }), true);
    await repository.saveMiscItem(Object.assign(item, { currentStatus }), true);
    const unsent = await repository.loadUnsentLoadingUnits();
    const unsentItems = await repository.loadUnsentMiscItems();
    const expected = currentStatus === 'TAKEN' ? [{ currentStatus: 'GIVEN' }] : [];
    expect([unsent.loadingUnits(), unsentItems]).toMatchObject([expected, expected]);
    await repository.updateLoadingUnitSendState(unsent);
    await repository.updateMiscItemsSendState(unsentItems);
  }
  expect((await repository.loadLoadingUnits('INVENTORY_HUB')).loadingUnits()).toMatchObject([
    { currentStatus: 'BACK' },
  ]);
});

test('a unit or an item without a number is deleted alone', async () => {
  const nameless = createUnit('');
  const item = new MiscItem();
  await repository.saveLoadingUnit(nameless);
  await repository.saveMiscItem(item);
  for (const id of ['1', '2', '3']) {
    await repository.saveLoadingUnit(createUnit(id, { addrId: id }));
    await repository.saveMiscItem(Object.assign(new MiscItem(), { ident: id }));
  }
  // Without a number the unit is found by its row id. Matching the empty number instead could hit
  // other nameless units.
  await repository.deleteLoadingUnits('INVENTORY_HUB', null, nameless);
  // This new object has no row id, so its number selects the row. The next call deletes by
  // address, which leaves only unit '3'.
  await repository.deleteLoadingUnits('INVENTORY_HUB', null, createUnit('1'));
  await repository.deleteLoadingUnits('INVENTORY_HUB', '2');
  expect(await repository.select(sql`SELECT equipment_id FROM loading_unit`)).toEqual([
    { equipment_id: '3' },
  ]);
  await repository.deleteMiscItems('INVENTORY_HUB', item);
  await repository.deleteMiscItems(null, Object.assign(new MiscItem(), { ident: '1' }));
  expect((await repository.loadMiscItems()).map(({ ident }) => ident)).toEqual(['2', '3']);
  // Without arguments there is no condition, so all units are deleted.
  await repository.deleteLoadingUnits();
  await repository.deleteMiscItems('INVENTORY_HUB');
  expect([await loadNumbers('INVENTORY_HUB'), await repository.loadMiscItems()]).toEqual([[], []]);
});
