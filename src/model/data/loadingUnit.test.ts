import { expect, test } from 'vitest';
import { Image } from './image';
import { LoadingUnit, LoadingUnitMeta } from './loadingUnit';
import { LoadingUnitSet } from './loadingUnitSet';

const unit = (members: Partial<LoadingUnit>): LoadingUnit => Object.assign(new LoadingUnit(), members);

test('what the back-end must learn marks the unit as changed', () => {
  const written = new LoadingUnit();
  written.currentState = 5;
  written.remark = 'dirty';
  expect(written.changed).toBe(false);
  written.currentStatus = 'PARKED';
  expect(written.changed).toBe(true);
});

test('the clone of a deleted unit is not deleted, keeps the mark of change, and has photos of its own', () => {
  const source = unit({
    deleted: true,
    keyValuePairs: { photos: { type: 'imageList', value: [new Image()] } },
  });
  const clone = source.clone();
  expect([clone.deleted, clone.changed]).toEqual([false, true]);
  expect(clone.keyValuePairs.photos?.value[0]).not.toBe(source.keyValuePairs.photos?.value[0]);
});

test('a unit keeps its owner and its own deletion when it takes over another one', () => {
  const target = unit({ deleted: true, owner: { addr: null, branch: '12' } });
  target.copyFrom(unit({ equipmentId: '7' }));
  expect(target).toMatchObject({ equipmentId: '7', deleted: true, owner: { branch: '12' }, changed: false });
});

test('a unit that is edited at any time of an update is known afterwards', () => {
  const meta = new LoadingUnitMeta();
  meta.setUpdateInProgress(true);
  expect(meta.wasInProgressDuringUpdate()).toBe(false);
  meta.switchInProgress();
  meta.switchInProgress();
  meta.setUpdateInProgress(true);
  expect(meta.wasInProgressDuringUpdate()).toBe(true);
  meta.setUpdateInProgress(false);
  meta.setUpdateInProgress(true);
  expect(meta.wasInProgressDuringUpdate()).toBe(false);
});

test('a set holds each number once per checkpoint, the newest first', () => {
  const set = new LoadingUnitSet();
  const add = (equipmentId: string, checkpoint: string, truckType = '') =>
    set.addLoadingUnit(unit({ equipmentId, checkpoint, truckType }), checkpoint, truckType);
  add('', 'HUB');
  add('1', 'HUB', 'SWAP_BODY');
  add('1', 'HUB');
  add('1', 'DEPOT');
  add('1', 'HUB', 'TRAILER');
  expect(set.loadingUnits().map(({ checkpoint, truckType }) => checkpoint + truckType)).toEqual([
    'HUBTRAILER',
    'DEPOT',
    'HUBSWAP_BODY',
  ]);
});
