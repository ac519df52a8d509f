import { moment } from '../../../core/date';
import { GroupageSet } from '../../data/groupage/groupageSet';
import type { Task } from '../../data/groupage/tasks';
import type { ProcessingToSend } from '../requests/tourContext';

let nextId = 0;

/** A copy that names its parent and its tour, as the model makes it for sending. */
function toSend(task: Task): Task {
  const copy: Task = task.clone();
  const parent: Task | undefined = 'parent' in task ? task.parent()[0] : undefined;
  const tour = task.pro()[0];
  return Object.assign(copy, {
    parent_taskRefId: parent?.taskRefId,
    parent_hostTaskRefId: parent?.hostTaskRefId,
    pro_refId: tour?.refId,
    pro_taskRefId: tour?.taskRefId,
  });
}

const setOf = (tasks: readonly Task[]): GroupageSet => {
  const set = new GroupageSet();
  for (const task of tasks) set.addItem(task);
  return set;
};

/**
 * What a driver did within one piece of work.
 *
 * @param set keyed by the ids of the device
 * @param statuses members of the new status of each task, by its id
 * @param added the ids of tasks that he has made
 */
export function workOn(
  set: GroupageSet,
  statuses: Record<string, object>,
  added: readonly string[] = [],
): ProcessingToSend {
  const find = (id: string): Task => {
    const ids = set.getIdMap();
    const task = ids.pro[id] ?? ids.tra[id] ?? ids.job[id] ?? ids.uni[id];
    if (!task) throw new Error(`There is no task ${id}`);
    return toSend(task);
  };
  const reported = Object.entries(statuses).map(([id, members]) => {
    const task = find(id);
    Object.assign(task.currentStatus, { datetime: moment(), ...members });
    return task;
  });
  return { processingRefId: `P${++nextId}`, status: [setOf(reported)], tasks: setOf(added.map(find)) };
}
