// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { moment } from '../../core/date';
import { Container } from '../../core/dependencyInjection';
import { elapsedTime } from '../../core/time';
import type { GroupageSet } from '../../model/data/groupage/groupageSet';
import { taskLevels } from '../../model/data/taskLevel';
import { WebServiceClient } from '../../model/webservice/client';
import type { GroupageVm } from '../groupageVm';
import { startTour } from './testing/startTour';

let tour: Awaited<ReturnType<typeof startTour>>;
let vm: GroupageVm;
// Each test starts from a module that holds only stop T4711-1, with the levels "pro" and "tra", so
// a replaced, extended or untouched set can be told apart by its stops.
beforeEach(async () => {
  tour = await startTour();
  vm = tour.openModule();
  await vm.getData('tra', 'T4711-1', ['pro', 'tra']);
});

const stopsOf = (set: GroupageSet) => set.tra().getIds().join(' ');

/** Returns an answer of the back-end, as the model returns it. */
const answer = (stops: string[], levels: readonly string[] = taskLevels) =>
  tour.model.getGroupageDataForTasks('tra', stops, stops.length > 0 ? levels : []);

test("an answer replaces the module's data or is added to them, and is still there after an update", async () => {
  // Only the model's request is replaced, so `_requestTimed` and `_applyAnswer` still run.
  const ask = vi.spyOn(tour.model, 'requestDataByRefId');
  vm.registerForUpdate();
  const request = (stops: string[], append: boolean) => {
    ask.mockResolvedValue(answer(stops));
    return vm.requestDataByRefId(true, 'tra', 'R', 'GROUPAGE_SERVICE_DELIVERY', append);
  };
  // Without stops or other items, `_applyAnswer` takes neither branch: it returns 0 and T4711-1
  // stays.
  expect(await request([], false)).toBe(0);
  expect(stopsOf(vm.data())).toBe('T4711-1');
  await request(['T4711-2'], false);
  expect(stopsOf(vm.data())).toBe('T4711-2');
  // Appending hands only the stop ids and levels to `_appendData`, not the answer itself.
  await request(['T4711-3'], true);
  expect(stopsOf(vm.data())).toBe('T4711-2 T4711-3');
  tour.model.groupageCache.dispatchDataUpdate();
  expect(stopsOf(vm.data())).toBe('T4711-2 T4711-3');
  ask.mockRestore();
});

test('the next request asks for changes since this one, by the clock of the back-end', async () => {
  const { backendClock } = Container.get(WebServiceClient);
  // The back-end's clock is set one hour behind, so a time taken from the device's clock would be
  // later than `askedAt` and fail the check.
  const DateTime = moment().subtract(1, 'hour').toISOString();
  backendClock.update({ ResponseData: { StatusName: 'OK', ServerData: { DateTime } } });
  let askedAt = moment();
  vi.spyOn(tour.model, 'requestDataByRefIdLabelsAndState').mockImplementationOnce(async () => {
    askedAt = backendClock.at(elapsedTime());
    // The delay separates sending from answering. A time taken after the answer would be about 10
    // ms too late, and `isAfter` would notice it.
    await new Promise((resolve) => setTimeout(resolve, 10));
    return answer(['T4711-2']);
  });
  const found = await vm.requestDataByRefIdLabelsAndState(
    true,
    'tra',
    'tra',
    'L',
    'GROUPAGE_SERVICE_DELIVERY',
    false,
    null,
    false,
    false,
    true,
  );
  // The last argument is `answerOnly`, so the answer is returned while the module keeps its own
  // stop.
  expect([stopsOf(found), stopsOf(vm.data())]).toEqual(['T4711-2', 'T4711-1']);
  const time = moment(await tour.model.loadPersistantData('lastRequestTimeTour'));
  // `diff` drops fractions of a second, so the stored time may be slightly earlier than `askedAt`,
  // but not later.
  expect([time.isAfter(askedAt), time.diff(askedAt, 'seconds')]).toEqual([false, 0]);
});

test('a return order is completed by its label, with its status', async () => {
  // The spy sits on the web service, below the model, so the swap of label and status is checked
  // through both layers.
  const complete = vi.spyOn(tour.model.webService, 'completeRetourOrder').mockResolvedValueOnce(answer([]));
  await vm.completeRetourOrder(true, 'L', 'S', { branch: '1' } as never);
  expect(complete).toHaveBeenCalledWith('S', 'L', { branch: '1' });
});

test("an inventory can be added to the module's data, without its packages", async () => {
  vi.spyOn(tour.model, 'requestInventoryByRefIdLabel').mockResolvedValueOnce(answer(['T4711-2']));
  await vm.requestInventoryByRefIdLabel(true, 'L', true, true);
  const [first, second] = vm.data().tra();
  // The first stop has no jobs because `beforeEach` did not load that level. The second brings its
  // three jobs, but "unit" is not among the merged levels.
  expect([first!.job().length, second!.job().length, second!.unit().length]).toEqual([0, 3, 0]);
  expect([...second!.pro()]).toEqual([...vm.data().pro()]);
});

test("a request for the whole tour replaces the module's data, even if the answer is empty", async () => {
  // Unlike `_applyAnswer`, `requestData` passes the answer straight to `setData`, so an empty one
  // clears T4711-1.
  vi.spyOn(tour.model, 'requestGroupageServerData').mockResolvedValueOnce(answer([]));
  expect(await vm.requestData(true, false)).toBe(0);
  expect(vm.data().getItemCount()).toBe(0);
});
