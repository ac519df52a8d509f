// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { moment } from '../../core/date';
import type { Processing } from '../../model/data/task/processing';
import { SendState } from '../../model/repository/sendState';
import type { GroupageVm } from '../groupageVm';
import { faults } from '../testing/faults';
import { startTour } from './testing/startTour';

let tour: Awaited<ReturnType<typeof startTour>>;
beforeEach(async () => {
  tour = await startTour();
  // Comes after the start of the tour, so that calls recorded during the start do not count in a
  // test.
  vi.clearAllMocks();
});

/** Sets the status of a stop within the open processing. */
async function report(vm: GroupageVm, stop: string, value: string): Promise<void> {
  // `stop` is a key of the id map, such as `T4711-1`, so the module must have loaded that stop.
  // `saveData` then needs an open processing and rejects without one.
  vm.setStatus(vm.data().getIdMap().tra[stop]!, moment(), value);
  await vm.saveData();
}

/**
 * Loads the tours and their stops, but no jobs. A test that needs jobs has to load its data
 * itself.
 */
async function openModule(callParams = {}): Promise<GroupageVm> {
  const vm = tour.openModule(callParams);
  await vm.getData('tra', [], ['pro', 'tra']);
  return vm;
}

const faultsOfModules = () => faults().filter((text) => text?.startsWith('test: '));

const waiting = () => tour.model.repository.getProcessingsBySendState(SendState.SEND_STATE_TO_BE_SENT);
/**
 * Reads from the repository and not from the data of a module, so it shows what has really been
 * stored, even after the module has ended.
 */
const storedValue = async (stop: string) => {
  const { tra } = (await tour.model.repository.loadGroupageData('tra')).getIdMap();
  return tra[stop]!.currentStatus.value;
};

test('the work of a module is sent with the processing of the module that has opened it', async () => {
  const [outer, sent] = [await openModule(), vi.spyOn(tour.model.workTransmission, 'enqueue')];
  await outer.beginProcessing();
  const inner = await openModule({ processingRef: outer.processingRef });
  // The reference to the outer processing is no longer among the call parameters once the module
  // is open.
  expect(inner.baseVm.callParams).toEqual({});
  await inner.beginProcessing();
  await report(inner, 'T4711-1', 'ANK');
  inner.data().tra()[0]!.meta.newlyCreated(true);
  await inner.endProcessing();
  // The mark set before the end is still there, so ending the inner processing does not reset what
  // the module noted on its tasks.
  expect(inner.data().tra()[0]!.meta.newlyCreated()).toBe(true);
  // The inner module lets go of the processing, but nothing is queued for sending yet. The outer
  // module already sees the new status and queues the work once, with its own end.
  expect([inner.processingRef, sent.mock.calls.length]).toEqual([undefined, 0]);
  expect(outer.data().tra()[0]!.currentStatus.value).toBe('ANK');
  await outer.endProcessing();
  expect(sent).toHaveBeenCalledOnce();
  expect(await storedValue('T4711-1')).toBe('ANK');
  sent.mockRestore();
});

test('a nested processing can be aborted alone', async () => {
  const vm = await openModule();
  vm.registerForUpdate();
  await vm.beginProcessing();
  const top = vm.processingRef;
  await report(vm, 'T4711-1', 'ANK');
  await vm.beginChildProcessing();
  // The nested processing points to the one around it. Aborting it drops only `C50`: the stop
  // falls back to `ANK`, which was saved in the outer processing before.
  expect([vm.processingRef?.parentPrcRef, vm.processingRef?.notInUse]).toEqual([top, true]);
  await report(vm, 'T4711-1', 'C50');
  await vm.abortChildProcessing();
  expect([vm.processingRef, vm.topProcessingRef]).toEqual([top, undefined]);
  expect(vm.data().tra()[0]!.currentStatus.value).toBe('ANK');
  await vm.endProcessing();
  expect(await storedValue('T4711-1')).toBe('ANK');
});

test('a forgotten processing is ended when the next one begins, and aborted when the module ends', async () => {
  const vm = await openModule();
  await vm.beginProcessing();
  const forgotten = vm.processingRef;
  await report(vm, 'T4711-1', 'ANK');
  await vm.beginProcessing();
  expect(forgotten!.isValid()).toBe(false);
  await report(vm, 'T4711-2', 'ANK');
  await vm.beginChildProcessing();
  // Both references are kept because the module is destroyed next. `destroy` is not awaited, so
  // the test polls until neither processing is valid.
  const open = [vm.processingRef, vm.topProcessingRef];
  vm.destroy();
  await vi.waitFor(() => expect(open.some((processing) => processing!.isValid())).toBe(false));
  expect(faultsOfModules()).toEqual([
    'test: Another processing begins before endProcessing',
    'test: Detected unfinished processing with missing endProcessing',
  ]);
  // The first stop keeps `ANK`, as its processing was ended by the second `beginProcessing`. The
  // second stop is back at `ADD`, as its processing was aborted with the module.
  expect([await storedValue('T4711-1'), await storedValue('T4711-2')]).toEqual(['ANK', 'ADD']);
});

test('a processing is ended once, even by two calls, and the next one waits for that', async () => {
  const vm = await openModule();
  await vm.beginProcessing();
  const end = vi.spyOn(tour.model, 'endProcessing');
  // The three calls start without waiting for each other. The model may still be asked only once
  // to end the processing, and the new one must begin without a fault about a missing end.
  const ends = [vm.endProcessing(), vm.endProcessing(), vm.beginProcessing()];
  await Promise.all(ends);
  expect([end.mock.calls.length, faultsOfModules(), vm.processingRef?.isValid()]).toEqual([1, [], true]);
  end.mockRestore();
  await vm.abortProcessing();
});

test('a module that ends while its processing is being ended loses no entries', async () => {
  const vm = await openModule();
  await vm.beginProcessing();
  await vm.beginChildProcessing();
  await report(vm, 'T4711-1', 'ANK');
  // Deliberately not awaited, so that the module is destroyed in the middle of the end. The end
  // must win over the abort that `destroy` otherwise brings: `ANK` is stored and no unfinished
  // processing is reported.
  const end = vm.endProcessing();
  vm.destroy();
  await end;
  await vi.waitFor(async () => expect(await storedValue('T4711-1')).toBe('ANK'));
  expect(faultsOfModules()).toEqual([]);
});

test('operations that need an open processing reject without one', async () => {
  const vm = await openModule();
  // The calls are wrapped in functions so that each starts only when its turn comes, and its
  // rejection is caught by the expectation.
  for (const work of [
    () => vm.saveData(),
    () => vm.pauseProcessing(),
    () => vm.continueProcessing(['T4711-1']),
    () => vm.disableResumeProcessing(),
    () => vm.inheritStatus('tra', 'ANK'),
    () => vm.followStatus('tra', 'job'),
  ])
    await expect(work()).rejects.toThrow('No processing is open');
  // Unlike the operations above, ending and aborting are allowed without an open processing. They
  // do nothing that would leave a processing waiting to be sent.
  await vm.endProcessing();
  await vm.abortProcessing();
  expect(await waiting()).toEqual([]);
});

test('a module continues a processing from before a restart, and then begins its own', async () => {
  const first = await openModule();
  await first.beginProcessing(false, false, { step: 2 });
  const resumed = { prcRef: first.processingRef as Processing };
  const vm = await openModule({ resumeProcessingRef: resumed });
  await vm.beginProcessing();
  // The first `beginProcessing` takes up the given processing, also for the data of the module.
  // The reference serves only once: after the end, the next call makes a new processing.
  expect([vm.processingRef, vm.data().processingRef]).toEqual([resumed.prcRef, resumed.prcRef]);
  await vm.endProcessing();
  await vm.beginProcessing();
  expect(vm.processingRef).not.toBe(resumed.prcRef);
  await vm.abortProcessing();

  // The list of resumable processings does not change while the app is running.
  const other = await openModule();
  await other.beginProcessing(false, false, { step: 3 });
  const ending = { prcRef: other.processingRef as Processing };
  await other.endProcessing(false, false, false, null, false);
  // For both references the end has already been called, though a caller may still pass them.
  // `beginProcessing` must then provide a processing in which a status can be saved and ended as
  // usual.
  for (const resumeProcessingRef of [ending, resumed]) {
    const later = await openModule({ resumeProcessingRef });
    await later.beginProcessing();
    await report(later, 'T4711-1', 'ANK');
    await later.endProcessing();
  }
  expect(await storedValue('T4711-1')).toBe('ANK');
});

test('a task and the one above it are open again after the back-end has cancelled the status', async () => {
  const vm = await openModule();
  await vm.beginProcessing();
  await report(vm, 'T4711-1', 'C50');
  const request = {
    ...{ level: 'tra' as const, taskIds: ['T4711-1'] },
    ...{ proTaskRefId: 'T4711', proRefId: 'RT4711' },
  };
  const ask = vi.spyOn(tour.model, 'requestCancelGroupageServiceStatus');
  const [stop] = vm.data().tra();
  // First the request fails: the error reaches the caller and the stop keeps `C50`. Only after the
  // second, successful request do the stop and its tour change to `ACP`, and the end of the
  // processing stores that.
  ask.mockRejectedValueOnce(new Error('Already invoiced'));
  await expect(vm.requestCancelGroupageServiceStatus(stop!, request)).rejects.toThrow('Already invoiced');
  expect(stop!.currentStatus.value).toBe('C50');
  ask.mockResolvedValueOnce();
  await vm.requestCancelGroupageServiceStatus(stop!, request);
  for (const task of [stop!, vm.data().pro()[0]!])
    expect(task.currentStatus).toMatchObject({ value: 'ACP', orderState: 1005, groupFlags: ['INTERNAL'] });
  ask.mockRestore();
  await vm.endProcessing();
  expect(await storedValue('T4711-1')).toBe('ACP');
});

test('a stop is deleted with all tasks below it', async () => {
  const vm = tour.openModule();
  await vm.getData('tra', ['T4711-1', 'T4711-2'], ['pro', 'tra', 'job']);
  await vm.deleteItem(vm.data().tra()[0]!);
  // The jobs of the deleted stop are gone with it; the three that remain belong to `T4711-2`.
  expect([vm.data().tra().getIds(), vm.data().job().length]).toEqual([['T4711-2'], 3]);
  await vm.deleteDataForCheckpoint('GROUPAGE_SERVICE_DELIVERY');
  expect(vm.data().getItemCount()).toBe(1);
  // `T4711-5` was not among the stops this module loaded, and it stays in the cache shared through
  // the model.
  expect(tour.model.groupageCache._data.tra().getIds()).toEqual(['T4711-5']);
});
