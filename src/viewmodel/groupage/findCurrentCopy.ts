import type { GroupageSet } from '../../model/data/groupage/groupageSet';
import type { Task } from '../../model/data/groupage/taskTypes';

/** Returns the present copy of a task in the module's data, because updates replace the tasks of open screens. */
export function findCurrentCopy<Held extends Task>(set: GroupageSet, task: Held): Held {
  const held: Task | undefined = set.getIdMap()[task.getLevel()][task.taskRefId];
  return (held as Held | undefined) ?? task;
}
