/*
 * Turns planned tours into a set of tasks and puts the same set into both the database and the
 * cache, so that a test starts with the two in agreement.
 */
import type { PlannedTour } from '../../../backend/tours';
import type { Registration } from '../data/registrationRecord';
import { GroupageDataAddRepositoryMeta } from '../data/task/groupageDataAddRepositoryMeta';
import { makeTourTasks } from '../data/testing/tourTasks';
import type { Repository } from '../repository/repository';
import type { GroupageCache } from '../tourData/groupageCache';

/** Stores tours as an update of the back-end does. Returns the row id of the registration. */
export async function storeTours(
  repository: Repository,
  cache: GroupageCache,
  registration: Registration,
  tours: readonly PlannedTour[],
): Promise<number> {
  const set = makeTourTasks(tours, cache._makeSet());
  set.forEachItem((task) => {
    const actions = { add: true, insertCurrentStatus: true };
    // Marks every task as new, together with its current status, before the repository receives
    // the set.
    task.meta = { repository: Object.assign(new GroupageDataAddRepositoryMeta(), actions) };
  });
  const registrationId = await repository.saveRegistration(registration);
  await repository.updateServerData(set, registrationId, 'plan');
  // Follows the write to the database, so that the cache is not filled with these tours if storing
  // them fails.
  cache.initialize(set);
  return registrationId;
}
