// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { moment } from '../../core/date';
import type { Unit } from '../../model/data/task/unit';
import { taskLevels } from '../../model/data/taskLevel';
import { SendState } from '../../model/repository/sendState';
import type { GroupageVm } from '../groupageVm';
import { startBackendAndDevice } from '../testing/startBackendAndDevice';

const STOP = 'T4711-1';
const SCANNED = '47110101001';
const UNKNOWN = '99999';

/** Returns the statuses of tour, stop, consignment and package on a screen, such as "NEW ACP BEG C50". */
function describeStatuses(screen: GroupageVm, label = SCANNED): string | undefined {
  // A label can match several packages; the first one is described.
  const [unit] = screen.findBarcodeInData(label, 'uni') ?? [];
  if (!unit) return undefined;
  const { currentStatus, job, tra, pro } = unit as Unit;
  // The relatives are read through the package itself, so the text describes the data of this one
  // screen, from the tour down to the consignment.
  const above = [pro()[0]!, tra()[0]!, job()[0]!].map((task) => task.currentStatus.value);
  return [...above, currentStatus.value].join(' ');
}

interface Scenario {
  isDown?: boolean;
  isKilled?: boolean;
  isPushed?: boolean;
}

const scenarios: [name: string, scenario: Scenario][] = [
  ['as planned', {}],
  ['with a back-end that is down', { isDown: true }],
  ['with an app that is killed in the midst', { isKilled: true }],
  ['with an update in the midst', { isPushed: true }],
];

test.each(scenarios)('entries on two screens reach the back-end once, %s', async (_name, scenario) => {
  const { backend, startApp } = await startBackendAndDevice();
  const { dispatcher, reports } = backend.state;
  let app = await startApp();
  await app.model.registration.change({
    items: { deviceId: '1', branch: '12', tourNo: '4711', driverNo: '7' },
  });

  // Reads `app` when it is called, so the same function works with the app that is started after
  // the kill. The tours are requested only while the cache is empty.
  const openList = async (callParams = {}) => {
    const screen = app.open('list', callParams);
    if (app.model.groupageCache._data.getItemCount() === 0) await screen.requestData(true, false);
    await screen.getData('tra', [], taskLevels);
    screen.registerForUpdate();
    await screen.beginProcessing(false, false, { screen: 'list' });
    return screen;
  };
  const openStop = async (callParams = {}) => {
    // The processing of the stop is placed below that of the list, so `list` must be assigned
    // before this is called. `callParams` comes last and can therefore override the reference.
    const screen = app.open('stop', { processingRef: list.processingRef, ...callParams });
    await screen.getData('tra', STOP, taskLevels);
    await screen.beginProcessing(false, false, { screen: 'stop' });
    return screen;
  };
  // Goes from the bottom up: the packages decide the consignment, the consignments the stop, and
  // the stops the tour. In another order, a level would be derived from children that are not
  // updated yet.
  const follow = async () => {
    await stop.saveData();
    await stop.followStatus('job', 'uni', true);
    await stop.followStatus('tra', 'job', true);
    await stop.followStatus('pro', 'tra', true);
  };

  let list = await openList();
  // The list holds 5 stops, 12 consignments and 60 packages, which makes 77 entries.
  expect(list.getFlatEditListArray(['tra', 'job', 'uni'])).toHaveLength(5 + 12 + 60);
  // The network goes down only now, because the list needed the back-end to load the tours.
  app.setOnline(!scenario.isDown);
  let stop = await openStop();
  const [unit] = stop.findBarcodeInData(SCANNED, 'uni')!;
  stop.setStatus(unit!, moment(), 'C50');
  await stop.saveData();
  if (scenario.isPushed) {
    // Renews the stop while both screens have it open and a status is already saved. The statuses
    // expected below are the same as without the update.
    dispatcher.change({ renew: STOP });
    await app.model.requestGroupageServerDataUpdate();
  }
  await follow();
  // One delivered package makes its consignment BEG and the stop ACP, while the tour stays NEW.
  // The list must show this too, although the status was set on the other screen and no processing
  // has ended.
  expect([describeStatuses(stop), describeStatuses(list)]).toEqual(['NEW ACP BEG C50', 'NEW ACP BEG C50']);

  if (scenario.isKilled) {
    // Waits until all running writes are finished.
    await Promise.all(stop.processingRef!.promises);
    app.run.survives(0, async () => undefined);
    app = await startApp();
    const [resumable] = app.model.getResumableProcessings();
    // The list is resumed first, with the parent of the interrupted processing, because `openStop`
    // reads the reference of the list.
    list = await openList({ resumeProcessingRef: resumable!.parentPrc });
    stop = await openStop({ resumeProcessingRef: resumable });
    expect([describeStatuses(stop), describeStatuses(list)]).toEqual(['NEW ACP BEG C50', 'NEW ACP BEG C50']);
  }

  const [job] = stop.data().job();
  const added = await stop.registerNewItem('uni', UNKNOWN, job, job!.checkpoint);
  stop.setStatus(added!, moment(), 'C50');
  // This loop goes over the whole consignment, so packages that already have C50 get it again. The
  // check for duplicates below shows that each status still arrives once.
  for (const other of job!.unit()) stop.setStatus(other, moment(), 'C50');
  await follow();
  expect(describeStatuses(stop, UNKNOWN)).toBe('NEW BEG C50 C50');
  stop.signerName('Linde');
  stop.addSigner('signer');
  stop.appendAddInfoToStatus('job', false, true);
  await stop.saveData();
  await stop.endProcessing();
  await list.endProcessing();
  // The list must keep the statuses after both processings have ended.
  expect(describeStatuses(list, UNKNOWN)).toBe('NEW BEG C50 C50');

  // Matters for the scenario with the back-end down, where the statuses have been waiting on the
  // device until now.
  app.setOnline(true);
  await app.model.triggerDataTransmission();
  const received = reports.statuses.map(({ id, value }) => `${id} ${value}`);
  // A set drops equal entries, so a status that arrived twice would make it smaller than the list.
  expect(new Set(received).size).toBe(received.length);
  expect(reports.added.map(({ name }) => name)).toEqual([`New: ${UNKNOWN}`]);
  // The signer was added at the level "job", so only the status of the consignment carries it.
  expect(reports.statuses.filter(({ signer }) => signer)).toMatchObject([
    { id: `${STOP}-1`, signer: 'Linde' },
  ]);
  // The pattern accepts the added package and the planned ones of the first consignment: nine in
  // all, of which one is added and eight are planned.
  const units = received.filter((line) => /^(ADDED-.*|T4711-1-1-\d+) C50$/.test(line));
  expect(units).toHaveLength(9);
  // Only the final statuses of stop and consignment arrive. The values in between, ACP of the stop
  // and BEG of the consignment, must not be sent.
  expect(received.filter((line) => !units.includes(line)).sort()).toEqual([`${STOP} BEG`, `${STOP}-1 C50`]);
  const { SEND_STATE_IN_PROGRESS, SEND_STATE_TO_BE_SENT } = SendState;
  for (const state of [SEND_STATE_IN_PROGRESS, SEND_STATE_TO_BE_SENT])
    expect(await app.model.repository.getProcessingsBySendState(state)).toEqual([]);
  expect(await app.model.repository.loadNextWebserviceTasks(1)).toEqual([]);

  if (!scenario.isPushed) return;
  const findVersions = () =>
    list
      .data()
      .tra()
      .getIds()
      .filter((id) => String(id).startsWith(STOP));
  // The update during the processing must not leave a second version in the list. The next update,
  // after both processings have ended, replaces "T4711-1" by "T4711-1@2".
  expect(findVersions()).toEqual([STOP]);
  await app.model.requestGroupageServerDataUpdate();
  expect(findVersions()).toEqual([`${STOP}@2`]);
  // Tour and stop show NEW after the renewal, while the consignment and the added package keep
  // C50.
  expect(describeStatuses(list, UNKNOWN)).toBe('NEW NEW C50 C50');
});

/** The ways in which the processing of a new package ends, after another processing has set its status. */
const endings = ['endProcessing', 'abortProcessing', 'pauseProcessing'] as const;

test('a new package is sent with the first ended processing that has a status of it', async () => {
  const settings = { core: { groupage: { enablePausedProcessing: true } } };
  const { backend, startApp } = await startBackendAndDevice({ settings });
  const { model, open } = await startApp();
  await model.registration.change({
    items: { deviceId: '1', branch: '12', tourNo: '4711', driverNo: '7' },
  });
  await model.requestGroupageServerData();
  const openStop = async () => {
    const screen = open('stop');
    await screen.getData('tra', STOP, taskLevels);
    await screen.beginProcessing();
    return screen;
  };
  // Each round uses the name of the ending as the label of its package, so the reports at the end
  // can be matched to the endings.
  for (const ending of endings) {
    const first = await openStop();
    const [job] = first.data().job();
    const { taskRefId } = (await first.registerNewItem('uni', ending, job, job!.checkpoint))!;
    await first.saveData();
    // A paused processing stops before the second one begins. The other two endings come after the
    // second has ended, so both processings are open at the same time.
    if (ending === 'pauseProcessing') await first[ending]();
    const second = await openStop();
    const unit = second
      .data()
      .uni()
      .find((one) => one.taskRefId === taskRefId)!;
    second.setStatus(unit, moment(), 'C50');
    await second.saveData();
    await second.endProcessing();
    if (ending !== 'pauseProcessing') await first[ending]();
  }
  await model.triggerDataTransmission();
  const { added, statuses } = backend.state.reports;
  // Even the aborted round yields an added package, because the second processing had ended with a
  // status of it before the abort.
  expect(added.map(({ name }) => name)).toEqual(endings.map((ending) => `New: ${ending}`));
  expect(statuses.map(({ name, value }) => `${name} ${value}`)).toEqual(
    endings.map((ending) => `New: ${ending} C50`),
  );
});
