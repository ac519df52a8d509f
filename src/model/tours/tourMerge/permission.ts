import type { GroupageSet } from '../../data/groupage/groupageSet';
import { parentsOf } from '../../data/groupage/removing';
import type { Task } from '../../data/groupage/taskTypes';
import { taskLevels } from '../../data/taskLevel';
import { requestOf } from './groupageDataRequestMeta';
import { allows, type MergeRules } from './mergeRules';

/** Returns the ids of groups in which several new tasks claim to be the active version, with the ids of these tasks. */
export function findDuplicates(set: GroupageSet): [taskGroupId: string, taskRefIds: string[]][] {
  const duplicates: [string, string[]][] = [];
  for (const level of taskLevels) {
    const groups = new Map<string, string[]>();
    for (const task of set[level]() as readonly Task[]) {
      const { taskGroupId, taskRefId } = task;
      // Without a group a task has no other versions.
      if (taskGroupId && requestOf(task).addRequested)
        groups.set(taskGroupId, [...(groups.get(taskGroupId) ?? []), taskRefId]);
    }
    duplicates.push(...Array.from(groups).filter(([, taskRefIds]) => taskRefIds.length > 1));
  }
  return duplicates;
}

/** Returns the first parent that is not deleted, or else the first one. */
function findParent(task: Task): Task | undefined {
  const parents = parentsOf(task);
  return parents.find(({ toTime }) => !toTime) ?? parents[0];
}

/**
 * Whether the rules allow an update of the task. Paused work on the task is ignored, because it is undone when the task
 * changes.
 */
function allowsUpdate(task: Task, { allowUpdate }: MergeRules): boolean {
  const { currentStatus } = task;
  const { formerStatus } = task.meta;
  if (!formerStatus) return allows(allowUpdate, task);
  task._currentStatus(formerStatus);
  try {
    return allows(allowUpdate, task);
  } finally {
    task._currentStatus(currentStatus);
  }
}

/**
 * Whether the parent of the task allows an update. If the same answer adds the parent, the decision on the parent is
 * used.
 */
function parentAllowsUpdate(task: Task, rules: MergeRules): boolean {
  const parent = findParent(task);
  if (!parent) return true;
  const { addRequested, isLocallyUnkown, isLocallyDeleted, isRevived } = requestOf(parent);
  if (isRevived || (addRequested && (isLocallyUnkown || isLocallyDeleted))) return parent.meta.allowUpdate;
  return allowsUpdate(parent, rules);
}

/** Whether all parents of the task are deleted or refused, so that the driver would never see it. */
const isHidden = (task: Task): boolean => !!findParent(task)?.toTime;

/**
 * Whether the device accepts the changes that the back-end requests for a task. The changes of its parents must have
 * been decided before.
 */
export function isAllowed(task: Task, set: GroupageSet, rules: MergeRules): boolean {
  const request = requestOf(task);
  const { addRequested, deleteRequested, syncRequested, isRevived, isReloaded } = request;
  if (!request.isLocallyUnkown && !request.isLocallyDeleted)
    return !(deleteRequested || syncRequested) || allowsUpdate(task, rules);
  if (syncRequested && !addRequested && !isRevived) return false;
  const { activeTask } = task.meta;
  if (activeTask && !allowsUpdate(activeTask, rules)) return false;
  if (activeTask && !request.isMoved) return true;
  if (isRevived && !activeTask && (isHidden(task) || !(isReloaded || allowsUpdate(task, rules))))
    return false;
  const parent = findParent(task);
  // The parent stays deleted, so the driver would never see the task.
  if (parent && requestOf(parent).isRevived && !parent.meta.allowUpdate) return false;
  return !(addRequested || isRevived) || allows(rules.allowAdd, task, parentAllowsUpdate(task, rules), set);
}
