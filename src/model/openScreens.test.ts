// @vitest-environment jsdom
/** Entries of a driver on a screen that stays open while its tours change. */
import { expect, test } from 'vitest';
import { moment } from '../core/date';
import { startDay } from './testing/startDay';
import { enterStatuses, workAtStop } from './testing/workAtStop';

type Day = Awaited<ReturnType<typeof startDay>>;

/** Each case returns the actual and the expected result. */
const cases: Record<string, (day: Day) => Promise<[seen: unknown, expected: unknown]>> = {
  'statuses that are entered while all tours are deleted and loaded again are sent': async (day) => {
    const { model, takeReports, readStatuses } = day;
    const stop = await workAtStop(model, 'T4711-3');
    await stop.report({ 'T4711-3-1': 'C50' });
    await model.deleteGroupageData();
    // Read while no tour is loaded: what was reported before remains as deleted, while the
    // untouched T4711-3-2 is gone and reads as undefined. The status C60 is then entered for this
    // missing task, and must reach it when the tours are loaded again.
    const between = await readStatuses('T4711-3', 'T4711-3-1', 'T4711-3-2');
    await stop.report({ 'T4711-3-2': 'C60' });
    await model.requestGroupageServerData();
    await stop.report({ 'T4711-3': 'ATCL' });
    const shown = await readStatuses('T4711-3', 'T4711-3-1', 'T4711-3-2');
    await stop.end();
    await model.triggerDataTransmission();
    return [
      [between, shown, takeReports().statuses],
      [
        ['ACP deleted', 'C50 deleted', undefined],
        ['ATCL', 'C50', 'C60'],
        ['T4711-3 ATCL', 'T4711-3-1 C50', 'T4711-3-2 C60'],
      ],
    ];
  },

  'work that begins on tasks that were deleted before is sent': async ({ model, takeReports }) => {
    // The set is read before the deletion and keeps the tasks in memory.
    // `saveStatusWithinProcessing` must accept it although the processing begins only when the
    // tasks are gone.
    const set = model.getGroupageDataForTasks('tra', ['T4711-2'], ['tra', 'job']);
    await model.deleteGroupageData();
    const processing = await model.beginProcessing();
    enterStatuses(set, { 'T4711-2-1': 'C50' }, 1100);
    await model.saveStatusWithinProcessing(set, processing);
    await model.endProcessing(processing);
    await model.triggerDataTransmission();
    return [takeReports().statuses, ['T4711-2-1 C50']];
  },

  'two pushes confirm each change once, and the second knows the work that ends during the first one':
    async ({ model, dispatcher, takeReports, readStatuses }) => {
      const stop = await workAtStop(model, 'T4711-3');
      await stop.report({ 'T4711-3-1': 'C50' });
      dispatcher.change({ addPickup: 'T4711' });
      // None of the three calls is awaited before the next starts, so the second push and the end
      // of the work overlap with the first push. The three MAD answers must still appear once
      // each, not twice.
      const first = model.requestGroupageServerDataUpdate();
      const second = model.requestGroupageServerDataUpdate();
      const ending = stop.end();
      await Promise.all([first, second, ending]);
      await model.triggerDataTransmission();
      const { answers, statuses } = takeReports();
      return [
        [answers.sort(), statuses, await readStatuses('T4711-3-1')],
        [['T4711-6 MAD', 'T4711-6-1 MAD', 'T4711-6-1-1 MAD'], ['T4711-3-1 C50'], ['C50']],
      ];
    },

  'a checkpoint that is loaded again has the new plan for tasks without work, and no deleted tasks': async ({
    model,
    dispatcher,
    takeReports,
    readStatuses,
  }) => {
    // The first stop is finished before the reload, the second stays open during it. Of the
    // removed tasks, T4711-3-1 has no entry and is only marked as deleted, whereas the C60 of
    // T4711-4-2 must still be sent.
    const done = await workAtStop(model, 'T4711-1');
    await done.report({ 'T4711-1': 'ANK' }, 1050);
    await done.end();
    const open = await workAtStop(model, 'T4711-4');
    await open.report({ 'T4711-4-1': 'C50', 'T4711-4-2': 'C60' });
    dispatcher.change({ remove: 'T4711-3-1' });
    dispatcher.change({ remove: 'T4711-4-2' });
    await model.requestDataByRefId(true, 'pro', 'RT4711', 'GROUPAGE_SERVICE_DELIVERY');
    const shown = await readStatuses(
      'T4711-1',
      'T4711-2',
      'T4711-3-1',
      'T4711-3-2',
      'T4711-4-1',
      'T4711-4-2',
    );
    await open.end();
    await model.triggerDataTransmission();
    return [
      [shown, takeReports().statuses],
      [
        ['ANK', 'NEW', 'ACP deleted', 'NEW', 'C50', 'C60 deleted'],
        ['T4711-1 ANK', 'T4711-4-1 C50', 'T4711-4-2 C60'],
      ],
    ];
  },

  'a stop that the driver has finished stays when its checkpoint is loaded again with another plan for it':
    async ({ model, dispatcher, readStatuses }) => {
      const stop = await workAtStop(model, 'T4711-4');
      await stop.report({ 'T4711-4': 'ABF' });
      await stop.end();
      // The renewed stop is expected under T4711-4@2, marked as deleted, so that ABF is not
      // replaced by NEW. The task T4711-4-1, for which the driver has entered nothing, ends as
      // NEW.
      dispatcher.change({ renew: 'T4711-4' });
      await model.requestDataByRefId(true, 'pro', 'RT4711', 'GROUPAGE_SERVICE_DELIVERY');
      await model.triggerDataTransmission();
      return [await readStatuses('T4711-4', 'T4711-4@2', 'T4711-4-1'), ['ABF', 'NEW deleted', 'NEW']];
    },

  'entries on a screen from training mode are not sent, even after its end': async ({
    model,
    takeReports,
  }) => {
    model.setTrainingMode(true);
    // The switch is not complete when `setTrainingMode` returns, so the state is polled. The
    // second status is entered after training mode is off, but on a stop that was opened in it.
    await expect.poll(() => model.trainingState.state).toBe('on');
    const stop = await workAtStop(model, 'T4711-1');
    await stop.report({ 'T4711-1-1': 'C50' });
    model.setTrainingMode(false);
    await expect.poll(() => model.trainingState.state).toBe('off');
    await stop.report({ 'T4711-1-2': 'C50' });
    await stop.end();
    await model.triggerDataTransmission();
    return [takeReports().statuses, []];
  },

  'a status that is entered while other work is aborted stays': async ({ model, readStatuses }) => {
    const stop = await workAtStop(model, 'T4711-2');
    await stop.report({ 'T4711-2-1': 'C50', 'T4711-2-2': 'C50' });
    const next = await workAtStop(model, 'T4711-2');
    // The abort is not awaited, so C60 is entered while it runs. It takes back the C50 of
    // T4711-2-2, which falls to ACP, but must leave the newer C60 of the other work.
    const taken = model.abortProcessing(stop.processing);
    await next.report({ 'T4711-2-1': 'C60' });
    await taken;
    return [await readStatuses('T4711-2-1', 'T4711-2-2'), ['C60', 'ACP']];
  },

  'the tour of a stop that is open on a screen is not deleted': async ({ model, readStatuses }) => {
    // The subscription makes the stop count as shown. The tour and this stop remain, marked as
    // deleted, while the neighbouring stop and the task below read as undefined.
    const shown = model.getGroupageDataForTasks('tra', ['T4711-2'], ['tra']);
    model.subscribeForChanges(shown);
    await model.markGroupageDataAsDeleted({ pro: ['T4711'] }, moment().subtract(1, 'minute'));
    await model.checkDoneGroupageDataDeletion();
    return [
      await readStatuses('T4711', 'T4711-1', 'T4711-2', 'T4711-2-1'),
      ['NEW deleted', undefined, 'ACP deleted', undefined],
    ];
  },
};

test.each(Object.entries(cases))('%s', async (_name, play) => {
  const day = await startDay();
  // Reports from the start of the day are taken out first, so that a case compares only its own.
  day.takeReports();
  const [seen, expected] = await play(day);
  expect(seen).toEqual(expected);
});
