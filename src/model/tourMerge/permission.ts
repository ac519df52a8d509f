import type { GroupageSet } from '../data/groupage/groupageSet';
import type { Task } from '../data/groupage/tasks';
import { taskLevels } from '../data/taskLevel';
import { requestOf } from './groupageDataRequestMeta';
import { allows, type MergeRules } from './mergeRules';

/** By group, the new tasks of a level that claim to be the active version of one task. */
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

/** What is below a task that comes with the same answer follows the decision on that. */
function parentAllowsUpdate(task: Task, rules: MergeRules): boolean {
  const parent = task.parentRelation?.find((relation) => relation.parent)?.parent as Task | undefined;
  if (!parent) return true;
  const { addRequested, isLocallyUnkown, isLocallyDeleted } = requestOf(parent);
  if (addRequested && (isLocallyUnkown || isLocallyDeleted)) return parent.meta.allowUpdate;
  return allows(rules.allowUpdate, parent);
}

/** Whether the device accepts what the back-end asks for a task. Those above it are decided already. */
export function isAllowed(task: Task, set: GroupageSet, rules: MergeRules): boolean {
  const request = requestOf(task);
  const { addRequested, deleteRequested, syncRequested } = request;
  if (!request.isLocallyUnkown && !request.isLocallyDeleted)
    return !(deleteRequested || syncRequested) || allows(rules.allowUpdate, task);
  if (syncRequested && !addRequested) return false;
  const { activeTask } = task.meta;
  if (activeTask) return allows(rules.allowUpdate, activeTask);
  return !addRequested || allows(rules.allowAdd, task, parentAllowsUpdate(task, rules), set);
}
