/*
 * Tallies the children of a task by follow-up group, looking up the master data for each child's
 * checkpoint and status.
 */
import type { MdStatus } from '../../masterData/mdStatus';
import type { StatusCounter } from '../../masterData/mdStatusCounter';
import type { Task } from '../../model/data/groupage/taskTypes';
import type { TaskLevel } from '../../model/data/taskLevel';

/** Counts tasks by the groups that the follow-up rules of their parent use. */
export function countForFollowUp(
  mdStatus: MdStatus,
  level: TaskLevel,
  children: readonly Task[],
): StatusCounter {
  const counter = mdStatus.getEmptyStatusCounter(level);
  counter.items = children.length;
  for (const { checkpoint, currentStatus } of children) {
    const master = mdStatus.getStatus(checkpoint, level, currentStatus.value);
    // A child without master data counts in `items` only: with three children, one of them
    // unknown, `items` is 3 and the groups add up to 2.
    if (!master) continue;
    const { followUpGroup } = master.base;
    counter[followUpGroup] = counter[followUpGroup]! + 1;
    if (master.server.flags.movement) counter.movement = counter.movement! + 1;
  }
  return counter;
}
