/** Runs in the page: measures how long the database works on the tours of a depot. */
import { makeDepot } from '../../backend/tours';
import { moment } from '../../src/core/date';
import type { Task } from '../../src/model/data/groupage/taskTypes';
import { Registration } from '../../src/model/data/registrationRecord';
import { GroupageDataAddRepositoryMeta } from '../../src/model/data/task/groupageDataAddRepositoryMeta';
import { taskLevels } from '../../src/model/data/taskLevel';
import { makeTourTasks } from '../../src/model/data/testing/tourTasks';
import { SendState } from '../../src/model/repository/sendState';
import { openRepository } from '../browser/entries';

/** Returns the milliseconds of each step. */
export async function timeStoredTours(packages: number): Promise<Record<string, number>> {
  const times: Record<string, number> = {};
  // The result is passed on so that later steps can work with it. If `act` fails, its name gets no
  // entry and the error ends the whole measurement.
  const time = async <Result>(name: string, act: () => Promise<Result>): Promise<Result> => {
    const start = performance.now();
    const result = await act();
    times[name] = performance.now() - start;
    return result;
  };
  // Opening the database, saving the registration and building the tasks happen outside `time`, so
  // they count in no step.
  const repository = await openRepository();
  const registrationId = await repository.saveRegistration(new Registration());
  const update = makeTourTasks(makeDepot(packages));
  update.forEachItem((task: Task) => {
    const actions = new GroupageDataAddRepositoryMeta();
    task.meta = { repository: Object.assign(actions, { add: true, insertCurrentStatus: true }) };
    task.status = [task.createStatus(moment(), 'MAD') as never];
  });

  await time('An update is stored', () => repository.updateServerData(update, registrationId, 'update'));
  // Not measured. The id has to be the one given to `updateServerData` above.
  await repository.updateProcessingSendState(['update']);
  const set = await time('All are loaded', () => repository.loadGroupageData(taskLevels));
  // With fewer tasks than were stored, the following steps would have less work and their times
  // would mislead.
  if (set.getItemCount() !== update.getItemCount()) throw new Error('Tasks are missing');
  const toBeSent = SendState.SEND_STATE_TO_BE_SENT;
  const now = moment();
  set.forEachItem((task: Task) => {
    task.currentStatus = task.createStatus(now, 'ACP', 1090) as never;
  });
  await time('A status of each is stored and ended', async () => {
    // One id ties the three calls together: the processing begins, takes the statuses of the whole
    // set, and then ends. Their times are added up in one step.
    const id = repository.nextAutoId('processing');
    await repository.beginProcessing(id, registrationId, 'work');
    await repository.addStatusWithinProcessing(set, id);
    await repository.endProcessing(id, null, toBeSent);
  });
  // Asks for the same send state that `endProcessing` got, so this has to run after that step and
  // before the deletion.
  await time('They are read for sending', () => repository.loadUnsentGroupageData(toBeSent, () => null));
  await time('All are deleted', () => repository.deleteGroupageData());
  return times;
}
