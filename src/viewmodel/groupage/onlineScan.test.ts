// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { moment } from '../../core/date';
import type { Task } from '../../model/data/groupage/taskTypes';
import { Image } from '../../model/data/image';
import { taskLevels } from '../../model/data/taskLevel';
import type { GroupageVm } from '../groupageVm';
import { startTour } from './testing/startTour';

/**
 * Tests requests that are sent to the back-end at once, and what their answers change in the
 * module's tasks. Spies replace the methods of `model` that would send something, so a test checks
 * either the records given to a spy or the tasks after a prepared answer. Before each test, two
 * stops are loaded, which makes 1 tour, 2 stops, 6 consignments and 32 packages. The last test
 * needs no spy, because it only corrects times within a processing.
 */
let model: Awaited<ReturnType<typeof startTour>>['model'];
let vm: GroupageVm;
beforeEach(async () => {
  // Puts the real methods back, so that no prepared answer is left over from the test before.
  vi.restoreAllMocks();
  const tour = await startTour();
  model = tour.model;
  vm = tour.openModule();
  await vm.getData('tra', ['T4711-1', 'T4711-2'], taskLevels);
});

test('a handed over item is reported once, and again only if that has failed', async () => {
  const send = vi.spyOn(model, 'requestDoItemTransaction').mockRejectedValueOnce(new Error('full'));
  // This answer applies once the single rejection above has been used up.
  send.mockResolvedValue();
  // The marks are kept in these entries, so all three calls must get the same object. Item 8 is
  // already marked and must never be sent.
  const transfer = {
    items: [{ item: '7' }, { item: '8', send: true }],
    source: { type: 'branch', no: '12' },
    destination: { type: 'driver', no: 'D1' },
  };
  await expect(vm.sendItemTransaction(transfer, 'KEY')).rejects.toThrow('full');
  await vm.sendItemTransaction(transfer, 'KEY');
  await vm.sendItemTransaction(transfer, 'KEY');
  // The first request fails and takes back the mark of item 7, the second one succeeds, and the
  // third call finds no open item and sends nothing.
  expect(send).toHaveBeenCalledTimes(2);
  expect(send.mock.lastCall![0]).toMatchObject([
    {
      source: { branch: { no: '12' } },
      destination: { driver: { no: 'D1' } },
      item: { no: '7', type: 'KEY' },
    },
  ]);
});

test('the active entry can be sent alone, with the tasks above and below it', async () => {
  const send = vi.spyOn(model, 'sendOnlineStatus').mockResolvedValue();
  // Returns the number of sent tasks on each level, from the tour down to the packages.
  const sent = async (active: Task | undefined, isAlone = true) => {
    vm.setActiveEntry(active);
    await vm.setStatusOnline(isAlone);
    const [set] = send.mock.lastCall![0][0]!.status;
    return taskLevels.map((level) => set!.getDataForLevel(level).length).join(' ');
  };
  const [job] = vm.data().job();
  const all = '1 2 6 32';
  // Everything is sent if the restriction is off, if there is no active entry, or if the active
  // entry is the tour, which has all tasks below it anyway.
  expect([await sent(job, false), await sent(undefined), await sent(vm.data().pro()[0])]).toEqual([
    all,
    all,
    all,
  ]);
  // The consignment goes with its tour, its stop and its 8 packages, the package only with the
  // three tasks above it, and the stop with its 3 consignments and their 18 packages.
  expect([await sent(job), await sent(job!.unit()[0]), await sent(vm.data().tra()[0])]).toEqual([
    ...['1 1 1 8', '1 1 1 1', '1 1 3 18'],
  ]);
});

test('new packages are sent together with the statuses, and contain the ids of their consignment', async () => {
  const send = vi.spyOn(model, 'addItemAndSetStatusOnline').mockResolvedValue();
  const [job] = vm.data().job();
  await vm.beginProcessing(false, true);
  await vm.registerNewItem('uni', 'X1', job);
  await vm.addItemAndSetStatusOnline({ interface: 'OrderData' }, false);
  const [[record], options] = send.mock.lastCall!;
  expect(options).toEqual({ interface: 'OrderData' });
  const { tasks } = record!;
  // Planned tasks are left out because their target does not have the value REG. The consignment
  // is not in the set either, so the package has to name it by its ids.
  expect([tasks.getItemCount(), tasks.uni()[0]!.target.refIdLabel]).toEqual([1, 'X1']);
  expect(tasks.uni()[0]).toMatchObject({ parent_taskRefId: job!.taskRefId, parent_refId: job!.refId });
  await vm.endProcessing();
});

test('pictures from a search replace those of an earlier search, but not the photos of the driver', async () => {
  const picture = (content: string, contentType: string, markingList: Image['markingList'] = []) =>
    Object.assign(new Image(), { content, contentType, markingList });
  const found = [picture('new', 'UNITSEARCH', [{ X: 1, Y: 1, Radius: 1 }])];
  const search = vi.spyOn(model, 'requestUnitSearch');
  // The second search finds nothing. It must leave the pictures of the first one in place.
  search.mockResolvedValueOnce({ resultCode: 'OK', imageList: found });
  search.mockResolvedValueOnce({ resultCode: 'NOT_FOUND', imageList: [] });
  const [unit] = vm.data().uni();
  unit!.currentStatus.image = [picture('photo', 'DAMAGE'), picture('old', 'UNITSEARCH')];
  const search1 = () => vm.requestUnitSearch(unit!, 'P');
  // The array awaits one search after the other, so the prepared answers are used in this order.
  expect([await search1(), await search1()]).toEqual(['OK', 'NOT_FOUND']);
  // The old search picture is gone and the photo stays in front. The new content comes from
  // `markImages`, which only runs for pictures with markings.
  expect(unit!.currentStatus.image.map(({ content }) => content)).toEqual(['photo', 'marked new']);
});

test("pictures that arrive after an update are added to the module's new copy of the package", async () => {
  const found = [Object.assign(new Image(), { content: 'new', contentType: 'UNITSEARCH' })];
  // The update arrives while the request is running, so the `unit` of the caller is no longer the
  // one that the module shows.
  vi.spyOn(model, 'requestUnitSearch').mockImplementation(async () => {
    vm._onDataUpdate();
    return { resultCode: 'OK', imageList: found };
  });
  const [unit] = vm.data().uni();
  await vm.requestUnitSearch(unit!, 'P');
  expect(vm.data().uni()[0]!.currentStatus.image).toEqual(found);
});

test('packages without a group get the label of the group to which they belong', async () => {
  const [first, second, third] = vm.data().uni();
  // This package is in the answer too, but it already has a group, which must not be replaced.
  second!.target.masterRefIdLabel = 'M0';
  const elements = [first!, second!].map(({ target }) => target.refIdLabel);
  const ask = vi.spyOn(model, 'requestMasterUnitElements').mockResolvedValue(elements);
  await expect(vm.requestMasterUnitElements('M1')).rejects.toThrow('No processing');
  // The missing processing has to be noticed before the request, since the answer could not be
  // stored.
  expect(ask).not.toHaveBeenCalled();
  await vm.beginProcessing();
  expect(await vm.requestMasterUnitElements('M1')).toBe(true);
  const groups = [first, second, third].map((unit) => unit!.currentStatus.masterElement?.refIdLabel);
  expect(groups).toEqual(['M1', undefined, undefined]);
  // Only the package that got the label is saved. The second one counts for the result `true`, but
  // is not changed.
  expect(Object.keys(vm.processingRef!.tasks)).toEqual([first!.taskRefId]);
  ask.mockResolvedValue([]);
  expect(await vm.requestMasterUnitElements('M2')).toBe(false);
  await vm.abortProcessing();
});

test('a corrected time applies to stops and consignments, and to their arrivals', async () => {
  const [stop, other] = vm.data().tra();
  // No time has been corrected yet, so the call must do nothing, even without a processing.
  await vm.changeStatusTime();
  await vm.beginProcessing();
  const time = moment('2026-12-23T08:15:00');
  // Only the first stop gets a finish and an arrival. The second one shows that a correction does
  // not create times that were missing.
  stop!.currentStatus.done = moment();
  vm.addDateTimeToStatus(stop!, 'ARRIVAL', moment());
  vm.setStatusTime(time);
  vm.statusTimeChanged(true);
  await vm.changeStatusTime();
  const { done, datetime } = stop!.currentStatus;
  const times = [datetime, done, stop!.currentStatus.getDateTime('ARRIVAL')?.datetime];
  expect(times.every((each) => each?.isSame(time))).toBe(true);
  expect([other!.currentStatus.done, other!.currentStatus.getDateTime('ARRIVAL')]).toEqual([null, null]);
  // The call clears the flag and saves 2 stops and 6 consignments, but none of the 32 packages.
  expect([vm.statusTimeChanged(), Object.keys(vm.processingRef!.tasks).length]).toEqual([false, 2 + 6]);
  vm.statusDate('');
  // The flag was cleared by the previous call. Without it, the time would not be looked at.
  vm.statusTimeChanged(true);
  await expect(vm.changeStatusTime()).rejects.toThrow('No status time');
  await vm.abortProcessing();
});
