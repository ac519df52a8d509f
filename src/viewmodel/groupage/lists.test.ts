// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { moment } from '../../core/date';
import type { Task } from '../../model/data/groupage/taskTypes';
import { taskLevels } from '../../model/data/taskLevel';
import type { GroupageVm } from '../groupageVm';
import { startTour } from './testing/startTour';

let vm: GroupageVm;
beforeEach(async () => {
  const tour = await startTour();
  vm = tour.openModule();
  await vm.getData('tra', [], taskLevels);
});
afterEach(() => {
  vi.useRealTimers();
});

const ids = (tasks: readonly Task[] = vm.data().tra()) =>
  tasks.map(({ taskRefId }) => taskRefId.replace('T4711-', '')).join(' ');

test('filters hide stops at once and again at intervals, until they are cleared', () => {
  vi.useFakeTimers();
  vm.setInvisibleFilter('tra', ({ taskRefId }, end) => taskRefId.endsWith(end), '-5', 0, true, 'pickups');
  expect([ids(), vm.data().job().length, vm.reducedVisibilityIndicator()]).toEqual(['1 2 3 4', 10, true]);
  vm.setInvisibleFilter('tra', ({ currentStatus }) => currentStatus.orderState > 1090, null, 2);
  vm.data().tra()[0]!.currentStatus.orderState = 1100;
  vi.advanceTimersByTime(119_000);
  expect(ids()).toBe('1 2 3 4');
  vi.advanceTimersByTime(1000);
  expect([ids(), vm.reducedVisibilityIndicator()]).toEqual(['2 3 4', true]);
  vm.clearInvisibleFilter('tra', 'pickups');
  expect([ids(), vm.reducedVisibilityIndicator()]).toEqual(['1 2 3 4 5', false]);
  vm.data().tra()[1]!.currentStatus.orderState = 1100;
  vi.advanceTimersByTime(120_000);
  expect(ids()).toBe('1 3 4 5');
  vm.clearInvisibleFilter('tra');
  expect([ids(), vi.getTimerCount()]).toEqual(['1 2 3 4 5', 0]);
});

test('unsaved entries survive updates and filters, together with the tasks above them', () => {
  const [entered, other] = vm.data().tra()[0]!.job();
  for (const job of [entered!, other!]) vm.setStatus(job, moment(), 'C50');
  other!.changed = false;
  vm._onDataUpdate();
  vm.setInvisibleFilter('tra', () => true);
  vm.setInvisibleFilter('job', () => true);
  const jobs = Array.from(vm.data().job(), ({ changed, currentStatus }) => [changed, currentStatus.value]);
  expect([ids(), jobs]).toEqual(['1', [[true, 'C50']]]);
});

test('a filter hides finished stops only after they are saved, even if there is an update meanwhile', async () => {
  await vm.beginProcessing();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  vm.setInvisibleFilter('tra', ({ currentStatus }) => currentStatus.value === 'ABF');
  const [first, second] = vm.data().tra();
  vm.setStatus(first!, moment(), 'ABF');
  vm.setStatus(second!.job()[0]!, moment(), 'C50');
  vi.advanceTimersByTime(1000);
  vm._onDataUpdate();
  vi.advanceTimersByTime(1000);
  const unsaved = Array.from(vm.data().job()).filter(({ changed }) => changed);
  expect([ids(), ids(unsaved)]).toEqual(['1 2 3 4 5', '2-1']);
  const saving = vm.saveData();
  vi.advanceTimersByTime(1000);
  expect(ids()).toBe('2 3 4 5');
  vi.useRealTimers();
  await saving;
  await vm.endProcessing();
  expect(vm.model.groupageCache._data.getIdMap().tra['T4711-1']?.currentStatus.value).toBe('ABF');
});

test('the sort order also applies to data that the module gets later', async () => {
  expect(vm.sortDataSet()).toBe(false);
  vm.setDataSetSortCriterias('tra', 'tra', '', 'positionNo', '', false, true);
  expect([vm.sortDataSet(), ids()]).toEqual([true, '5 4 3 2 1']);
  await vm.getData('tra', ['T4711-1', 'T4711-3'], taskLevels);
  expect(ids()).toBe('3 1');
});

test('an action on an unchecked entry applies to this entry alone', () => {
  const [first, second, third] = vm.data().traMatchCon();
  first!.meta.checked(true);
  third!.meta.checked(true);
  expect(ids(vm.getCheckedItems('traMatchCon', third))).toBe('1 3');
  expect(ids(vm.getCheckedItems('traMatchCon', second))).toBe('2');
  expect(ids(vm.getCheckedItems('traMatchCon'))).toBe('');
  vm.data().pro()[0]!.traMatchCon()[3]!.meta.checked(true);
  expect(ids(vm.getCheckedItems('proTraMatchCon'))).toBe('4');
});

test('stored stops are found by a checkpoint, and by the customer of a stop of the module', async () => {
  await vm.getData('tra', 'T4711-1', ['tra']);
  const find = async (filter: Parameters<GroupageVm['getDataSetForFilter']>[0]) =>
    ids((await vm.getDataSetForFilter(filter))?.tra() ?? []);
  expect(await find({ checkpoint: 'GROUPAGE_SERVICE_DELIVERY' })).toBe('1 2 3 4');
  expect(await find({ checkpoint: 'GROUPAGE_SERVICE_DELIVERY', stopAddressMatchcode: true })).toBe('1');
  expect(await vm.getDataSetForFilter({})).toBeUndefined();
});

test('tasks without a value are ignored when values are compared', () => {
  const [job] = vm.data().job();
  const compare = (value: unknown, all: boolean) =>
    vm.compareTaskValueForDataSet('currentStatus.processingAddress.id', value, 'job', all);
  expect([compare('A', true), compare('A', false)]).toEqual([true, false]);
  Object.assign(job!.currentStatus, { processingAddress: { id: 'A' } });
  expect([compare('A', true), compare('A', false), compare('B', true)]).toEqual([true, true, false]);
  expect(vm.compareTaskValueForDataSet('checkpoint', 'A', 'none', true)).toBe(false);
});
