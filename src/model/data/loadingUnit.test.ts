/*
 * Checks when a loading unit counts as changed, what its clones and copies take over, how its
 * display state remembers an edit during an update, and which units a set accepts. Each test
 * builds its own objects, so their order does not matter.
 */
import { expect, test } from 'vitest';
import { Image } from './image';
import { LoadingUnit, LoadingUnitMeta } from './loadingUnit';
import { LoadingUnitSet } from './loadingUnitSet';

const unit = (members: Partial<LoadingUnit>): LoadingUnit => Object.assign(new LoadingUnit(), members);

test('a loading unit is only marked as changed by values that the back-end needs', () => {
  const written = new LoadingUnit();
  written.currentState = 5;
  written.remark = 'dirty';
  expect(written.changed).toBe(false);
  written.currentStatus = 'PARKED';
  expect(written.changed).toBe(true);
});

test('the clone of a deleted unit is not deleted, but marked as changed, and has its own photos', () => {
  const source = unit({
    deleted: true,
    keyValuePairs: { photos: { type: 'imageList', value: [new Image()] } },
  });
  const clone = source.clone();
  expect([clone.deleted, clone.changed]).toEqual([false, true]);
  expect(clone.keyValuePairs.photos?.value[0]).not.toBe(source.keyValuePairs.photos?.value[0]);
});

test('a unit that copies another one without an owner keeps its own owner, and stays deleted', () => {
  const target = unit({ deleted: true, owner: { addr: null, branch: '12' } });
  // The other unit's `owner` is null, so `copyFrom` leaves branch 12 in place.
  target.copyFrom(unit({ equipmentId: '7' }));
  expect(target).toMatchObject({ equipmentId: '7', deleted: true, owner: { branch: '12' }, changed: false });
});

test('a unit remembers whether it was edited during an update', () => {
  const meta = new LoadingUnitMeta();
  meta.setUpdateInProgress(true);
  expect(meta.wasInProgressDuringUpdate()).toBe(false);
  // The first switch starts an edit during the update and sets the flag; the second ends the edit,
  // but does not clear it.
  meta.switchInProgress();
  meta.switchInProgress();
  // Returns early because the update is still running. Otherwise the flag would be taken from
  // `inProgress` again, which is now false.
  meta.setUpdateInProgress(true);
  expect(meta.wasInProgressDuringUpdate()).toBe(true);
  meta.setUpdateInProgress(false);
  meta.setUpdateInProgress(true);
  expect(meta.wasInProgressDuringUpdate()).toBe(false);
});

test('a set of loading units has each number once per checkpoint, the newest first', () => {
  const set = new LoadingUnitSet();
  const add = (equipmentId: string, checkpoint: string, truckType = '') =>
    set.addLoadingUnit(unit({ equipmentId, checkpoint, truckType }), checkpoint, truckType);
  add('', 'HUB');
  add('1', 'HUB', 'SWAP_BODY');
  // Without a type, the search matches a unit of any type, so the swap body with number 1 blocks
  // this one.
  add('1', 'HUB');
  add('1', 'DEPOT');
  // A different type that is given does not match the swap body, so number 1 is added a second
  // time at HUB.
  add('1', 'HUB', 'TRAILER');
  expect(set.loadingUnits().map(({ checkpoint, truckType }) => checkpoint + truckType)).toEqual([
    'HUBTRAILER',
    'DEPOT',
    'HUBSWAP_BODY',
  ]);
});
