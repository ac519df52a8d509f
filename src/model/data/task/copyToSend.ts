import type { Task } from '../groupage/taskTypes';

const parentOf = (task: Task): Task | undefined => ('parent' in task ? task.parent.peek()[0] : undefined);

/** Copies a task for sending. The copy has the ids of its parent and its tour, because it has no relations. */
export function copyToSend(task: Task): Task {
  const parent = parentOf(task);
  let tour: Task | undefined = parent;
  while (tour && tour.getLevel() !== 'pro') tour = parentOf(tour);
  return Object.assign(task.clone() as Task, {
    parent_taskRefId: parent?.taskRefId,
    parent_hostTaskRefId: parent?.hostTaskRefId,
    parent_refId: parent?.refId,
    pro_refId: tour?.refId,
    pro_taskRefId: tour?.taskRefId,
  });
}
