/*
 * Follows the driver's work from its begin to the reports that arrive at a test back-end. Each
 * test starts a device on an SQLite plugin, enters statuses within processings, and then ends,
 * aborts, pauses or continues them. Two views are compared: the statuses in the device's cache,
 * and the list that the back-end has received. Handing the same plugin to a second start plays a
 * restart of the app, because the database outlives the run. The last test does this after a kill
 * at one database call after another.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Backend } from '../../../backend/backend';
import { dayTour } from '../../../backend/tours';
import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import type { SQLitePlugin } from '../../device/sqlite/plugin';
import type { GroupageSet } from '../data/groupage/groupageSet';
import { Image } from '../data/image';
import type { Processing } from '../data/task/processing';
import { taskLevels } from '../data/taskLevel';
import { SendState } from '../repository/sendState';
import { KillableRun } from '../repository/testing/killableRun';
import { startDevice } from '../testing/startDevice';
import { storeTours } from '../testing/storeTours';
import { enterStatuses } from '../testing/workAtStop';
import { startTestBackend } from '../webservice/testing/startTestBackend';

const tour = { ...dayTour, stops: dayTour.stops.slice(0, 2) };

/** Starts the app. With the plugin of an earlier run, it has the data of that run. */
async function start(plugin: SQLitePlugin) {
  const run = await startDevice(plugin, {
    transmitGeoTrack: async () => undefined,
    geoFenceMonitor: { updateGeoFenceState: () => undefined },
  });
  const { model, repository, cache, record } = run;
  // Only an empty database gets the tour. A restarted run has to keep the statuses that the
  // earlier run stored.
  if (!(await repository.hasTours())) await storeTours(repository, cache, record, [tour]);
  record.dbId = (await repository.loadRegistration()).dbId;
  await model.fillGroupageCache();
  // Ids are looked up in the maps of all levels, so callers need not say whether they mean a stop
  // or a job.
  const findValue = (id: string) =>
    taskLevels.map((level) => cache._data.getIdMap()[level][id]).find(Boolean)?.currentStatus.value;
  return {
    ...run,
    valuesOf: (...ids: string[]) => ids.map(findValue).join(' '),
    /** @param values the new statuses, by the ids of the tasks */
    report: async (processing: Processing, values: Record<string, string>): Promise<GroupageSet> => {
      // The statuses are entered in a set taken from the cache, and reach the processing only by
      // the save below.
      const set = cache.getData(taskLevels);
      enterStatuses(set, values, 1050);
      await model.saveStatusWithinProcessing(set, processing);
      return set;
    },
  };
}

let backend: Backend;
// A new back-end for each test, so that reports of one test do not show up in the next.
beforeEach(async () => {
  backend = await startTestBackend();
});

/**
 * Keeps the order in which the back-end lists the reports, so the tests also check the sequence.
 */
const heard = () => backend.state.reports.statuses.map(({ id, value }) => `${id} ${value}`).join(', ');

test('inner work is sent with the outer one, and undone work leaves no trace', async () => {
  const { model, valuesOf, report } = await start(createSqlitePlugin());
  const outer = await model.beginProcessing();
  await report(outer, { 'T4711-1': 'ANK' });
  const inner = await model.beginProcessing(false, false, outer);
  await report(inner, { 'T4711-1-1': 'C50' });
  await model.endProcessing(inner);
  // A second nested processing overwrites what the outer and the ended inner one have set.
  const lost = await model.beginProcessing(false, false, outer);
  await report(lost, { 'T4711-1-1': 'C60', 'T4711-1-2': 'C60', 'T4711-1': 'ABF' });
  expect(valuesOf('T4711-1', 'T4711-1-1', 'T4711-1-2')).toBe('ABF C60 C60');
  await model.abortProcessing(lost);
  // Each task falls back to its last status outside the undone work: the stop to ANK of the outer
  // processing, the first job to C50 of the ended inner one, the second job to ADD.
  expect(valuesOf('T4711-1', 'T4711-1-1', 'T4711-1-2')).toBe('ANK C50 ADD');
  // Ending the inner processing has sent nothing, because the outer one is still open.
  expect(heard()).toBe('');
  await model.endProcessing(outer);
  await model.webserviceQueue.run();
  expect(heard()).toBe('T4711-1 ANK, T4711-1-1 C50');
  // The processing has ended already. Ending and aborting it again, even at the same time, must
  // neither fail nor take back the status.
  await Promise.all([model.endProcessing(outer), model.abortProcessing(outer)]);
  expect(valuesOf('T4711-1')).toBe('ANK');
});

test('a status can be sent without becoming the current one', async () => {
  const { model, valuesOf, report } = await start(createSqlitePlugin());
  const processing = await model.beginProcessing();
  await report(processing, { 'T4711-1': 'CHO' });
  await model.endProcessing(processing, false, true);
  await model.webserviceQueue.run();
  // The back-end has received CHO, while the task on the device is back at ADD.
  expect([valuesOf('T4711-1'), heard()]).toEqual(['ADD', 'T4711-1 CHO']);
});

test('preliminary work is sent after a confirmation, or undone', async () => {
  const { model, valuesOf, report } = await start(createSqlitePlugin());
  const workOn = async (values: Record<string, string>, preliminary: boolean, confirm = false) => {
    const processing = await model.beginProcessing(preliminary);
    await report(processing, values);
    await model.endProcessing(processing, confirm);
    await model.webserviceQueue.run();
  };
  // Both stops are reported in one preliminary processing, which is held back when it ends.
  await workOn({ 'T4711-1': 'ANK', 'T4711-2': 'ANK' }, true);
  expect(heard()).toBe('');
  // This work confirms, but touches only the first stop.
  await workOn({ 'T4711-1': 'ABF' }, false, true);
  // The held ANK of the first stop goes out before the new ABF. The ANK of the second stop keeps
  // waiting.
  expect(heard()).toBe('T4711-1 ANK, T4711-1 ABF');
  await model.abortPreliminaryProcessings();
  // Undoing the rest resets only the second stop; the confirmed work stays.
  expect(valuesOf('T4711-1', 'T4711-2')).toBe('ABF ADD');
});

test('paused work can be continued in another processing', async () => {
  const { model, repository, valuesOf, report } = await start(createSqlitePlugin());
  const first = await model.beginProcessing();
  await report(first, { 'T4711-1-1': 'C50' });
  // Only an outermost processing can be paused. The refusal leaves the first one usable, as the
  // next step shows.
  await expect(model.pauseProcessing(await model.beginProcessing(false, false, first))).rejects.toThrow(
    'nested',
  );
  await model.pauseProcessing(first);
  const second = await model.beginProcessing();
  // The work is found by its stop. One job below that stop had a status, hence 1.
  expect(await model.continueProcessing(second, ['T4711-1'])).toBe(1);
  // The continued task is noted in the new processing. This matters because a processing without
  // noted tasks is undone when it is paused.
  expect(Object.keys(second.tasks)).toEqual(['T4711-1-1']);
  await model.endProcessing(second);
  await model.webserviceQueue.run();
  expect([valuesOf('T4711-1-1'), heard()]).toEqual(['C50', 'T4711-1-1 C50']);
  // A processing without statuses is not kept.
  await model.pauseProcessing(await model.beginProcessing());
  // Neither the empty processing nor the first one, whose work has moved to the second, is left as
  // paused.
  expect(await repository.getProcessingsBySendState(SendState.SEND_STATE_PAUSED)).toEqual([]);
});

/** Begins work with a photo, on a device that keeps the photos of undone work. */
async function photograph() {
  const plugin = createSqlitePlugin();
  const run = await start(plugin);
  run.model.mdSettings.overrideSettings({ imageCapture: { useImagePool: true } });
  // Removes the override even if the test fails, so that it cannot affect later tests.
  onTestFinished(() => run.model.mdSettings.overrideSettings(null));
  const image = Object.assign(new Image(), { id: 'I1' });
  const processing = await run.model.beginProcessing();
  const set = run.cache.getData(taskLevels);
  enterStatuses(set, { 'T4711-1-1': 'C50' }, 1100);
  // The photo is attached before the save, so it is stored as part of the status.
  set.getIdMap().job['T4711-1-1']!.currentStatus.image = [image];
  await run.model.saveStatusWithinProcessing(set, processing, true);
  // Looks into the pool of this run unless another run is given, such as one after a restart.
  const inPool = async ({ repository } = run) => (await repository.loadImagesFromPool()).map(({ id }) => id);
  return { ...run, plugin, image, processing, inPool };
}

test('photos are only removed from the pool if the work ends', async () => {
  const { model, repository, image, processing, inPool } = await photograph();
  await repository.saveImagesToPool([image]);
  // Only the next write fails; it stands for a database that refuses the end of the work.
  const write = vi.spyOn(repository, 'write').mockRejectedValueOnce(new Error('full'));
  await expect(model.endProcessing(processing)).rejects.toThrow('full');
  // After the failure the processing is still open and the photo still in the pool, so the driver
  // can try again.
  expect([processing.isValid(), await inPool()]).toEqual([true, ['I1']]);
  write.mockRestore();
  // Whether this second attempt rejects is left open. What counts is that the processing has ended
  // and the photo has left the pool.
  await model.endProcessing(processing).catch(() => undefined);
  expect([processing.isValid(), await inPool()]).toEqual([false, []]);
});

test('photos of work that cannot be continued after a restart are kept in the pool', async () => {
  const { plugin, inPool } = await photograph();
  // The pool is empty before the restart, so a photo found there later must come from the undone
  // work.
  expect(await inPool()).toEqual([]);
  // The work was begun without resume data, so the restart undoes it: the job is back at ADD, and
  // its photo is in the pool.
  const next = await start(plugin);
  expect([next.valuesOf('T4711-1-1'), await inPool(next)]).toEqual(['ADD', ['I1']]);
});

/** The driver's work at a stop. Only the second step can be continued after a restart. */
const steps: { resumeData?: object; values: Record<string, string>[] }[] = [
  { values: [{ 'T4711-1': 'ANK' }, { 'T4711-1-1': 'C50' }] },
  { resumeData: { step: 1 }, values: [{ 'T4711-1-2': 'C50' }, { 'T4711-1-3': 'C60' }] },
];

/** Continues the work where the last run of the app has ended. */
async function workAtStop(plugin: SQLitePlugin): Promise<void> {
  const { model, report, valuesOf } = await start(plugin);
  for (const [step, { resumeData, values }] of steps.entries()) {
    const ids = values.flatMap((entry) => Object.keys(entry));
    const all = values.flatMap((entry) => Object.values(entry)).join(' ');
    // A step is recognised by the number in its resume data. The first step has none and is never
    // offered.
    const offered = model.getResumableProcessings().find((entry) => entry.resumeData.step === step);
    const held = valuesOf(...ids);
    // Work that is not offered must be there completely or not at all. For the first step that is
    // "ANK C50" or "ADD ADD"; "ANK ADD" would be a half-finished step.
    if (!offered) expect([all, ids.map(() => 'ADD').join(' ')]).toContain(held);
    // The step was finished by an earlier run; doing it again would report it twice.
    if (!offered && held === all) continue;
    const processing = offered?.prcRef ?? (await model.beginProcessing(false, false, null, resumeData));
    // Continued work may already hold its first entry. Then only the entries whose tasks are still
    // at ADD are reported.
    for (const entry of values)
      if (!offered || valuesOf(...Object.keys(entry)) === 'ADD') await report(processing, entry);
    await model.endProcessing(processing);
  }
  // Also runs if all steps were skipped, because the last run may have been killed after ending
  // the work but before sending it.
  await model.workTransmission.enqueue();
  await model.webserviceQueue.run();
}

test('work at a stop arrives once and in order, at whatever database call the app is killed', async () => {
  // Has no upper limit: each round lets the app live for one more database call, until a run gets
  // through.
  for (let callsToLive = 1; ; callsToLive++) {
    backend = await startTestBackend();
    const plugin = createSqlitePlugin();
    // Stores the tour with the plain plugin, so that the kills hit the work at the stop and not
    // this preparation.
    await start(plugin);
    const run = new KillableRun(plugin);
    const survived = await run.survives(callsToLive, () => workAtStop(run.plugin));
    // The restart after the kill. It uses the plain plugin and must complete whatever is left.
    await workAtStop(plugin);
    const evening = 'T4711-1 ANK, T4711-1-1 C50, T4711-1-2 C50, T4711-1-3 C60';
    // The number of calls stands on both sides, so that a failure shows at which call the app was
    // killed.
    expect([callsToLive, heard()]).toEqual([callsToLive, evening]);
    await backend.close();
    // Checked last, so the round without a kill is verified too; there the second run must not
    // send anything again.
    if (survived) break;
  }
});
