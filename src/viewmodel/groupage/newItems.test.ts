// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { Address } from '../../model/data/address';
import type { Task } from '../../model/data/groupage/taskTypes';
import { PositionInfo } from '../../model/data/positionInfo';
import { Unit } from '../../model/data/task/unit';
import { taskLevels } from '../../model/data/taskLevel';
import { SendState } from '../../model/repository/sendState';
import { itemRegistration } from '../../settings/builders/itemRegistration';
import type { GroupageVm } from '../groupageVm';
import { faults } from '../testing/faults';
import { startTour } from './testing/startTour';

/**
 * Tests how goods that nobody planned become tasks of a tour, from the verdict on a scanned label
 * to the stored task. Before each test, the first stop of a tour is loaded with its consignments
 * and packages. A test that registers something opens a processing first, because new tasks are
 * stored within one. Some tests then look at the result through a second module or the repository,
 * which tells stored tasks from tasks that only the first module holds.
 */
const PICKUP = 'GROUPAGE_SERVICE_PICKUP';
/**
 * The shape of a scanned barcode. Expressions in the settings read the label from it as
 * `barcode.output.id`.
 */
const scan = (id: string) => ({ valid: true, dataType: 'unit', output: { id } });

let tour: Awaited<ReturnType<typeof startTour>>;
let vm: GroupageVm;
beforeEach(async () => {
  vi.clearAllMocks();
  tour = await startTour();
  vm = tour.openModule();
  await vm.getData('tra', 'T4711-1', taskLevels);
});

const labels = (tasks: readonly (Task | undefined)[]) => tasks.map((task) => task?.target.refIdLabel);

test('an unknown package is added to its consignment, and removed if the processing is aborted', async () => {
  const job = vm.data().job()[0]!;
  const { length } = job.unit();
  // Without a processing, the call fails before it creates a task, so `length` is still the right
  // base for the counts below.
  await expect(vm.registerNewItem('uni', 'X1', job)).rejects.toThrow('No processing');
  await vm.beginProcessing();
  const requests = ['X1', 'X2'].map((refIdLabel) => ({ level: 'uni' as const, refIdLabel, parent: job }));
  // The third request asks for a consignment below a consignment. No level lies between the two,
  // so nothing is created and the result has two tasks instead of three.
  const tasks = await vm.registerNewItems([...requests, { level: 'job', parent: job }]);
  expect(labels(tasks)).toEqual(['X1', 'X2']);
  // The returned tasks have to be those in the module's data, not the copies in the temporary set.
  // Otherwise, later changes to them would not reach the module.
  expect(tasks.every((task) => task === vm.data().getIdMap().uni[task.taskRefId])).toBe(true);
  expect([job.unit().length, vm.data().job().length]).toEqual([length + 2, 3]);
  const [{ target, currentStatus, meta, checkpoint }] = tasks as [Unit];
  expect([target.value, target.groupFlags, target.createdBy]).toEqual([
    ...['REG', ['INTERNAL', 'NOT_CURRENT', 'MULTIPLE'], 'QORE'],
  ]);
  expect([currentStatus.value, currentStatus.groupFlags]).toEqual(['ACP', ['INTERNAL']]);
  // The request has no checkpoint, so the package takes that of its parent.
  expect([meta.newlyCreated(), checkpoint]).toEqual([true, job.checkpoint]);

  // The second module requests the consignment anew for each count, so it does not depend on what
  // `vm` shows.
  const other = tour.openModule();
  const count = async () => (await other.getDataSet('job', job.taskRefId, ['job', 'uni'])).uni().length;
  expect(await count()).toBe(length + 2);
  await vm.abortProcessing();
  expect(await count()).toBe(length);
});

test('pausing a processing keeps its new package, and does not send the consignment again', async () => {
  const { repository } = tour.model;
  const job = vm.data().job()[0]!;
  // The consignment has this status before the processing begins. It is not work of this
  // processing, so the pause must not queue it for sending.
  job.status = [Object.assign(job.createStatus(null, 'MAD'), { groupFlags: ['TECHNICAL'] })];
  await vm.beginProcessing();
  const unit = await vm.registerNewItem('uni', 'X1', job);
  await vm.pauseProcessing();
  expect(await repository.getProcessingsBySendState(SendState.SEND_STATE_TO_BE_SENT)).toEqual([]);
  expect((await repository.loadGroupageData('uni')).getIdMap().uni[unit!.taskRefId]).toBeDefined();
});

test('missing tasks above a new package are created, with values from the settings', async () => {
  await vm.beginProcessing();
  // Without data there is no task that could be the parent. The chain then starts at the tour, and
  // all four levels are created.
  vm.resetData();
  // Most of these values are expressions, so a fixed text needs its own quotes inside the string.
  // The label of the consignment is a pattern instead: with the scanned X1, `J$LABEL$` becomes
  // JX1.
  const settings = {
    ...itemRegistration(),
    newJobIdLabel: 'J$LABEL$',
    newTransactionAddressId: "'K9'",
    newTransactionAddressSource: "({ name1: barcode.output.id + ' Ltd' })",
    newJobDispatcherId: "'D9'",
    newJobDispatcherSource: "'address'",
  };
  const verdict = await vm.checkAllowAddNewData('uni', scan('X1'), settings);
  expect(verdict).toMatchObject({ register: 'add', registration: { parent: null } });
  const unit = (await vm.registerNewItemForWorkflow(
    ...(['uni', scan('X1'), verdict.registration, null, settings, PICKUP] as const),
  )) as Unit;
  const [job, stop, process] = [unit.job()[0]!, unit.transaction()[0]!, unit.process()[0]!];
  expect(labels([unit, job, stop])).toEqual(['X1', 'JX1', 'X1']);
  // Only the tour differs, because its checkpoint is looked up in
  // `core.groupage.checkpointForRegisteredProcess`. A checkpoint without an entry there would be
  // kept.
  expect([unit, job, stop, process].map(({ checkpoint }) => checkpoint)).toEqual([
    ...[PICKUP, PICKUP, PICKUP, 'NEUTRAL'],
  ]);
  expect(stop.target.address.name1).toBe('X1 Ltd');
  expect(job.target.dispatcher.id).toBe('D9');
  // The overrides above give values for the address of the stop and for the dispatcher, but none
  // for the addressee.
  expect(job.target.addressee.valid).toBe(false);
  expect(job.target.planningDate?.isValid()).toBe(true);
});

test('a new package belongs to an existing consignment, and a new stop gets a label of its own', async () => {
  // The expression gives a falsy value if there is no parent. Here a consignment is found, so the
  // verdict is `ask`, with the label of this consignment as text.
  const settings = {
    ...itemRegistration(),
    allowAddNewData: "parent && { register: 'ask', text: target.job.refIdLabel }",
  };
  const [job] = vm.data().job();
  const verdict = await vm.checkAllowAddNewData('uni', scan('X1'), settings);
  expect(verdict).toMatchObject({
    register: 'ask',
    text: job!.target.refIdLabel,
    registration: { parent: job },
  });
  const stop = await vm.getAddInfoForRegistration('tra', scan('X1'), null, settings);
  expect(stop!.registration.target.tra.refIdLabel).toBe('X1');
  expect(await vm.checkAllowAddNewData('uni', scan(''), settings)).toEqual({ register: 'add', text: '' });
  // The first expression works but does not give a verdict, and the second one throws because
  // `target.none` is undefined. Both must fall back to `add` and leave a fault.
  for (const allowAddNewData of ["'yes'", 'target.none.at']) {
    const judged = await vm.checkAllowAddNewData('uni', scan('X1'), { ...settings, allowAddNewData });
    expect(judged.register).toBe('add');
  }
  expect(faults().filter((text) => text?.startsWith('allowAddNewData Syntax: '))).toHaveLength(2);
});

test('the target of a new task is copied or created from single values', async () => {
  await vm.beginProcessing();
  const stop = vm.data().tra()[0]!;
  // A status is copied as a whole, while the plain object for the consignment below is read value
  // by value.
  const planned = new Unit().createStatus(null, 'ADD');
  Object.assign(planned, { refIdLabel: 'P1', weight: 5, dbId: 7 });
  const address = Object.assign(new Address(), { id: 'K1', valid: true });
  const positionInfo = [Object.assign(new PositionInfo(), { id: 'L1' })];
  const job = { refId: 'R1', address, dispatcher: new Address(), positionInfo };
  const target = { uni: planned, job };
  // The parent is a stop, so the missing consignment is created too. The last argument keeps both
  // out of the module's data.
  const unit = (await vm.registerNewItem('uni', 'X1', stop, null, target, null, false)) as Unit;
  // The planned label P1 wins, since X1 is only used for targets without a label.
  expect(unit.target).toMatchObject({ refIdLabel: 'P1', weight: 5, value: 'REG' });
  // The copy gets its own value and database ids. The planned status itself must stay as it was.
  expect(planned).toMatchObject({ dbId: 7, value: 'ADD' });
  const [above] = unit.job();
  expect([above!.refId, above!.target.addressee.id, above!.target.positionInfo]).toEqual([
    'R1',
    'K1',
    positionInfo,
  ]);
  expect(vm.data().getIdMap().uni[unit.taskRefId]).toBeUndefined();
});

test('two stops never get the same number, even from different modules', async () => {
  const { model } = tour;
  await model.savePersistantData('lastTraRefIdLabelNo', '998');
  const modules = [vm, tour.openModule(), vm, vm];
  // All four calls start before the first has finished, so they must not read the same stored
  // number. After 999 the counter starts again at 0.
  expect(await Promise.all(modules.map((each) => each.getIncrTraIdCounter()))).toEqual([
    '998',
    '999',
    '0',
    '1',
  ]);
  await vm.resetTraIdCounter();
  expect(await vm.getIncrTraIdCounter()).toBe('0');
});
