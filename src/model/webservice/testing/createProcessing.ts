import { moment } from '../../../core/date';
import { GroupageSet } from '../../data/groupage/groupageSet';
import type { Task } from '../../data/groupage/taskTypes';
import { copyToSend } from '../../data/task/copyToSend';
import type { ProcessingToSend } from '../requests/tourContext';

let nextId = 0;

const setOf = (tasks: readonly Task[]): GroupageSet => {
  const set = new GroupageSet();
  for (const task of tasks) set.addItem(task);
  return set;
};

/**
 * Returns a processing with the driver's work.
 *
 * @param set has the tasks under their ids on the device
 * @param statuses members of the new status of each task, by the id of the task
 * @param added ids of tasks that the driver has made
 */
export function createProcessing(
  set: GroupageSet,
  statuses: Record<string, object>,
  added: readonly string[] = [],
): ProcessingToSend {
  const find = (id: string): Task => {
    const ids = set.getIdMap();
    const task = ids.pro[id] ?? ids.tra[id] ?? ids.job[id] ?? ids.uni[id];
    if (!task) throw new Error(`There is no task ${id}`);
    return copyToSend(task);
  };
  const reported = Object.entries(statuses).map(([id, members]) => {
    const task = find(id);
    Object.assign(task.currentStatus, { datetime: moment(), ...members });
    return task;
  });
  return { processingRefId: `P${++nextId}`, status: [setOf(reported)], tasks: setOf(added.map(find)) };
}
