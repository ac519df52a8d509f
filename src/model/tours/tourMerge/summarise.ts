import type { GroupageSet } from '../../data/groupage/groupageSet';
import type { Task } from '../../data/groupage/taskTypes';
import type { BaseTaskStatus } from '../../data/status/taskStatus';
import { actionsOf } from '../../data/task/groupageDataAddRepositoryMeta';
import type { Job } from '../../data/task/job';
import { taskLevels } from '../../data/taskLevel';
import { getParentLevel } from '../../utils/groupage';
import { requestOf } from './groupageDataRequestMeta';

const isRemoved = (task: Task): boolean =>
  !!actionsOf(task)?.markDeleted || task.currentStatus.hasGroupFlag('DELETED');

type FindVersion = (task: Task) => Task | undefined;

/** Returns a function that finds another version of a task, unless all of them are deleted. */
function liveVersionsOf(set: GroupageSet): FindVersion {
  const versions = new Map<string, Task[]>();
  const keyOf = (task: Task) => task.getLevel() + task.taskGroupId;
  set.forEachItem((task) => {
    if (!task.taskGroupId || task.toTime || isRemoved(task)) return;
    versions.set(keyOf(task), [...(versions.get(keyOf(task)) ?? []), task]);
  });
  return (task) => versions.get(keyOf(task))?.find(({ taskRefId }) => taskRefId !== task.taskRefId);
}

/**
 * Returns how the task has changed for the driver: "MAD" added, "MUD" changed, "MDL" deleted, "MSYN" done elsewhere.
 */
function findMarker(task: Task, findLiveVersion: FindVersion): string | undefined {
  const { allowUpdate, activeTask } = task.meta;
  const { add, update, insertCurrentStatus } = actionsOf(task)!;
  if (isRemoved(task)) return allowUpdate && !findLiveVersion(task) ? 'MDL' : undefined;
  if (update && !requestOf(task).isLocallyDeleted) return 'MUD';
  if (add || update) return activeTask ? 'MUD' : 'MAD';
  return insertCurrentStatus ? 'MSYN' : undefined;
}

function isShownToDriver(task: Task): boolean {
  const { isLocallyDeleted, syncRequested } = requestOf(task);
  const { allowUpdate, syncStatus } = task.meta;
  const { add, update, removeDelete } = actionsOf(task)!;
  if (!allowUpdate || (isLocallyDeleted && !removeDelete)) return false;
  if (isRemoved(task)) return !add && !removeDelete;
  return add || update || removeDelete || (syncRequested && !!syncStatus);
}

/**
 * Returns an object if a stop of the consignment is deleted, and no new version of the stop has got the consignment.
 * The object has a marker if the consignment is deleted as well.
 */
function findLostJob(job: Job, findLiveVersion: FindVersion): { marker?: string } | undefined {
  const stops = job.transaction();
  if (!stops.some(isRemoved)) return undefined;
  if (stops.length > 1) return {};
  const successor = findLiveVersion(stops[0]!);
  if (successor && actionsOf(successor)?.remapChilds) return undefined;
  const isDeleted = !findLiveVersion(job) && job.meta.allowUpdate !== false;
  return { marker: isDeleted ? 'MDL' : undefined };
}

/**
 * Fills an empty set with copies of the tasks that have changed for the driver, each with a marker, and of their
 * parents.
 */
export function summarise(set: GroupageSet, summary: GroupageSet): GroupageSet {
  const findLiveVersion = liveVersionsOf(set);
  const shown = new Set<unknown>();
  const show = (task: Task, marker?: string) => {
    shown.add(task);
    const copy: Task = summary.addItem(task, true);
    copy.meta = task.meta;
    const target: BaseTaskStatus = task.target.clone();
    target.setTaskRef(copy);
    copy.target = target as never;
    if (marker) target.value = marker;
    for (const relation of task.parentRelation ?? [])
      summary.addRel(relation, getParentLevel(task.getLevel()), task.getLevel(), true);
  };
  for (const level of [...taskLevels].reverse())
    for (const task of set[level]() as readonly Task[]) {
      if (requestOf(task).silentUpdate) continue;
      const lost =
        level === 'job' && !isShownToDriver(task) ? findLostJob(task as Job, findLiveVersion) : undefined;
      if (isShownToDriver(task)) show(task, findMarker(task, findLiveVersion));
      else if (lost) show(task, lost.marker);
      else if (task.childRelation?.some(({ child }) => shown.has(child))) show(task);
    }
  summary.finalizeInsert();
  return summary;
}
