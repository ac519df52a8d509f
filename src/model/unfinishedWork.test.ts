// @vitest-environment jsdom
/** Unfinished work of a driver, when the dispatcher changes the plan or the app is killed. */
import { expect, onTestFinished, test, vi } from 'vitest';
import { everyLevel } from '../settings/builders/levels';
import { SendState } from './repository/sendState';
import { startDay } from './testing/startDay';
import { enterStatuses, workAtStop } from './testing/workAtStop';

/**
 * The resolved result of `startDay`: one simulated day with its model, its dispatcher and what the
 * back-end has received.
 */
type Day = Awaited<ReturnType<typeof startDay>>;

/** Begins work at a stop, and enters statuses for some of its tasks. */
async function work({ model }: Day, stop: string, values: Record<string, string>, orderState?: number) {
  // The work is still open when this returns. The caller decides its fate: `end` it, pause it,
  // abort it, or leave it open for a restart.
  const begun = await workAtStop(model, stop);
  await begun.report(values, orderState);
  return begun;
}

/**
 * Needed by the tests that call `pauseProcessing`.
 */
const pausing = { enablePausedProcessing: true };
/**
 * Counts by send state in the repository, so the number can also be compared after a restart.
 */
const paused = ({ model }: Day) =>
  model.repository.getProcessingsBySendState(SendState.SEND_STATE_PAUSED).then((ids) => ids.length);

test('a deletion waits for work that can be resumed, and is applied when the driver aborts that work', async () => {
  const day = await startDay();
  await work(day, 'T4711-3', { 'T4711-3-1': 'C50' });
  await day.restart();
  day.dispatcher.change({ remove: 'T4711-3-1' });
  // Discards the reports up to here, so that the next `takeReports` shows only what the update
  // itself causes.
  day.takeReports();
  // Array elements are evaluated from left to right, so the update has ended before its answers
  // are taken. Both are empty: the deletion is neither applied nor answered while the work can be
  // resumed.
  expect([await day.update(), day.takeReports().answers]).toEqual([[], []]);
  const [resumable] = day.model.getResumableProcessings();
  await day.model.abortProcessing(resumable!.prcRef);
  // The abort leads to a message about an update, but only the next `update` applies the deletion.
  expect(day.routes()).toEqual(['resultView', 'tourTriggerUpdate']);
  expect(await day.update()).toContain('T4711-3-1 MDL');
  // Each text joins the status and a deletion mark. The abort has taken back `C50`, so the task is
  // deleted in its former status `ACP`.
  expect(await day.readStatuses('T4711-3-1')).toEqual(['ACP deleted']);
});

test('after a restart, outer work ends with the last inner one, unless a screen continues it', async () => {
  const day = await startDay();
  const { model } = day;
  // Begins outer work on a list and two inner processings below it, one for each consignment, and
  // restarts the app before any of the three has ended.
  const begin = async () => {
    const list = await work(day, 'T4711-2', { 'T4711-2-1': 'BEG' }, 1050);
    for (const job of ['T4711-3-1', 'T4711-3-2']) {
      const stop = await model.beginProcessing(false, false, list.processing, { job });
      const set = model.getGroupageDataForTasks('job', [job], ['job']);
      enterStatuses(set, { [job]: 'C50' }, 1100);
      await model.saveStatusWithinProcessing(set, stop);
    }
    await day.restart();
    return model.getResumableProcessings();
  };
  const send = async () => {
    await model.triggerDataTransmission();
    return day.takeReports().statuses.sort();
  };
  // Empties the queue of the start of the day, so that the expectations below see only statuses
  // from `begin`.
  await send();
  const [first, second] = await begin();
  // The second inner processing still keeps the outer work open, so nothing is sent yet. When that
  // one ends too, the outer work ends with it, and its `BEG` leaves together with both `C50`.
  await model.endResumableProcessing(first!.prcRef);
  expect(await send()).toEqual([]);
  await model.endResumableProcessing(second!.prcRef);
  expect(await send()).toEqual(['T4711-2-1 BEG', 'T4711-3-1 C50', 'T4711-3-2 C50']);

  const again = await begin();
  const shown = model.getGroupageDataForTasks('tra', ['T4711-2'], ['tra']);
  // A subscribed set that refers to the outer processing acts as the screen that continues it.
  // Without this reference, the loop below would end the outer work as in the first round.
  shown.processingRef = again[0]!.parentPrc!.prcRef;
  model.subscribeForChanges(shown);
  for (const { prcRef } of again) await model.endResumableProcessing(prcRef);
  expect(await send()).toEqual([]);
  // Now the outer work needs its own end. Only then are the same three statuses sent: one `BEG`
  // and two `C50`.
  await model.endProcessing(shown.processingRef);
  expect(await send()).toHaveLength(3);
});

test('a finished part of a list is sent after a restart, even if the driver aborts the part that was begun next', async () => {
  const day = await startDay();
  const { model, dispatcher } = day;
  await model.triggerDataTransmission();
  day.takeReports();
  // No status is reported for the list itself, so whatever is sent later comes from its two parts.
  const list = await workAtStop(model, 'T4711-2', null);
  for (const job of ['T4711-2-1', 'T4711-3-1']) {
    const stop = await model.beginProcessing(false, false, list.processing, { job });
    const set = model.getGroupageDataForTasks('job', [job], ['job']);
    enterStatuses(set, { [job]: 'C50' }, 1100);
    await model.saveStatusWithinProcessing(set, stop);
    // Only the first part ends. The second has saved its `C50` too, but is still open at the
    // restart, so it is the one that can be resumed and aborted.
    if (job === 'T4711-2-1') await model.endProcessing(stop);
  }
  await day.restart();
  await model.abortResumableProcessing(model.getResumableProcessings()[0]!.prcRef);
  await model.triggerDataTransmission();
  expect(day.takeReports().statuses).toEqual(['T4711-2-1 C50']);
  // The abort takes back only the status of its own part; the finished one keeps `C50`.
  expect(await day.readStatuses('T4711-2-1', 'T4711-3-1')).toEqual(['C50', 'ACP']);
  // Proves that the outer list has ended as well: open or resumable work on this stop would hold
  // the deletion back, and the update would be empty.
  dispatcher.change({ remove: 'T4711-2-2' });
  expect(await day.update()).toContain('T4711-2-2 MDL');
});

test('work that a driver has left before a restart does not block updates for the next driver', async () => {
  const day = await startDay();
  const { model, dispatcher } = day;
  const list = await work(day, 'T4711-2', { 'T4711-2-1': 'BEG' }, 1050);
  // This inner processing has no status of its own. The `BEG` belongs to the outer list, so both
  // levels must be given up before the deletion can be applied.
  await model.beginProcessing(false, false, list.processing, { screen: 'stop' });
  await day.restart();
  dispatcher.change({ remove: 'T4711-2-1' });
  expect(await day.update()).toEqual([]);
  // Has the same effect on waiting changes as an abort by the driver: the message about the update
  // appears, and the next update is applied.
  await model.disableResumeProcessingAfterLogout();
  expect(day.routes()).toEqual(['resultView', 'tourTriggerUpdate']);
  expect(await day.update()).toContain('T4711-2-1 MDL');
});

test('a new plan for a stop waits until resumable work on its consignments has ended', async () => {
  const day = await startDay();
  await work(day, 'T4711-3', { 'T4711-3-1': 'C50' });
  await day.restart();
  day.dispatcher.change({ renew: 'T4711-3' });
  expect(await day.update()).toEqual([]);
  // Ending the work, unlike aborting it, keeps `C50`. The consignment has no new version itself,
  // so it stays valid while its stop is replaced.
  await day.model.endProcessing(day.model.getResumableProcessings()[0]!.prcRef);
  expect(await day.update()).toContain('T4711-3@2 MUD');
  expect(await day.readStatuses('T4711-3', 'T4711-3@2', 'T4711-3-1')).toEqual(['ACP deleted', 'NEW', 'C50']);
});

test('paused work can be continued although other tasks have changed', async () => {
  const day = await startDay(pausing);
  const { model, dispatcher } = day;
  // Two statuses are paused here, for a consignment and its package. Both must still be there at
  // the end.
  const begun = await work(day, 'T4711-3', { 'T4711-3-1': 'C50', 'T4711-3-1-1': 'C50' });
  // This status is from before the pause, so it does not abort the paused work.
  await (await work(day, 'T4711-3', { 'T4711-3-1-1': 'C60' })).end();
  await model.pauseProcessing(begun.processing);

  // None of these changes concerns the paused tasks themselves: their stop gets a new version, a
  // consignment of another stop disappears, and a pickup is added.
  dispatcher.change({ renew: 'T4711-3', remove: 'T4711-4-1', addPickup: 'T4711' });
  expect(await day.update()).toContain('T4711-3@2 MUD');
  await model.saveTraPositionNo(model.getGroupageDataForTasks('tra', [], ['tra']), true);
  await (await work(day, 'T4711-3@2', { 'T4711-3-2': 'C60' })).end();
  // A deferred update changes nothing yet.
  const other = await work(day, 'T4711-5', { 'T4711-5-1': 'BEG' }, 1050);
  // This removal would hit the paused consignment, but the open work at T4711-5 defers the whole
  // update. So the paused work must survive, even across the restart.
  dispatcher.change({ renew: 'T4711-5-1', remove: 'T4711-3-1' });
  expect(await day.update()).toEqual([]);
  await day.restart();
  expect([await paused(day), await day.readStatuses('T4711-3-1')]).toEqual([1, ['C50']]);
  await model.abortProcessing(other.processing, true);

  const next = await workAtStop(model, 'T4711-3@2');
  // The work was paused at T4711-3 and is continued at the new version of that stop. The result 2
  // matches the two paused statuses.
  expect(await model.continueProcessing(next.processing, ['T4711-3@2'])).toBe(2);
  day.takeReports();
  await next.end();
  await model.triggerDataTransmission();
  // The continued statuses are sent with the end of `next`, and nothing remains paused.
  expect([await paused(day), day.takeReports().statuses]).toEqual([0, ['T4711-3-1 C50', 'T4711-3-1-1 C50']]);
});

test('paused work is aborted if the dispatcher changes its task and the settings allow that', async () => {
  // Each row holds the rule, the number of paused processings left, and the resulting status.
  // Without a rule, the removal aborts the paused work. The second rule is false for T4711-3-1, so
  // the removal is not allowed, and the work stays paused with `C50`.
  for (const [rule, left, held] of [
    [undefined, 0, 'ACP deleted'],
    ["item.taskRefId !== 'T4711-3-1'", 1, 'C50'],
  ] as const) {
    // If `rule` is undefined, spreading it adds no property, so the first round runs without any
    // `allowUpdateRule`.
    const day = await startDay({ ...pausing, ...(rule && { allowUpdateRule: everyLevel(rule) }) });
    const begun = await work(day, 'T4711-3', { 'T4711-3-1': 'C50' });
    await day.model.pauseProcessing(begun.processing);
    day.dispatcher.change({ remove: 'T4711-3-1' });
    await day.update();
    expect([await paused(day), await day.readStatuses('T4711-3-1')]).toEqual([left, [held]]);
  }
});

test('work that has moved to a new version of a consignment continues when all tours are deleted', async () => {
  const day = await startDay({ silentUpdateRule: everyLevel('true') });
  const { model, dispatcher } = day;
  const begun = await work(day, 'T4711-3', { 'T4711-3-1': 'BEG' }, 1050);
  // The screen follows updates, so these need not wait for it.
  begun.processing.notInUse = true;
  dispatcher.change({ renew: 'T4711-3-1' });
  await day.update();
  await model.deleteGroupageData();
  expect(await day.readStatuses('T4711-3-1@2')).toEqual(['BEG deleted']);
  day.takeReports();
  // The work was begun on the old version, but its status is sent with the id of the new one.
  await begun.end();
  await model.triggerDataTransmission();
  expect(day.takeReports().statuses).toEqual(['T4711-3-1@2 BEG']);
});

test('work also moves to a new version that comes when a checkpoint is loaded again', async () => {
  const day = await startDay({ silentUpdateRule: everyLevel('true') });
  const { model, dispatcher } = day;
  const begun = await work(day, 'T4711-3', { 'T4711-3-1': 'BEG' }, 1050);
  dispatcher.change({ renew: 'T4711-3-1' });
  // Here the new version comes with the request for a single checkpoint instead of a general
  // update. Open work must move in the same way on this path.
  await model.requestDataByRefId(true, 'pro', 'RT4711', 'GROUPAGE_SERVICE_DELIVERY');
  expect(await day.readStatuses('T4711-3-1', 'T4711-3-1@2')).toEqual(['BEG deleted', 'BEG']);
  day.takeReports();
  await begun.end();
  await model.triggerDataTransmission();
  expect(day.takeReports().statuses).toEqual(['T4711-3-1@2 BEG']);
});

/** Settings with which the next new pickup replaces the given consignment. */
const replacing = (id: string) => ({
  updateReplaceRule: {
    job: `item.taskRefId === 'T4711-6-1' && items.find(({ taskRefId }) => taskRefId === '${id}')`,
  },
});

test('a consignment is replaced only after the work on it, and its stop is closed if it was the last one there', async () => {
  const day = await startDay(replacing('T4711-3-1'));
  const { model, dispatcher } = day;
  // Leaves T4711-3-1 as the last consignment of its stop, so that replacing it empties the stop.
  dispatcher.change({ remove: 'T4711-3-2' });
  await day.update();
  // The status is on a package only, yet this is enough to protect the whole consignment from
  // being replaced.
  await work(day, 'T4711-3', { 'T4711-3-1-1': 'C50' });
  day.takeReports();
  // The pickup brings T4711-6-1, for which the rule chooses T4711-3-1 as the consignment to
  // replace.
  dispatcher.change({ addPickup: 'T4711' });
  expect(await day.update()).toEqual([]);
  await day.restart();
  // Resumable work holds the replacement back just as open work did before the restart.
  expect(await day.update()).toEqual([]);
  await model.abortProcessing(model.getResumableProcessings()[0]!.prcRef);
  await day.update();
  expect(await day.readStatuses('T4711-3', 'T4711-3-1', 'T4711-6-1')).toEqual([
    'ACP deleted',
    'ACP deleted',
    'ACP',
  ]);
  // The device closes the empty stop itself and reports that. The aborted `C50` is never sent.
  expect(day.takeReports().statuses).toEqual(['T4711-3 ATCL']);
});

/** Ends preliminary work, which is held back until it is confirmed. */
async function holdBack(day: Day, stop: string, values: Record<string, string>) {
  const begun = await work(day, stop, values, 1050);
  // Must be set before `end`, which would otherwise release the statuses for sending.
  begun.processing.preliminary = true;
  await begun.end();
  return begun;
}

// Each row names the task that is worked on, the one that takes its place, and the change that
// causes this.
test.each([
  ['a stop with a new plan', 'T4711-4', 'T4711-4@2', { renew: 'T4711-4' }],
  ['a replaced consignment', 'T4711-4-1', 'T4711-6-1', { addPickup: 'T4711' }],
])(
  'preliminary work on %s moves to the new one, and is confirmed or aborted there',
  async (_name, before, after, change) => {
    for (const isConfirmed of [true, false]) {
      // Both rows get the replacing rule, but it has an effect only when T4711-6-1 arrives, which
      // is in the second row.
      const day = await startDay({ silentUpdateRule: everyLevel('true'), ...replacing('T4711-4-1') });
      const { model, dispatcher } = day;
      const held = await holdBack(day, 'T4711-4', { [before]: 'ANK' });
      dispatcher.change(change);
      await day.update();
      expect(await day.readStatuses(before, after)).toEqual(['ANK deleted', 'ANK']);
      day.takeReports();
      if (isConfirmed) {
        // The confirming work must be at the stop where the new task is: the new version of the
        // stop itself, or T4711-6 for the pickup T4711-6-1.
        const stop = before === 'T4711-4' ? after : 'T4711-6';
        const next = await work(day, stop, { [after]: 'ABF' });
        // The second argument confirms the held work too, so its `ANK` is sent before the new
        // `ABF`.
        await model.endProcessing(next.processing, true);
      } else await model.abortProcessing(held.processing, true);
      await model.triggerDataTransmission();
      expect(day.takeReports().statuses).toEqual(isConfirmed ? [`${after} ANK`, `${after} ABF`] : []);
      // An abort also takes back the status that has moved, so the new task returns to `ACP`
      // although `ANK` was never entered for it directly.
      expect(await day.readStatuses(after)).toEqual([isConfirmed ? 'ABF' : 'ACP']);
    }
  },
);

test('preliminary work on a deleted task is sent with the next confirmation', async () => {
  // No `silentUpdateRule` is set here, unlike in the test above. So the held status does not move
  // to the new version, and `ANK` is sent with the old id.
  const day = await startDay();
  await holdBack(day, 'T4711-4', { 'T4711-4': 'ANK' });
  day.dispatcher.change({ renew: 'T4711-4' });
  await day.update();
  day.takeReports();
  const next = await work(day, 'T4711-4@2', { 'T4711-4@2': 'ABF' });
  await day.model.endProcessing(next.processing, true);
  await day.model.triggerDataTransmission();
  expect(day.takeReports().statuses).toEqual(['T4711-4 ANK', 'T4711-4@2 ABF']);
});

test.each([
  ['the whole tour', (day: Day) => day.model.deleteGroupageData()],
  ['a checkpoint', (day: Day) => day.model.deleteGroupageDataByCheckpoint('GROUPAGE_SERVICE_DELIVERY')],
])('open, preliminary and paused work stays when %s is loaded again', async (_name, forget) => {
  const day = await startDay(pausing);
  const { model, dispatcher } = day;
  await holdBack(day, 'T4711-4', { 'T4711-4': 'ANK' });
  const open = await work(day, 'T4711-1', { 'T4711-1-1': 'C50' });
  // Pauses one processing at each of two stops. The first gets a new plan below and the second
  // does not, which makes the difference between aborted and kept.
  for (const [stop, job] of [
    ['T4711-2', 'T4711-2-1'],
    ['T4711-3', 'T4711-3-1'],
  ] as const)
    await model.pauseProcessing((await work(day, stop, { [job]: 'C50' })).processing);
  await forget(day);
  // Tasks with work are only marked as deleted, so that their statuses are not lost. T4711-3-2 has
  // no work and is removed entirely, hence `undefined`.
  expect(await day.readStatuses('T4711-4', 'T4711-3-1', 'T4711-1-1', 'T4711-3-2')).toEqual([
    ...['ANK deleted', 'C50 deleted', 'C50 deleted'],
    undefined,
  ]);
  dispatcher.change({ renew: 'T4711-2-1' });
  await model.requestGroupageServerData();
  // Paused work on a task with a new plan is aborted.
  expect([await paused(day), await day.readStatuses('T4711-2-1', 'T4711-2-1@2')]).toEqual([
    1,
    ['ACP deleted', 'ACP'],
  ]);
  // Loading the tour again removes the deletion marks and keeps the statuses. The task without
  // work returns as a fresh one in `ACP`.
  expect(await day.readStatuses('T4711-4', 'T4711-3-1', 'T4711-1-1', 'T4711-3-2')).toEqual([
    'ANK',
    'C50',
    'C50',
    'ACP',
  ]);

  day.takeReports();
  await open.end();
  const next = await work(day, 'T4711-4', { 'T4711-4': 'ABF' });
  // Only one paused status is left to continue, that of T4711-3-1. The one at T4711-2 was aborted
  // by the new plan.
  expect(await model.continueProcessing(next.processing, ['T4711-3'])).toBe(1);
  await model.endProcessing(next.processing, true);
  await model.triggerDataTransmission();
  // Sorted, because the order between independent processings does not matter here. `C50` for
  // T4711-2-1 must be missing.
  expect(day.takeReports().statuses.sort()).toEqual([
    ...['T4711-1-1 C50', 'T4711-3-1 C50'],
    ...['T4711-4 ABF', 'T4711-4 ANK'],
  ]);
});

test('a stop that the device has closed comes back with a new consignment', async () => {
  const day = await startDay();
  const { dispatcher } = day;
  dispatcher.change({ remove: 'T4711-5-1' });
  dispatcher.change({ remove: 'T4711-5-2' });
  await day.update();
  // Nobody has removed the stop itself. It is closed because both of its consignments are gone.
  expect(await day.readStatuses('T4711-5')).toEqual(['ACP deleted']);
  day.takeReports();
  day.addConsignment('T4711-5', 'T4711-5-3');
  expect(await day.update()).toContain('T4711-5-3 MAD');
  expect(await day.readStatuses('T4711-5', 'T4711-5-3')).toEqual(['ACP', 'NEW']);
  // Goes from the consignment up to its stop and tour, which works only if the revived stop is
  // linked to both again.
  const shown = day.model.getGroupageDataForTasks('job', ['T4711-5-3'], ['pro', 'tra', 'job']);
  expect([shown.tra().getIds(), shown.pro().getIds()]).toEqual([['T4711-5'], ['T4711']]);
  // Only the new consignment and its package are answered; the return of the stop is not reported.
  expect(day.takeReports().answers).toEqual(['T4711-5-3 MAD', 'T4711-5-3-1 MAD']);
});

test('a refused plan is applied with a later change, but only if the state of the stop allows that', async () => {
  // The rounds differ only in the order state of the second `ABF`: with 1100 the later change is
  // refused too, with 1200 it is accepted together with the plan refused before.
  for (const [orderState, answer, held] of [
    [1100, 'MNA', ['ABF', 'NEW deleted', 'NEW deleted']],
    [1200, 'MAD', ['ABF deleted', 'NEW', 'NEW']],
  ] as const) {
    const day = await startDay();
    await (await work(day, 'T4711-4', { 'T4711-4': 'ABF' })).end();
    day.dispatcher.change({ renew: 'T4711-4' });
    await day.update();
    expect(await day.readStatuses('T4711-4', 'T4711-4@2')).toEqual(['ABF', 'NEW deleted']);
    await (await work(day, 'T4711-4', { 'T4711-4': 'ABF' }, orderState)).end();
    day.takeReports();
    // The consignment belongs to the version of the stop that was refused, so it can be accepted
    // only if that version is applied as well.
    day.addConsignment('T4711-4@2', 'T4711-4-3');
    await day.update();
    expect(day.takeReports().answers).toEqual([`T4711-4-3 ${answer}`, `T4711-4-3-1 ${answer}`]);
    expect(await day.readStatuses('T4711-4', 'T4711-4@2', 'T4711-4-3')).toEqual(held);
  }
});

test('a consignment that was refused as too late stays refused when one of its packages changes', async () => {
  const day = await startDay();
  // The finished `ABF` at the stop is what makes the new consignment too late.
  await (await work(day, 'T4711-4', { 'T4711-4': 'ABF' })).end();
  day.addConsignment('T4711-4', 'T4711-4-3');
  await day.update();
  day.dispatcher.change({ renew: 'T4711-4-3-1' });
  day.takeReports();
  await day.update();
  // Only the changed package is answered, and again with a refusal. It must not bring back the
  // consignment above it.
  expect(day.takeReports().answers).toEqual(['T4711-4-3-1@2 MNA']);
  expect(await day.readStatuses('T4711-4-3', 'T4711-4-3-1@2')).toEqual(['NEW deleted', 'NEW deleted']);
});

test('the later status of outer work is kept when inner work ends after a new plan', async () => {
  const day = await startDay({ updateUnchangedTaskRule: everyLevel('true') });
  const { model } = day;
  const outer = await work(day, 'T4711-3', { 'T4711-3-2': 'BEG' }, 1050);
  // The third argument makes `outer` the parent, so the two processings are open at the same time.
  const inner = await model.beginProcessing(false, false, outer.processing);
  enterStatuses(outer.set, { 'T4711-3-1': 'ANK' }, 1050);
  await model.saveStatusWithinProcessing(outer.set, inner);
  // The same consignment now has `ANK` from the inner work and a later `BEG` from the outer work.
  await outer.report({ 'T4711-3-1': 'BEG' }, 1050);
  await model.requestGroupageServerData();
  day.takeReports();
  // The inner work ends first, although its status is the older one. It must not overwrite the
  // later `BEG` of the outer work.
  await model.endProcessing(inner);
  await outer.end();
  await model.triggerDataTransmission();
  expect(day.takeReports().statuses.sort()).toEqual(['T4711-3-1 ANK', 'T4711-3-1 BEG', 'T4711-3-2 BEG']);
});

test('a deleted consignment comes back together with its stop, not before it', async () => {
  const day = await startDay({ useOrderManagementInterface: true });
  const { model, dispatcher } = day;
  await model.deleteGroupageData();
  // Only the consignment gets a new version at first; its stop is renewed later, while work on it
  // is open.
  dispatcher.change({ renew: 'T4711-3-2' });
  await day.update();
  const begun = await work(day, 'T4711-3', { 'T4711-3': 'C50' });
  dispatcher.change({ renew: 'T4711-3' });
  // The driver has finished the stop: the new plan is refused.
  await model.requestDataByRefId(true, 'pro', 'RT4711', 'GROUPAGE_SERVICE_DELIVERY');
  await model.requestGroupageServerData();
  // T4711-3-1 has not been renewed, but it has no valid stop without the refused version, so it
  // stays deleted too.
  expect(await day.readStatuses('T4711-3@2', 'T4711-3-1')).toEqual(['NEW deleted', 'NEW deleted']);
  await model.abortProcessing(begun.processing);
  await model.requestGroupageServerData();
  // The abort has taken back `C50`, so the same plan is now accepted, and the stop and its
  // consignment return in one update.
  expect(await day.readStatuses('T4711-3@2', 'T4711-3-1')).toEqual(['NEW', 'NEW']);
  const shown = model.getGroupageDataForTasks('tra', ['T4711-3@2'], ['tra', 'job']);
  // The new version of the stop has taken over the unchanged consignment as well as the renewed
  // one.
  expect(shown.job().getIds().sort()).toEqual(['T4711-3-1', 'T4711-3-2@2']);
});

test('a stop stays open although the back-end does not send its consignments again', async () => {
  const day = await startDay();
  await day.model.deleteGroupageData();
  day.takeReports();
  day.dispatcher.change({ renew: 'T4711-4' });
  await day.update();
  // A stop is closed when its last consignment is removed, but not when its consignments are
  // merely absent after a reload. So no closing may be reported here.
  expect(day.takeReports().statuses).toEqual([]);
  expect(await day.readStatuses('T4711-4@2')).toEqual(['NEW']);
});

test('a task that the back-end sends without its id does not block the others', async () => {
  const day = await startDay();
  day.dispatcher.change({ renew: 'T4711-3' });
  const find = vi.spyOn(day.dispatcher, 'updateFor');
  onTestFinished(() => find.mockRestore());
  // The spy sits on the instance, so the real method is taken from the prototype. Calling it
  // through `day.dispatcher` would run the mock again without end.
  const { updateFor } = Object.getPrototypeOf(day.dispatcher);
  find.mockImplementation((...asked) => {
    const update = updateFor.apply(day.dispatcher, asked);
    const [job] = update.GroupageService.JobElementList;
    // Adds a copy of a valid job that lacks only its id and has a mapping number of its own. The
    // valid tasks beside it must still be applied.
    update.GroupageService.JobElementList.push({ ...job, TaskId: undefined, MappingId: 99 });
    return update;
  });
  expect(await day.update()).toContain('T4711-3@2 MUD');
});

test('a consignment stays in a reloaded tour when the driver aborts the work on it', async () => {
  const day = await startDay({ useOrderManagementInterface: true });
  const begun = await work(day, 'T4711-1', { 'T4711-1-1': 'C50' });
  await day.model.deleteGroupageData();
  // The tour is loaded again while the work is still open, so the abort afterwards meets tasks
  // that have just come back.
  await day.model.requestGroupageServerData();
  await day.model.abortProcessing(begun.processing);
  // The abort takes back `C50` but must not restore the deletion mark from before the reload.
  expect(await day.readStatuses('T4711-1-1', 'T4711-1-1-1')).toEqual(['ACP', 'NEW']);
});
