// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import { Model } from '../../contracts/model';
import { Container } from '../../core/dependencyInjection';
import type { SQLitePlugin } from '../../device/sqlite/plugin';
import { onlineTaskRules } from '../onlineTaskRules';
import { KillableRun } from '../repository/testing/killableRun';
import { startRepository } from '../repository/testing/startRepository';
import { modelWith } from '../testing/modelWith';
import { TaskType } from '../webservice/task/wsqTask';
import { startTestBackend } from '../webservice/testing/startTestBackend';
import { WebserviceQueue } from './webserviceQueue';

const CHECK = 'VehicleCheck/json/SetVehicleCheckResultList';

// Repeats the same run with a growing number of database calls before the kill, then restarts and
// finishes the queue. Whatever the moment, one failed call must be recorded and no task may wait.
test('a check that is refused for good is saved as a failed call once, wherever the app is killed', async () => {
  const backend = await startTestBackend();
  backend.prepare(CHECK, { statusName: 'InvalidData' }, Number.POSITIVE_INFINITY);

  async function start(plugin: SQLitePlugin) {
    const repository = await startRepository(plugin);
    const model = modelWith({
      repository,
      // Offline, so that recorded requests are not sent and can be counted.
      lastOnlineState: false,
      // The constant id is enough, because there is only one task in the queue.
      generateUniqueId: () => 'R1',
      isTrainingModeEnabled: () => false,
      heartbeat: async () => undefined,
      webService: { saveFailedWebserviceCall: () => new Promise(() => undefined) },
    });
    Container.provide(Model, () => model as unknown as Model);
    model.onlineTasks.setRules(onlineTaskRules(model));
    await model.onlineTasks.initialize();
    const queue = new WebserviceQueue();
    queue.initialize(model, {});
    return { queue, repository };
  }

  for (let callsToLive = 1; ; callsToLive++) {
    const plugin = createSqlitePlugin();
    const { repository } = await start(plugin);
    await repository.saveWebserviceTask(TaskType.SetVehicleCheckResult, { params: { Reqdata: {} } });
    // With three tries already stored, the run is meant to reach the giving up instead of a pause.
    // The database is new, so the task has id 1.
    await repository.saveSendTriesToWebserviceTask(1, 3);
    const run = new KillableRun(plugin);
    // Only this start goes through the killable plugin; the preparation before and the restart
    // afterwards use the plain one on the same database.
    const { queue } = await start(run.plugin);
    const survived = await run.survives(callsToLive, () => queue.run());
    const next = await start(plugin);
    await next.queue.run();
    const failed = await next.repository.loadOnlineTasks();
    const waiting = await next.repository.loadNextWebserviceTasks(9);
    // The number of calls stands on both sides only so that a failure shows where the app was
    // killed.
    expect([callsToLive, failed.length, waiting.length]).toEqual([callsToLive, 1, 0]);
    // A run that gets through without being killed has no later point left to try.
    if (survived) break;
  }
});
