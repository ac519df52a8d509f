// @vitest-environment jsdom
import { webcrypto } from 'node:crypto';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startBackend } from '../../backend/backend';
import { depot } from '../../backend/tours';
import { ScriptedDrive } from '../../platform/testing/drive';
import { createSqlitePlugin } from '../../platform/testing/sqlite';
import type { Task } from './data/groupage/tasks';
import { taskLevels } from './data/taskLevel';
import type { Model } from './model';
import { startOnRoad } from './testing/startOnRoad';
import { workAtStop } from './testing/workAtStop';

Object.defineProperty(globalThis, 'crypto', { value: webcrypto });

let starting: Promise<Model> | undefined;

/** A device that has just got its tour. The tests share the app. */
async function startDay() {
  const backend = await startBackend({ appFolder: import.meta.dirname, log: () => undefined, open: true });
  onTestFinished(() => backend.close());
  starting ??= startOnRoad(createSqlitePlugin(), new ScriptedDrive(depot).plugin, {});
  const model = await starting;
  model.webService.client.setBackendUrl(`${backend.url}/DataServices/`);
  await model.deleteGroupageData();
  await model.registration.change({ items: { deviceId: '1', branch: '12', tourNo: '4711', driverNo: '7' } });
  const routeTo = vi.spyOn(model.router, 'routeTo').mockReturnValue(null);
  onTestFinished(() => routeTo.mockRestore());
  const { dispatcher, reports } = backend.state;
  const answers = dispatcher.answersOf('').list;
  await model.requestGroupageServerData();
  await model.triggerDataTransmission();
  return {
    backend,
    model,
    dispatcher,
    /** What the back-end has heard since it was asked last. */
    hear: () => ({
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
    /** As it is in memory; the database has to say the same. */
    look: async (...ids: string[]) => {
      const stored = model._prepareGroupageData(await model._repository.loadGroupageData(taskLevels));
      const describe = (set: typeof stored) =>
        ids.map((id) => {
          const task = taskLevels.map((level) => set.getIdMap()[level][id]).find(Boolean);
          return task && [task.currentStatus.value, ...(task.toTime ? ['deleted'] : [])].join(' ');
        });
      const held = describe(model.groupageCache._data);
      expect(describe(stored)).toEqual(held);
      return held;
    },
    routes: () => routeTo.mock.calls.map(([route]) => route),
  };
}

test('a tour is there once, and the back-end knows it', async () => {
  const { model, hear, look, update } = await startDay();
  const { answers, statuses } = hear();
  expect([answers.length, new Set(answers).size, statuses]).toEqual([78, 78, []]);
  expect(answers.every((answer) => answer.endsWith(' MAD'))).toBe(true);
  expect(await look('T4711', 'T4711-1', 'T4711-5', 'T4711-1-1-1')).toEqual(['NEW', 'ACP', 'ACP', 'NEW']);
  await model.requestGroupageServerData();
  expect(await update()).toEqual([]);
  expect(taskLevels.map((level) => model.groupageCache._data[level]().length)).toEqual([1, 5, 12, 60]);
});

test('what the dispatcher changes reaches the driver, and stands in its place', async () => {
  const { model, dispatcher, hear, look, update } = await startDay();
  hear();
  dispatcher.change({ renew: 'T4711-4', addPickup: 'T4711', remove: 'T4711-5-1' });
  // What has not changed itself is the way up.
  expect((await update()).sort()).toEqual([
    ...['T4711 ADD', 'T4711-4@2 MUD', 'T4711-5 ADD', 'T4711-5-1 MDL', 'T4711-5-1-1 MDL'],
    ...['T4711-6 MAD', 'T4711-6-1 MAD', 'T4711-6-1-1 MAD'],
  ]);
  expect(hear().answers.sort()).toEqual([
    ...['T4711-4@2 MAD', 'T4711-5-1 MDL', 'T4711-5-1-1 MDL'],
    ...['T4711-6 MAD', 'T4711-6-1 MAD', 'T4711-6-1-1 MAD'],
  ]);
  expect(await look('T4711-4', 'T4711-4@2', 'T4711-4-1', 'T4711-5', 'T4711-5-1', 'T4711-6')).toEqual([
    'ACP deleted',
    'NEW',
    'ACP',
    'ACP',
    'ACP deleted',
    'NEW',
  ]);
  const jobsOf = (id: string) => model.getGroupageDataForTasks('tra', [id], ['tra', 'job']).job().getIds();
  expect(jobsOf('T4711-4@2')).toEqual(['T4711-4-1', 'T4711-4-2']);
  expect(await update()).toEqual([]);

  // Its last open consignment.
  dispatcher.change({ remove: 'T4711-5-2' });
  await update();
  const { answers, statuses } = hear();
  expect([answers.length, statuses]).toEqual([7, ['T4711-5 ATCL']]);
  expect(await look('T4711-5')).toEqual(['ACP deleted']);
});

test('an update waits until the driver has ended his work on what it changes', async () => {
  const { model, dispatcher, hear, look, update, routes } = await startDay();
  hear();
  const stop = await workAtStop(model, 'T4711-3');
  await stop.report({ 'T4711-3-1': 'C50' });
  dispatcher.change({ renew: 'T4711-3-1', addPickup: 'T4711' });
  expect(await update()).toEqual([]);
  expect(routes()).toEqual(['resultView']);
  expect(await look('T4711-3-1', 'T4711-3-1@2', 'T4711-6')).toEqual(['C50', undefined, undefined]);
  expect(hear()).toEqual({ answers: [], statuses: [] });

  await stop.end();
  expect(routes()).toEqual(['resultView', 'tourTriggerUpdate']);
  await update();
  expect(await look('T4711-3-1', 'T4711-3-1@2', 'T4711-6')).toEqual(['C50', 'NEW deleted', 'NEW']);
  const { answers, statuses } = hear();
  expect(statuses).toEqual(['T4711-3-1 C50']);
  expect(answers).toContain('T4711-3-1@2 MNA');
});
