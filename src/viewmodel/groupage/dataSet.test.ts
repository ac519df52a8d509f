// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { moment } from '../../core/date';
import type { GroupageSet } from '../../model/data/groupage/groupageSet';
import { taskLevels } from '../../model/data/taskLevel';
import { Meta } from '../groupageVm';
import { startTour } from './testing/startTour';

let tour: Awaited<ReturnType<typeof startTour>>;
// The tests delete tasks from the stored tours, so each starts with a new one.
beforeEach(async () => {
  tour = await startTour();
});

const cacheOf = ({ model }: typeof tour) => model.groupageCache;

test('every entry that a page shows has its own display state, even if it is added later', async () => {
  const vm = tour.openModule();
  await vm.getData('tra', 'T4711-1', ['pro', 'tra']);
  const [stop] = vm.data().tra();
  stop!.meta.checked(true);
  // Setting the same set again changes nothing and returns its count: one tour and one stop.
  expect(vm.setData(vm.data())).toBe(2);
  // The result counts the whole set after appending: 41 tasks. T4711-1 was there before and is not
  // counted twice.
  expect(await vm.appendData('tra', ['T4711-1', 'T4711-2'], taskLevels)).toBe(1 + 2 + 6 + 32);
  const set = vm.data();
  const entries: { meta?: unknown }[] = [];
  // Groups of stops and consignments are shown as entries too, so they need display states as
  // well.
  for (const list of [set.pro, set.tra, set.job, set.uni, set.traMatchCon, set.masterRefCon])
    entries.push(...list());
  expect(entries.every(({ meta }) => meta instanceof Meta)).toBe(true);
  expect(stop!.meta.checked()).toBe(true);
});

test('folded entries stay folded after an update, and the active entry stays active', async () => {
  const onDataUpdate = vi.fn();
  const vm = tour.openModule({}, { onDataUpdate });
  vm.registerForUpdate();
  await vm.getData('tra', [], taskLevels);
  const before = vm.data();
  const [job] = before.job();
  before.pro()[0]!.meta.extended(false);
  before.tra()[0]!.meta.extended(false);
  vm.activeData(job);
  cacheOf(tour).dispatchDataUpdate();
  const after = vm.data();
  expect(onDataUpdate).toHaveBeenCalledExactlyOnceWith(after, before);
  // An update builds a new set. The display state is handed on for tours and groups of stops, not
  // for a single stop, which therefore starts as extended again.
  expect([after.pro()[0]!.meta.extended(), after.tra()[0]!.meta.extended()]).toEqual([false, true]);
  // The active entry is replaced by the task with the same id in the new set, which is another
  // object.
  expect(vm.activeData()).toBe(after.getIdMap().job[job!.taskRefId]);
  expect(vm.activeData()).not.toBe(job);

  const [, match] = after.pro()[0]!.traMatchCon();
  vm.activeData(match);
  cacheOf(tour).dispatchDataUpdate();
  expect(vm.activeData()).toBe(vm.data().pro()[0]!.traMatchCon()[1]);
  // The new data lack the stops of the active group. Without a successor, `activeData` is left as
  // it is and still holds the old group.
  await vm.getData('tra', 'T4711-1');
  expect((vm.activeData() as typeof match)?.[0]?.taskRefId).toBe('T4711-2');
});

test('a module reads deleted tasks only by their ids', async () => {
  const vm = tour.openModule();
  cacheOf(tour).markTasksAsDeleted({ tra: ['T4711-2'] }, moment());
  const read = async (ids: string | string[]) => (await vm.getDataSet('tra', ids, ['tra'])).tra().getIds();
  // An empty list counts as no ids, so the deleted stop is left out; naming its id includes it.
  expect(await read([])).toEqual(['T4711-1', 'T4711-3', 'T4711-4', 'T4711-5']);
  expect(await read('T4711-2')).toEqual(['T4711-2']);
  // `getDataSet` fills a set of its own, so the module's data stay empty.
  expect(vm.data().getItemCount()).toBe(0);
});

test('an update repeats all reads of a module, and keeps data that did not come from the stored tours', async () => {
  const vm = tour.openModule();
  vm.registerForUpdate();
  const idsOf = (set: GroupageSet) => [...set.tra().getIds(), ...set.job().getIds()].join(' ');
  const answer = cacheOf(tour).getData(['pro', 'tra'], 'tra', { tra: { taskRefId: 'T4711-1' } });
  // `setData` records no read. The first `appendData` therefore remembers these tasks as given,
  // and an update copies them instead of reading them again.
  vm.setData(answer);
  const deliveries = { checkpoint: { level: 'tra' as const, list: 'GROUPAGE_SERVICE_DELIVERY' } };
  await vm.appendData('tra', ['T4711-4', 'T4711-5'], ['tra', 'job'], false, deliveries);
  const before = idsOf(vm.data());
  // T4711-5 is missing because the checkpoint filter excludes it. The update must repeat the read
  // with this filter.
  expect(before).toBe('T4711-1 T4711-4 T4711-4-1 T4711-4-2');
  cacheOf(tour).deleteDataTasks({ job: ['T4711-4-1'] });
  cacheOf(tour).dispatchDataUpdate();
  expect(idsOf(vm.data())).toBe('T4711-1 T4711-4 T4711-4-2');

  // After the reset there are no given tasks, so the update replaces the data by the first read
  // instead of appending to a kept part.
  vm.resetData();
  await vm.appendData('tra', ['T4711-4', 'T4711-5'], ['tra'], false, deliveries);
  cacheOf(tour).dispatchDataUpdate();
  expect(idsOf(vm.data())).toBe('T4711-4');
});

test('hidden tasks stay hidden when the module gets other data', async () => {
  const vm = tour.openModule();
  // The function returns true for stops to hide, so T4711-1 alone remains, with its three
  // consignments.
  const func = ({ taskRefId }: { taskRefId: string }) => taskRefId !== 'T4711-1';
  vm._invisibleFilterFunc.tra = { others: { func } };
  await vm.getData('tra', [], ['pro', 'tra', 'job']);
  expect([vm.data().tra().length, vm.data().job().length]).toEqual([1, 3]);
});

test('a module that has ended no longer follows updates', async () => {
  const vm = tour.openModule();
  vm.registerForUpdate();
  await vm.getData('tra', [], ['tra']);
  const set = vm.data();
  vm.destroy();
  cacheOf(tour).dispatchDataUpdate();
  // The update after `destroy` must neither replace the set nor leave it subscribed in the cache.
  expect(vm.data()).toBe(set);
  expect(cacheOf(tour).getSubscribedDataSets()).toEqual([]);
});
