import type { GroupageSet } from '../../data/groupage/groupageSet';
import { parentsOf } from '../../data/groupage/removing';
import type { Task } from '../../data/groupage/taskTypes';
import { GroupageDataAddRepositoryMeta } from '../../data/task/groupageDataAddRepositoryMeta';
import { forLevels, type TaskLevel, taskLevels } from '../../data/taskLevel';
import type { GroupageCache } from '../../tourData/groupageCache';
import { getParentLevel } from '../../utils/groupage';
import type { TourUpdate } from '../../webservice/operations/tourOperations';
import { GROUPAGE_STATE } from '../../webservice/serverDefines';
import { GroupageDataRequestMeta, requestOf } from './groupageDataRequestMeta';
import { holds, type MergeRules } from './mergeRules';
import { findReplacements, noteReplacements } from './replacements';

export interface MatchOptions {
  /** Whether the answer only has changes. It then also names parents that the device already has. */
  isUpdateRun?: boolean;
  isOrderManagement?: boolean;
}

const parts = ['update', 'delete', 'reroute', 'statusSync'] as const;

type Entries = Partial<Record<(typeof parts)[number], Task>>;

/** Returns the back-end's ids of all tasks of a level, each once. */
function idsOf(answer: TourUpdate, level: TaskLevel): string[] {
  const ids = new Set<string>();
  for (const part of parts) for (const { taskRefId } of answer[part][level]() as Task[]) ids.add(taskRefId);
  return Array.from(ids);
}

/**
 * Copies the tasks of the answer that the device already has, their other versions, and the tasks at the same stops.
 *
 * @param others `taskRefId`s of further tasks that the answer concerns. Everything below them is copied, too.
 */
function findCounterparts(
  answer: TourUpdate,
  cache: GroupageCache,
  others: Record<TaskLevel, readonly string[]>,
): GroupageSet {
  const set = cache._makeSet();
  for (const level of taskLevels) {
    const hostTaskRefId = idsOf(answer, level);
    if (hostTaskRefId.length === 0) continue;
    cache._copyData(set, [level], level, { [level]: { hostTaskRefId } });
    const taskGroupId: string[] = [];
    for (const part of parts)
      for (const task of answer[part][level]() as Task[])
        if (task.taskGroupId) taskGroupId.push(task.taskGroupId);
    cache._copyData(set, [level], level, { [level]: { taskGroupId, toTime: false } });
    if (others[level].length > 0)
      cache._copyData(set, taskLevels, level, { [level]: { taskRefId: others[level] } });
  }
  const idsIn = (level: 'tra' | 'job') => Array.from(set[level]() as Task[], ({ taskRefId }) => taskRefId);
  for (const level of ['job', 'tra'] as const)
    cache._copyData(set, ['tra', 'job'], level, { [level]: { taskRefId: idsIn(level) } });
  set.changeAllIds('hostTaskRefId');
  return set;
}

/** Adds the relations between an entry and its parents to the set. */
function addParents(set: GroupageSet, entry: Task): void {
  const level = entry.getLevel();
  for (const relation of entry.parentRelation ?? []) set.addRel(relation, getParentLevel(level), level, true);
}

/**
 * Returns which entries request a change. All other entries only name a task that the device already has, as far as the
 * back-end knows.
 */
function findNews(entries: Entries, { isUpdateRun, isOrderManagement }: MatchOptions) {
  const { update, delete: deletion, reroute, statusSync } = entries;
  const isSent = ({ serverState = 0 }: Task) => (serverState & GROUPAGE_STATE.SENT_TO_MDE) !== 0;
  const hasData = (entry?: Task) => !!entry && (!isOrderManagement || !!entry.target.syncId);
  return {
    isAdding: hasData(update) && (isOrderManagement || !isUpdateRun || !isSent(update!)),
    isDeleting: hasData(deletion) || hasData(reroute),
    isSynchronizing: !!statusSync && (!isOrderManagement || !!statusSync.currentStatus.syncId),
  };
}

function matchTask(set: GroupageSet, known: Task | undefined, entries: Entries, options: MatchOptions): void {
  const { update, delete: deletion, reroute, statusSync } = entries;
  const { isAdding, isDeleting, isSynchronizing } = findNews(entries, options);
  if (!known && !update && !isDeleting && !isSynchronizing) return;

  let task = known;
  if (!task) {
    const entry = (update ?? deletion ?? reroute ?? statusSync)!;
    task = set.addItem(entry, true);
    addParents(set, entry);
  }
  const request = new GroupageDataRequestMeta();
  task.meta = { request };
  // Tasks from a request with `online` are in memory, but not stored yet.
  request.isLocallyUnkown = !known?.dbInserted;
  if (update) {
    request.serverState = update.serverState ?? null;
    request.currentStatusFromServer = update.currentStatus;
    request.addRequested = isAdding;
    request.isUpdateReference = !isAdding;
  }
  if (update && isAdding) {
    request.taskSyncId = update.target.syncId;
    request.updateTaskFromServer = update;
  }
  if (statusSync && isSynchronizing) {
    request.syncRequested = true;
    request.currentStatusFromServer = statusSync.currentStatus;
    request.statusFromServer = statusSync.status;
    request.isAutomaticallyClosed =
      ((statusSync.serverState ?? 0) & GROUPAGE_STATE.AUTOMATICALLY_CLOSED) !== 0;
  }
  if (isDeleting) {
    request.deleteRequested = true;
    request.taskDeleteSyncId = (deletion ?? reroute)!.target.syncId;
  }
  request.isLocallyDeleted = !!known?.toTime;
  if (known && update && (isAdding || request.isLocallyDeleted || request.isLocallyUnkown))
    addParents(set, update);
}

/** Whether anything below the task is new to the device, or comes back. */
function hasNewsBelow({ childRelation }: Task): boolean {
  return !!childRelation?.some(({ child }) => {
    if (!child) return false;
    const { addRequested, isUpdateReference, isLocallyUnkown, isLocallyDeleted } = requestOf(child as Task);
    return isUpdateReference
      ? hasNewsBelow(child as Task)
      : addRequested && (isLocallyUnkown || isLocallyDeleted);
  });
}

/**
 * Returns a function that finds the active version of a task. It only finds versions that the device already has, and
 * never the task itself.
 */
function findActiveVersions(tasks: readonly Task[]): (task: Task) => Task | undefined {
  const active = new Map<string, Task[]>();
  for (const task of tasks) {
    const { taskGroupId, toTime } = task;
    if (!taskGroupId || toTime || requestOf(task).isLocallyUnkown) continue;
    active.set(taskGroupId, [...(active.get(taskGroupId) ?? []), task]);
  }
  return ({ taskGroupId, taskRefId }) =>
    active.get(taskGroupId)?.find((version) => version.taskRefId !== taskRefId);
}

const isSame = (a: Task, b: Task): boolean =>
  a.taskRefId === b.taskRefId || (!!a.taskGroupId && a.taskGroupId === b.taskGroupId);

/** Whether a task has none of the parents of its active version. */
function findMove(task: Task, cache: GroupageCache): boolean {
  const { activeTask } = task.meta;
  const parents = parentsOf(task);
  if (!activeTask || parents.length === 0) return false;
  const [held] = cache._findTasks({ [task.getLevel()]: [activeTask.taskRefId] });
  return !parentsOf(held!).some((former) => parents.some((parent) => isSame(parent, former)));
}

/**
 * Matches an answer of the back-end with the tasks of the device. The tasks of the result have the requested changes in
 * `meta.request`.
 */
export function match(
  answer: TourUpdate,
  cache: GroupageCache,
  rules: MergeRules,
  options: MatchOptions = {},
): GroupageSet {
  const news = forLevels((level) =>
    (answer.update[level]() as Task[]).filter((update) => findNews({ update }, options).isAdding),
  );
  const replacements = findReplacements(news, cache, rules);
  const replaced = forLevels((level) => Array.from(replacements[level].values()));
  const set = findCounterparts(answer, cache, replaced);
  for (const level of taskLevels) {
    const known: Record<string, Task> = { ...set.getIdMap()[level] };
    for (const id of idsOf(answer, level)) {
      const entries: Entries = {};
      for (const part of parts) entries[part] = answer[part].getIdMap()[level][id];
      matchTask(set, known[id], entries, options);
    }
  }
  set.forEachItem((task) => {
    task.meta ??= { request: new GroupageDataRequestMeta() };
    // Tasks from an earlier request with `online` are stored now, even if the answer does not change them, because they
    // may get a new status.
    const isMissing = !task.dbInserted;
    task.meta.repository = Object.assign(new GroupageDataAddRepositoryMeta(), {
      add: isMissing,
      insertCurrentStatus: isMissing,
    });
    // From now on, this list contains the reports for the back-end, instead of the task's history.
    task.status = [];
  });
  noteReplacements(set, replacements);
  for (const level of taskLevels) {
    const tasks: readonly Task[] = set[level]();
    const findActiveVersion = findActiveVersions(tasks);
    for (const task of tasks) {
      const request = requestOf(task);
      const { addRequested, isLocallyUnkown } = request;
      task.meta.activeTask = findActiveVersion(task);
      request.isMoved = findMove(task, cache);
      request.isRevived =
        request.isLocallyDeleted &&
        request.isUpdateReference &&
        !request.deleteRequested &&
        // Without `isUpdateRun`, the device has asked for these tasks, so they are planned for it, even if nothing
        // below them is new.
        (!options.isUpdateRun || hasNewsBelow(task));
      request.isReloaded = request.isRevived && !options.isUpdateRun;
      if (!addRequested) continue;
      if (!isLocallyUnkown)
        request.updateUnchangedTask = !!request.taskSyncId || holds(rules.updateUnchangedTask, task);
      const isChange = isLocallyUnkown ? !!task.meta.activeTask : request.updateUnchangedTask;
      request.silentUpdate = isChange && holds(rules.silentUpdate, task);
    }
  }
  return set;
}
