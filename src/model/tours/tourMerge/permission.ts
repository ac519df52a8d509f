import type { GroupageSet } from '../../data/groupage/groupageSet';
import { parentsOf } from '../../data/groupage/removing';
import type { Task } from '../../data/groupage/tasks';
import { taskLevels } from '../../data/taskLevel';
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

/** The first one, rather not a deleted one. */
function findParent(task: Task): Task | undefined {
  const parents = parentsOf(task);
  return parents.find(({ toTime }) => !toTime) ?? parents[0];
}

/** Work that was put aside does not count: it is taken back when its task changes. */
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

/** What is below a task that comes with the same answer follows the decision on that. */
function parentAllowsUpdate(task: Task, rules: MergeRules): boolean {
  const parent = findParent(task);
  if (!parent) return true;
  const { addRequested, isLocallyUnkown, isLocallyDeleted, isRevived } = requestOf(parent);
  if (isRevived || (addRequested && (isLocallyUnkown || isLocallyDeleted))) return parent.meta.allowUpdate;
  return allowsUpdate(parent, rules);
}

/** Nobody would see a task of which all parents are gone or refused. */
const isHidden = (task: Task): boolean => !!findParent(task)?.toTime;

/** Whether the device accepts what the back-end asks for a task. Those above it are decided already. */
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
  // Nobody would see it.
  if (parent && requestOf(parent).isRevived && !parent.meta.allowUpdate) return false;
  return !(addRequested || isRevived) || allows(rules.allowAdd, task, parentAllowsUpdate(task, rules), set);
}
