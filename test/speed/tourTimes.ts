/** Runs in the page: measures how long the app works on the tours of a depot in memory. */
import { makeDepot } from '../../backend/tours';
import { moment } from '../../src/core/date';
import { GroupageDataAddRepositoryMeta } from '../../src/model/data/task/groupageDataAddRepositoryMeta';
import { taskLevels } from '../../src/model/data/taskLevel';
import { makeTourTasks } from '../../src/model/data/testing/tourTasks';
import { GroupageCache } from '../../src/model/tourData/groupageCache';

/** Returns the milliseconds of each step. */
export function timeTours(packages: number): Record<string, number> {
  const times: Record<string, number> = {};
  // Works for synchronous steps only: with a promise, the clock would stop before its work is
  // done.
  const time = <Result>(name: string, act: () => Result): Result => {
    const start = performance.now();
    const result = act();
    times[name] = performance.now() - start;
    return result;
  };
  const depot = makeDepot(packages);
  const cache = new GroupageCache();
  // Built from the same depot as the cache's content, but as a set of its own, and before any
  // clock starts.
  const update = makeTourTasks(depot);
  update.forEachItem((task) => {
    const repository = new GroupageDataAddRepositoryMeta();
    task.meta = { repository: Object.assign(repository, { update: true, insertCurrentStatus: true }) };
  });

  // The inner `time` ends before `initialize` is called, so only making and filling the set is
  // measured, not handing it to the cache.
  cache.initialize(time('A set is filled', () => makeTourTasks(depot, cache._makeSet())));
  const set = time('It is copied out of the cache', () => cache.getData(taskLevels, null, { toTime: false }));
  cache.subscribeForChanges(set);
  time('All statuses change, and screens get them', () => {
    const now = moment();
    set.forEachItem((task) => {
      task.currentStatus = task.createStatus(now, 'ACP', 1090) as never;
    });
    // Has to follow the loop, because the map of changed ids is read from the set here. Both the
    // new statuses and the passing on of the changes count in this step.
    cache.cloneChanges(set.getChangedIdMap(true), set);
  });
  time('An update of all is merged', () => cache.updateData(update));
  // Only the ids of the `pro` level are passed, yet the check below demands that no item of any
  // level is left.
  time('All are deleted', () =>
    cache.deleteDataTasks({ pro: cache._data.pro().map((tour) => tour.taskRefId) }),
  );
  if (cache._data.getItemCount() > 0) throw new Error('Tasks are left');
  return times;
}
