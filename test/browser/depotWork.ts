/** Runs in the page: stores a depot, works on it and passes the statuses to the queue, until the page is killed. */
import { makeDepot } from '../../backend/tours';
import { moment } from '../../src/core/date';
import { Registration } from '../../src/model/data/registrationRecord';
import { GroupageDataAddRepositoryMeta } from '../../src/model/data/task/groupageDataAddRepositoryMeta';
import { taskLevels } from '../../src/model/data/taskLevel';
import { makeTourTasks } from '../../src/model/data/testing/tourTasks';
import type { Repository } from '../../src/model/repository/repository';
import { SendState } from '../../src/model/repository/sendState';
import { sql } from '../../src/model/repository/sql';
import { PACKAGES, PACKAGES_AT_ONCE } from './depotSize';
import { openRepository } from './entries';

const { SEND_STATE_IN_PROGRESS, SEND_STATE_TO_BE_SENT } = SendState;

async function storeDepot(repository: Repository, registrationId: number): Promise<void> {
  const update = makeTourTasks(makeDepot(PACKAGES));
  update.forEachItem((task) => {
    const actions = new GroupageDataAddRepositoryMeta();
    task.meta = { repository: Object.assign(actions, { add: true, insertCurrentStatus: true }) };
  });
  await repository.updateServerData(update, registrationId, 'update');
}

/**
 * Returns the statuses of ended processings that are not in the queue yet, each with its package, and the ids of these
 * processings.
 */
async function readWaiting(repository: Repository) {
  const processings = await repository.loadUnsentGroupageData(SEND_STATE_TO_BE_SENT, () => null);
  const sets = processings.flatMap(({ status }) => status);
  return {
    statuses: sets.flatMap((set) =>
      Array.from(set.uni(), ({ taskRefId, currentStatus }) => `${currentStatus.value} ${taskRefId}`),
    ),
    refIds: processings.map(({ processingRefId }) => processingRefId),
  };
}

/** Moves these statuses to the queue in one transaction. */
async function handOver(repository: Repository): Promise<void> {
  const { statuses, refIds } = await readWaiting(repository);
  await repository.saveWebserviceTasks(
    [{ taskType: 'test', parameters: statuses }],
    repository.changeSendStateSql(refIds),
  );
}

/** Works until the page is killed. The pieces of work are numbered, and their statuses have the number as value. */
export async function work(first: number, onEnded: (work: number) => Promise<void>): Promise<void> {
  const repository = await openRepository();
  const { dbId } = await repository.loadRegistration();
  const registrationId = dbId || (await repository.saveRegistration(new Registration()));
  for (const id of await repository.getProcessingsBySendState(SEND_STATE_IN_PROGRESS))
    await repository.abortProcessing(id);
  if ((await repository.loadGroupageData('pro')).getItemCount() === 0)
    await storeDepot(repository, registrationId);
  const set = await repository.loadGroupageData(taskLevels);

  for (let number = first; ; number++) {
    const id = repository.nextAutoId('processing');
    await repository.beginProcessing(id, registrationId, `work ${number}`);
    const start = (number * PACKAGES_AT_ONCE) % PACKAGES;
    for (const unit of set.uni().slice(start, start + PACKAGES_AT_ONCE))
      unit.currentStatus = unit.createStatus(moment(), String(number));
    const stored = repository.addStatusWithinProcessing(set, id);
    set.resetChanged();
    await stored;
    await repository.endProcessing(id, null, SEND_STATE_TO_BE_SENT);
    await onEnded(number);
    if (number % 3 === 0) await handOver(repository);
  }
}

export async function loadWork() {
  const repository = await openRepository();
  const tasks = await repository.loadNextWebserviceTasks(Number.MAX_SAFE_INTEGER);
  const { statuses } = await readWaiting(repository);
  return {
    packages: (await repository.loadGroupageData('uni')).uni().length,
    faults: Array.from(await repository.select(sql`PRAGMA foreign_key_check`)),
    /** All statuses that are to be sent: "5 T5001-1-1-1" is the status that the package has got in piece of work 5. */
    statuses: [...tasks.flatMap(({ parameters }) => parameters as string[]), ...statuses],
  };
}
