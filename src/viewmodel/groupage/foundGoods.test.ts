// @vitest-environment jsdom
/** Goods that the driver adds on the device reach the back-end, at the right stop and consignment. */
import { expect, test } from 'vitest';
import { moment } from '../../core/date';
import type { Task } from '../../model/data/groupage/taskTypes';
import { taskLevels } from '../../model/data/taskLevel';
import { everyLevel } from '../../settings/builders/levels';
import type { GroupageVm } from '../groupageVm';
import { startBackendAndDevice } from '../testing/startBackendAndDevice';
import { findCurrentCopy } from './findCurrentCopy';

const STOP = 'T4711-3';
/**
 * A consignment of `STOP`, and the default parent of new packages. Its planned packages have ids
 * such as "T4711-3-1-9".
 */
const JOB = 'T4711-3-1';

/**
 * Starts a back-end and an app with tour 4711 loaded, and sends whatever is queued by then, before
 * the test acts. `groupage` holds the settings that a test needs beyond the usual ones.
 */
async function startDay(groupage = {}) {
  const { backend, startApp } = await startBackendAndDevice({ settings: { core: { groupage } } });
  const app = await startApp();
  const { model } = app;
  const items = { deviceId: '1', branch: '12', tourNo: '4711', driverNo: '7' };
  await model.registration.change({ items });
  await model.requestGroupageServerData();
  await model.triggerDataTransmission();
  const { reports, dispatcher } = backend.state;
  return {
    ...app,
    backend,
    dispatcher,
    startApp,
    // Each call opens another screen with a processing of its own, so a test can work on one stop
    // from two screens.
    openStop: async (stop = STOP) => {
      const screen = app.open('stop');
      await screen.getData('tra', stop, taskLevels);
      await screen.beginProcessing();
      return screen;
    },
    /** Sends everything, and returns the added tasks and the statuses that the back-end has received. */
    listReceived: async () => {
      await model.triggerDataTransmission();
      // An empty queue is part of every use of this helper: a test also fails if something stays
      // unsent on the device.
      expect(await model.repository.loadNextWebserviceTasks(9)).toEqual([]);
      // Added tasks come first and statuses after them, whatever the order of arrival. The reports
      // accumulate, so a later call returns the earlier entries again. Results look like "added
      // New: X1" or "C50 T4711-3-1-1"; added tasks are shown by name, as their ids are not known
      // beforehand.
      return [...reports.added, ...reports.statuses].map((entry) =>
        [
          'value' in entry ? entry.value : 'added',
          entry.id.startsWith('ADDED-') ? entry.name : entry.id,
        ].join(' '),
      );
    },
  };
}

const find = (screen: GroupageVm, label: string): Task => screen.findBarcodeInData(label, 'uni')![0]!;

const register = async (screen: GroupageVm, label: string, parent = JOB): Promise<Task> => {
  // Looks the parent up by its id in the present data of the screen, so that a package is not
  // attached to a consignment that an update has replaced.
  const job = screen.data().getIdMap().job[parent]!;
  return (await screen.registerNewItem('uni', label, job, job.checkpoint))!;
};

async function deliver(screen: GroupageVm, ...tasks: Task[]): Promise<void> {
  // The test may hold a task from before an update. The status must go to the present copy,
  // because the screen saves its own data.
  for (const task of tasks) screen.setStatus(findCurrentCopy(screen.data(), task), moment(), 'C50');
  await screen.saveData();
}

test('a new package disappears from other screens when its processing is aborted, and does not block their statuses', async () => {
  const { openStop, listReceived } = await startDay();
  const first = await openStop();
  await register(first, 'X1');
  // Opened before the first processing ends, so the new package must already be visible here.
  const second = await openStop();
  expect(find(second, 'X1')).toBeDefined();
  await first.abortProcessing();
  // Takes the last two packages after the abort. If X1 were still in the consignment, it would be
  // one of them, and the result would not be packages 9 and 10.
  await deliver(second, ...second.data().job()[0]!.unit().slice(-2));
  await second.endProcessing();
  expect(await listReceived()).toEqual(['C50 T4711-3-1-9', 'C50 T4711-3-1-10']);
});

test('a new consignment is deleted with its packages when its processing is aborted', async () => {
  const { openStop, listReceived } = await startDay();
  const first = await openStop();
  const stop = first.data().tra()[0]!;
  const job = (await first.registerNewItem('job', 'X1', stop, stop.checkpoint))!;
  const second = await openStop();
  // The second screen adds a package to the consignment of the first one, and also delivers a
  // planned package. The abort comes before the second processing ends, so X1 and X2 both vanish
  // and only the planned package is reported.
  await deliver(second, await register(second, 'X2', job.taskRefId), find(second, '47110301001'));
  await first.abortProcessing();
  await second.endProcessing();
  expect(await listReceived()).toEqual(['C50 T4711-3-1-1']);
});

// The second value is the change that the dispatcher makes, or null if the device deletes all
// tours. The third tells whether the open screen follows updates.
test.each([
  ['their consignment is removed', { remove: JOB }, true],
  ['their stop is planned again', { renew: STOP }, true],
  ['their stop is removed', { remove: STOP }, true],
  ['all tours are deleted', null, true],
  ['all tours are deleted while a screen does not follow updates', null, false],
])('added goods reach the back-end although %s', async (_name, change, isFollowing) => {
  const { backend, model, openStop, dispatcher, listReceived } = await startDay();
  const screen = await openStop();
  if (isFollowing) screen.registerForUpdate();
  const unit = await register(screen, 'X1');
  const stop = screen.data().tra()[0]!;
  const job = (await screen.registerNewItem('job', 'X2', stop, stop.checkpoint))!;
  await deliver(screen, unit, job);
  if (change) {
    dispatcher.change(change);
    await model.requestGroupageServerDataUpdate();
  } else await model.deleteGroupageData();
  const labels = ['X1', 'X2'];
  const shown = screen.data().getIdMap().job;
  // Adds one more package to each of the two consignments that the screen still shows after the
  // change. Their labels go on from the two existing ones, X3 and then X4, so the expected lines
  // grow with the number of parents that are left.
  for (const parent of [job.taskRefId, JOB].filter((id) => shown[id])) {
    labels.push(`X${labels.length + 1}`);
    await deliver(screen, await register(screen, labels.at(-1)!, parent));
  }
  await screen.endProcessing();
  const lines = (value: string) => labels.map((label) => `${value} New: ${label}`);
  // Sorting puts capital letters before small ones, so the lines with C50 precede those with
  // "added".
  expect((await listReceived()).sort()).toEqual([...lines('C50'), ...lines('added')]);
  const { added } = backend.state.reports;
  // The added goods must still name their tour, even where the tour itself was deleted before they
  // were sent.
  expect(new Set(added.map(({ tour }) => tour))).toEqual(new Set(['4711']));
});

test('a package that was added without a network is sent even if all tours are deleted meanwhile', async () => {
  const { model, openStop, setOnline, listReceived } = await startDay();
  setOnline(false);
  const first = await openStop();
  await register(first, 'X1');
  await first.endProcessing();
  // Opened before the deletion, so this screen still holds X1, which has not reached the back-end
  // yet.
  const second = await openStop();
  await model.deleteGroupageData();
  await deliver(second, find(second, 'X1'));
  await second.endProcessing();
  setOnline(true);
  expect(await listReceived()).toEqual(['added New: X1', 'C50 New: X1']);
});

test('a package can be added to an added consignment, even after all tours were deleted', async () => {
  const { model, openStop, listReceived } = await startDay();
  const first = await openStop();
  const stop = first.data().tra()[0]!;
  const job = (await first.registerNewItem('job', 'X1', stop, stop.checkpoint))!;
  await first.endProcessing();
  // Opened before X1 is sent, so this screen still knows the consignment by the id that it got on
  // the device.
  const second = await openStop();
  expect(await listReceived()).toEqual(['added New: X1']);
  await model.deleteGroupageData();
  // The result does not matter here. The call sends what the deletion may have queued, and checks
  // that nothing is left.
  await listReceived();
  // `job` was returned before the consignment was sent. Its id must still lead to the right
  // parent, although the back-end has since received the consignment and the tours are gone.
  await deliver(second, await register(second, 'X2', job.taskRefId));
  await second.endProcessing();
  expect(await listReceived()).toEqual(['added New: X1', 'added New: X2', 'C50 New: X2']);
});

test('a consignment that another device has delivered is finished', async () => {
  const { model, dispatcher } = await startDay({ allowUpdateStatusRule: everyLevel('!!master') });
  // Stored directly at the back-end, as if from another device. The tours are then deleted and
  // loaded again, so that this device learns of the status.
  dispatcher.storeStatus(JOB, 'C50', new Date().toISOString());
  await model.deleteGroupageData();
  await model.requestGroupageServerData();
  const open = model.getGroupageDataNotDone('job', ['job']).job().getIds();
  // One of the 12 consignments of the day is finished, which leaves 11 open ones, without `JOB`.
  expect([open.length, open.includes(JOB)]).toEqual([11, false]);
});

test('an added package is sent before the back-end is asked for others, even if it refuses the package', async () => {
  const { backend, model, openStop, setOnline } = await startDay();
  const find = () => model.requestDataByUnitRefIdLabelAndComObj(false, '47110102003');
  const look = () => model.requestInventoryByRefIdLabel(false, '47110102003');
  const [ADD, FIND, LOOK] = [
    'OrderData/json/AddGroupageService',
    'OrderData/json/GetCompleteProcessForUnitRefIdLabelAndComObj',
    'OrderData/json/GetInventoryByRefIdLabel',
  ];
  const asked: string[] = [];
  // The three rounds differ in the request that follows, and in the last one the back-end refuses
  // the new package.
  for (const [request, answer] of [[find], [look], [find, { statusName: 'InvalidData' }]] as const) {
    setOnline(false);
    const screen = await openStop();
    // `asked` grows in each round, so the labels differ; the first one is X0.
    await register(screen, `X${asked.length}`);
    await screen.endProcessing();
    // Fails because the device is offline. The error is ignored, and the package stays in the
    // queue for the request below.
    await model.triggerDataTransmission().catch(() => undefined);
    if (answer) backend.prepare(ADD, answer);
    setOnline(true);
    const before = backend.requests.length;
    expect((await request()).getItemCount()).toBeGreaterThan(0);
    // Only requests made since the device went online count for this round.
    asked.push(...backend.requests.slice(before).map(({ operation }) => operation));
  }
  // The queue is paused now, because the back-end has refused a request.
  expect((await look()).getItemCount()).toBeGreaterThan(0);
  // Other operations are left out. In each round, the package is added before the question is
  // asked, also in the last one, where the addition is refused.
  expect(asked.filter((name) => [ADD, FIND, LOOK].includes(name))).toEqual([ADD, FIND, ADD, LOOK, ADD, FIND]);
});

test.each([true, false])(
  'a package of an online scan is added once, and can get a status later (sent: %s)',
  async (isSent) => {
    const { open, openStop, listReceived } = await startDay();
    const scan = open('scan');
    await scan.getData('tra', STOP, taskLevels);
    await scan.beginProcessing(false, true);
    for (const label of ['X1', 'X2']) {
      await register(scan, label);
      // Without this call, the package is still on the device when the scan ends, and must arrive
      // later together with its status.
      if (isSent) await scan.addItemAndSetStatusOnline();
    }
    await scan.endProcessing();
    const screen = await openStop();
    await deliver(screen, find(screen, 'X1'), find(screen, 'X2'), find(screen, '47110301001'));
    await screen.endProcessing();
    // Leaves out the statuses ACP and NEW, because this test is about the additions and C50 alone.
    const received = (await listReceived()).filter(
      (line) => !line.startsWith('ACP') && !line.startsWith('NEW'),
    );
    expect(received.sort()).toEqual([
      ...['C50 New: X1', 'C50 New: X2', 'C50 T4711-3-1-1'],
      ...['added New: X1', 'added New: X2'],
    ]);
  },
);

test.each([false, true])(
  'a package that an online scan could not send is sent by the next one (nested: %s)',
  async (isWithin) => {
    const { backend, open, openStop, setOnline, listReceived } = await startDay();
    const first = isWithin ? await openStop() : open('scan');
    // In the nested case, the scan is a child processing of an open stop. Otherwise, it has a
    // screen and a processing of its own.
    if (isWithin) await first.beginChildProcessing(true);
    else {
      await first.getData('tra', STOP, taskLevels);
      await first.beginProcessing(false, true);
    }
    await deliver(first, await register(first, 'X1'));
    setOnline(false);
    // The call must report the failure, and the package must not be lost by it.
    await expect(first.addItemAndSetStatusOnline()).rejects.toThrow();
    // The child ends before the processing that contains it.
    if (isWithin) await first.endChildProcessing();
    await first.endProcessing();
    setOnline(true);
    const second = open('scan');
    await second.getData('tra', STOP, taskLevels);
    await second.beginProcessing(false, true);
    // Nothing is registered on this screen, so what it sends can only come from the first scan.
    await second.addItemAndSetStatusOnline();
    await second.endProcessing();
    // Other statuses may arrive as well, so the list is not compared as a whole. The number of
    // additions is exact, which shows that the retry does not add the package twice.
    expect(await listReceived()).toEqual(expect.arrayContaining(['added New: X1', 'C50 New: X1']));
    expect(backend.state.reports.added).toHaveLength(1);
  },
);

test('a package of an online scan is sent with its next status, even if all tours are deleted meanwhile', async () => {
  const { backend, model, open, openStop, listReceived } = await startDay();
  const scan = open('scan');
  await scan.getData('tra', STOP, taskLevels);
  await scan.beginProcessing(false, true);
  await register(scan, 'X1');
  // The scan ends without an online call, so the package waits for its first status.
  await scan.endProcessing();
  const screen = await openStop();
  await model.deleteGroupageData();
  await deliver(screen, find(screen, 'X1'), find(screen, '47110301001'));
  await screen.endProcessing();
  expect((await listReceived()).sort()).toEqual(['C50 New: X1', 'C50 T4711-3-1-1', 'added New: X1']);
  // The tour was deleted before sending, but the addition must still carry its number.
  expect(backend.state.reports.added).toMatchObject([{ tour: '4711' }]);
});

test("an activity at a stop from an online scan has the back-end's id of the stop", async () => {
  const { backend, model, open, listReceived } = await startDay();
  const scan = open('scan');
  await scan.getData('tra', STOP, taskLevels);
  await scan.beginProcessing(false, true);
  const tour = scan.data().pro()[0]!;
  const stop = (await scan.registerNewItem('tra', 'X1', tour, tour.checkpoint))!;
  await scan.addItemAndSetStatusOnline();
  await scan.endProcessing();
  const timestamp = moment().toISOString();
  // `stop` was returned before the online call and is passed on unchanged. The report must
  // nevertheless contain the id from the back-end, which starts with "ADDED-".
  await model.activities.report({ value: 'WORK', timestamp, transactionIds: [stop] });
  await listReceived();
  const [sent] = backend.requests.filter(({ operation }) => operation.endsWith('SetActivityStatus'));
  expect(sent?.parameters.Reqdata.Activities[0].AddInfo.TransactionElementList).toMatchObject([
    { TaskId: expect.stringMatching(/^ADDED-/) },
  ]);
});

test('tours that were only looked up are stored when the driver or the dispatcher changes them', async () => {
  const { model, open, dispatcher, listReceived } = await startDay();
  await model.deleteGroupageData();
  // Brings a part of the tours back by a lookup, without loading the day again.
  await model.requestInventoryByRefIdLabel(false, ['47110301001', '47110302001', '47110201001'], true);
  const screen = open('stop');
  await screen.getData('tra', STOP, taskLevels);
  await screen.beginProcessing();
  await deliver(screen, find(screen, '47110301001'));
  await screen.endProcessing();
  expect(await listReceived()).toEqual(['C50 T4711-3-1-1']);

  // The back-end assumes that the device has the tour. The last package of the second stop is removed, and the stop
  // with it.
  dispatcher.change({ renew: 'T4711-3-2' });
  dispatcher.change({ remove: 'T4711-2-1' });
  await model.requestGroupageServerDataUpdate();
  await model.requestGroupageServerData();
  await model.fillGroupageCache();
  const { tra, job, uni } = model.groupageCache._data;
  // Counts only entries without `toTime`, so that a version which has ended is not counted beside
  // its successor.
  const live = [tra, job, uni].map((tasks) => tasks().filter(({ toTime }) => !toTime).length);
  expect(live).toEqual([5, 11, 54]);
});

test('looking up tours does not change stored ones', async () => {
  const { model, openStop, dispatcher } = await startDay();
  const screen = await openStop();
  await deliver(screen, find(screen, '47110301001'));
  await model.deleteGroupageData();
  // The first lookup happens while no tours are stored, and the second one after the dispatcher
  // has renewed a consignment. Neither may get in the way of the data that the regular requests
  // store.
  await model.requestInventoryByRefIdLabel(false, '47110302001', true);
  await model.requestGroupageServerData();
  dispatcher.change({ renew: 'T4711-2-1' });
  await model.requestInventoryByRefIdLabel(false, '47110201001', true);
  await model.requestGroupageServerDataUpdate();
  await model.fillGroupageCache();
  const tours = model.getGroupageDataForTasks('pro', [], taskLevels);
  // The whole day must be there once: 1 tour, 5 stops, 12 consignments and 60 packages. A renewed
  // consignment that stayed beside its old version would raise the last two numbers.
  expect(taskLevels.map((level) => tours[level]().length)).toEqual([1, 5, 12, 60]);
});
