import type { GroupageSet } from '../../model/data/groupage/groupageSet';
import type { Task } from '../../model/data/groupage/tasks';

/** What a module holds of a task now: an update replaces the tasks of open screens. */
export function heldTask<Held extends Task>(set: GroupageSet, task: Held): Held {
  const held: Task | undefined = set.getIdMap()[task.getLevel()][task.taskRefId];
  return (held as Held | undefined) ?? task;
}
