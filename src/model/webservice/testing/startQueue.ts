import { Container } from '../../../core/dependencyInjection';
import { WebServiceMapper } from '../../../core/objectMapper';
import type { SQLitePlugin } from '../../../device/sqlite/plugin';
import { Repository } from '../../repository/repository';
import type { Sql } from '../../repository/sql';
import { startRepository } from '../../repository/testing/startRepository';
import { QueueValues } from '../../sending/queueValues';
import { WebserviceQueue } from '../../sending/webserviceQueue';
import { GroupageCache } from '../../tourData/groupageCache';
import { mappings } from '../mapping';
import { WebService } from '../webservice';

/**
 * Counts on across runs in one test file, so an id such as R3 is not given out twice.
 */
let nextId = 0;

/**
 * Starts the queue as a run of the app does. To simulate the next run on the same device, pass the database plugin of
 * the earlier run.
 */
export async function startQueue(plugin?: SQLitePlugin) {
  const repository = await startRepository(plugin);
  Container.get(WebServiceMapper).initialize([mappings]);
  const model = {
    isTraining: false,
    /** Failed calls: service, method and request. */
    failedCalls: [] as unknown[][],
    getRepository: () => repository,
    generateUniqueId: () => `R${++nextId}`,
    // Read at each call, so a test can switch `isTraining` after the start.
    isTrainingModeEnabled: () => model.isTraining,
    heartbeat: () => Container.get(WebService).heartbeat(),
    saveFailedWebserviceCall: async (service: string, method: string, params: unknown, statements: Sql[]) => {
      await repository.write(...statements);
      model.failedCalls.push([service, method, params]);
    },
  };
  Container.provide(QueueValues, () => new QueueValues());
  const queue = new WebserviceQueue();
  const cache = new GroupageCache();
  Container.provide(Repository, () => repository);
  Container.provide(WebserviceQueue, () => queue);
  Container.provide(GroupageCache, () => cache);
  queue.initialize(model, await repository.loadWebserviceData());
  // `waiting` asks the repository, so it shows the stored tasks and not the queue's memory.
  return { queue, cache, model, repository, waiting: () => repository.loadNextWebserviceTasks(99) };
}
