import { webcrypto } from 'node:crypto';
import { expect, onTestFinished, vi } from 'vitest';
import { startBackend } from '../../../backend/backend';
import { dayTour, depot, type PlannedStop } from '../../../backend/tours';
import { ScriptedDrive } from '../../../platform/testing/drive';
import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import type { Task } from '../data/groupage/taskTypes';
import { Processing } from '../data/task/processing';
import { taskLevels } from '../data/taskLevel';
import type { Model } from '../model';
import { SendState } from '../repository/sendState';
import { startDrivingDevice } from './startDrivingDevice';

Object.defineProperty(globalThis, 'crypto', { value: webcrypto });

let starting: Promise<Model> | undefined;

/**
 * Starts a day: a device that has just got its tour, and a dispatcher who can change the plan. All tests of a file
 * share the app.
 */
export async function startDay(groupage: object = {}, tour = dayTour) {
  const backend = await startBackend({ appFolder: import.meta.dirname, log: () => undefined, open: true });
  if (tour !== dayTour) backend.state.dispatcher.tours = [tour];
  onTestFinished(() => backend.close());
  starting ??= startDrivingDevice(createSqlitePlugin(), new ScriptedDrive(depot).plugin, {});
  const model = await starting;
  model.mdSettings.overrideSettings(null);
  model.mdSettings.overrideSettings({ core: { groupage } });
  model.webService.client.setBackendUrl(`${backend.url}/DataServices/`);
  // Closes the screens of the last test.
  model.groupageCache.getSubscribedDataSets().length = 0;
  for (const processing of model.openWork.list()) await model.abortProcessing(processing);
  await model.abortPreliminaryProcessings();
  for (const prcId of await model.repository.getProcessingsBySendState(SendState.SEND_STATE_PAUSED))
    await model.abortProcessing(new Processing(prcId));
  await model.deleteGroupageData();
  await model.registration.change({ items: { deviceId: '1', branch: '12', tourNo: '4711', driverNo: '7' } });
  const routeTo = vi.spyOn(model.router, 'routeTo').mockReturnValue(null);
  onTestFinished(() => routeTo.mockRestore());
  const asked = vi.spyOn(model.webService, 'getGroupageData');
  onTestFinished(() => asked.mockRestore());
  const { dispatcher, reports } = backend.state;
  const answers = dispatcher.answersOf('').list;
  await model.requestGroupageServerData();
  await model.triggerDataTransmission();
  return {
    backend,
    model,
    dispatcher,
    /** Returns and clears what the back-end has received since the last call. */
    takeReports: () => ({
      answers: answers.splice(0),
      statuses: reports.statuses.splice(0).map(({ id, value }) => `${id} ${value}`),
    }),
    update: async () => {
      const summary = await model.requestGroupageServerDataUpdate();
      await model.triggerDataTransmission();
      return taskLevels.flatMap((level) =>
        Array.from(summary[level]() as readonly Task[]).map(
          ({ taskRefId, target }) => `${taskRefId} ${target.value}`,
        ),
      );
    },
    /** Returns the current statuses of tasks in memory, and expects the same ones in the database. */
    readStatuses: async (...ids: string[]) => {
      const stored = model.storedTours.complete(await model.repository.loadGroupageData(taskLevels));
      const describe = (set: typeof stored) =>
        ids.map((id) => {
          const task = taskLevels.map((level) => set.getIdMap()[level][id]).find(Boolean);
          return task && [task.currentStatus.value, ...(task.toTime ? ['deleted'] : [])].join(' ');
        });
      const held = describe(model.groupageCache._data);
      expect(describe(stored)).toEqual(held);
      return held;
    },
    /** Returns the children of a task in memory, and expects the same ones in the database. */
    listBelow: async (id: string) => {
      const stored = await model.repository.loadGroupageData(taskLevels);
      const list = (set: typeof stored) => {
        const relations = taskLevels.flatMap((level) => [
          ...(set.getIdMap()[level][id]?.childRelation ?? []),
        ]);
        const tasks = relations.map(({ child }) => child as Task | undefined);
        return tasks.flatMap((task) => (task && !task.toTime ? task.taskRefId : [])).sort();
      };
      const held = list(model.groupageCache._data);
      expect(list(stored)).toEqual(held);
      return held;
    },
    /** Makes the dispatcher add a consignment to a stop. */
    addConsignment: (stopId: string, id: string) => {
      const label = id.replace(/\D/g, '');
      const packages = [{ id: `${id}-1`, label: `${label}1`, packing: 'EP', weight: 5 }];
      const add = (stop: PlannedStop) =>
        stop.id === stopId
          ? { ...stop, consignments: [...stop.consignments, { id, label, packages }] }
          : stop;
      dispatcher.tours = dispatcher.tours.map((tour) => ({ ...tour, stops: tour.stops.map(add) }));
    },
    /** Delays the next answer about tours until something else has happened. */
    holdAnswer: (meanwhile: () => Promise<unknown>) => {
      const ask = model.webService.getGroupageData.bind(model.webService);
      asked.mockImplementationOnce(async (...question) => {
        const answer = await ask(...question);
        await meanwhile();
        return answer;
      });
    },
    /** Simulates that the app is killed and starts again: open screens are lost, but running writes still succeed. */
    restart: async () => {
      for (const set of Array.from(model.groupageCache.getSubscribedDataSets()))
        model.unsubscribeForChanges(set);
      model.tourUpdates.pendingDeferredUpdateData = undefined;
      model.openWork.forget();
      await model.fillGroupageCache();
    },
    routes: () => routeTo.mock.calls.map(([route]) => route),
  };
}
