import type { DateTime } from '../../../core/date';
import type { MdStatus } from '../../../masterData/mdStatus';
import type { groupage } from '../../../settings/core/groupage';
import type { GroupageSet } from '../../data/groupage/groupageSet';
import { parentsOf } from '../../data/groupage/removing';
import type { Task } from '../../data/groupage/taskTypes';
import { OrderState } from '../../data/orderState';
import type { BaseTaskStatus } from '../../data/status/taskStatus';
import { actionsOf, willBeDeleted } from '../../data/task/groupageDataAddRepositoryMeta';
import { type TaskLevel, taskLevels } from '../../data/taskLevel';
import { requestOf } from './groupageDataRequestMeta';
import {
  acknowledge,
  readServerStatus,
  replaceStatus,
  setFirstStatus,
  setMasterData,
} from './mergedStatuses';
import type { MergeRules } from './mergeRules';
import { isAllowed } from './permission';

export interface Decision {
  rules: MergeRules;
  settings: typeof groupage;
  mdStatus: MdStatus;
  now: DateTime;
  /** The model, for the expressions of the settings. */
  self: unknown;
  /** Whether the answer contradicts itself, so that nothing of it is accepted. */
  isRefused: boolean;
  /** Whether the outcome of the changes is reported to the back-end. */
  isAcknowledged: boolean;
  /** Whether the driver has to accept new tasks at the checkpoint. */
  isToConfirm(checkpoint: string): boolean;
  /** Whether the status belongs to work that can still be undone. */
  isUnfinished(status: BaseTaskStatus): boolean;
}

/**
 * Deletes the task and everything below it. At some checkpoints, it stays and only gets the status of a deleted task.
 */
function deleteTask(task: Task, { settings, mdStatus, now }: Decision): void {
  const actions = actionsOf(task)!;
  const stays =
    !requestOf(task).isLocallyUnkown &&
    settings.setDeleteStatusForUpdateWithCheckpoint.includes(task.checkpoint);
  Object.assign(actions, { markDeleted: !stays, markChildrenDeleted: !stays });
  if (!stays) {
    actions.toTime = now;
    task.toTime = now.toISOString();
    return;
  }
  const status: BaseTaskStatus = task.createStatus(now, 'DLTD', OrderState.DELETED);
  status.groupFlags = ['CUSTOMER_DONE', 'INTERNAL', 'DELETED'];
  status.done = now;
  setMasterData(task, status, mdStatus);
  replaceStatus(task, status);
  actions.insertCurrentStatus = true;
}

/** Replaces the plan of a known task by the back-end's new one. */
function replan(task: Task, update: Task, settings: Decision['settings']): void {
  if (settings.findUpdateChanges)
    task.meta.changes = task.target.changesTo(update.target as never, 'target.');
  const target: BaseTaskStatus = update.target.clone();
  target.setTaskRef(task);
  task.target = target as never;
  const { checkpoint, layerState, orderCode } = update;
  Object.assign(task, { checkpoint, layerState, orderCode });
  actionsOf(task)!.update = true;
}

/** Moves the progress of another task to this one, including work that has not ended yet. */
function moveProgress(task: Task, before: Task): void {
  const { currentStatus, target } = before;
  const actions = actionsOf(before)!;
  replaceStatus(task, currentStatus.clone());
  // A status is copied instead of moved if it is the plan or not stored yet.
  const isMoving = !!currentStatus.dbId && currentStatus.dbId !== target.dbId && !actions.insertCurrentStatus;
  Object.assign(actionsOf(task)!, {
    insertCurrentStatus: !isMoving,
    statusSource: isMoving ? before : null,
  });
  // The other task keeps a copy of the status.
  if (isMoving) actions.insertCurrentStatus = true;
}

/** Decides what is stored of the task itself, and which status it gets. */
function planChange(task: Task, { settings, now }: Decision): void {
  const request = requestOf(task);
  const actions = actionsOf(task)!;
  const { allowUpdate, syncStatus } = task.meta;
  const activeTask: Task | undefined = task.meta.activeTask;
  const { isLocallyUnkown, silentUpdate, updateUnchangedTask } = request;
  const isTaken = (request.addRequested || request.isRevived) && allowUpdate;
  const isReplanned = isTaken && updateUnchangedTask;

  if (isLocallyUnkown) {
    actions.add = true;
    if (settings.findUpdateChanges && isTaken && activeTask)
      task.meta.changes = activeTask.target.changesTo(task.target as never, 'target.');
  } else if (isReplanned) replan(task, request.updateTaskFromServer!, settings);

  if (isLocallyUnkown && isTaken && activeTask && silentUpdate) moveProgress(task, activeTask);
  else if (
    isLocallyUnkown ||
    (allowUpdate && request.syncRequested && syncStatus) ||
    (isReplanned && !silentUpdate)
  ) {
    actions.insertCurrentStatus = true;
    if (allowUpdate && syncStatus) replaceStatus(task, syncStatus);
  }

  if (isTaken && request.isLocallyDeleted && !request.deleteRequested) {
    actions.removeDelete = true;
    task.toTime = null;
  }
  if (isTaken && activeTask) {
    Object.assign(actionsOf(activeTask)!, { markDeleted: true, toTime: now });
    activeTask.toTime = now.toISOString();
    actions.remapChilds = true;
    actions.remapParents = parentsOf(task).every(willBeDeleted);
  }
}

/**
 * Decides whether the task is deleted. A refused task is stored as a deleted one, so that the device knows it when the
 * back-end names it again.
 */
function planDeletion(task: Task, decision: Decision): void {
  const request = requestOf(task);
  const { addRequested, isLocallyUnkown } = request;
  const { allowUpdate } = task.meta;
  const activeTask: Task | undefined = task.meta.activeTask;
  const isToEnd = request.deleteRequested || request.isAutomaticallyClosed;
  const parents = parentsOf(task);
  // Whether all parents of the task are deleted, and the task does not get the parents of a former version.
  const isHidden = parents.length > 0 && parents.every(willBeDeleted) && !actionsOf(task)!.remapParents;
  const isRejected =
    isLocallyUnkown && (isHidden || (!request.isUpdateReference && !(addRequested && allowUpdate)));
  if (!isRejected && !(isToEnd && (allowUpdate || isLocallyUnkown))) return;
  deleteTask(task, decision);
  const isVersionOpen =
    activeTask && !actionsOf(activeTask)!.markDeleted && !requestOf(activeTask).addRequested;
  if (!isToEnd || !allowUpdate || !isVersionOpen) return;
  activeTask.meta.allowUpdate = true;
  deleteTask(activeTask, decision);
}

/** Replaces another task by a new task, which continues with the progress of the replaced one. */
function planReplacement(task: Task, { settings, mdStatus, now, isUnfinished }: Decision): void {
  const { allowUpdate, activeTask, replaced } = task.meta;
  if (!replaced || !requestOf(task).addRequested || !allowUpdate || activeTask) return;
  const isSent = { insertCurrentStatus: true, transmitCurrentStatus: true };
  const { formerStatus } = replaced.meta;
  if (!formerStatus && isUnfinished(replaced.currentStatus)) moveProgress(task, replaced);
  else {
    replaceStatus(task, (formerStatus ?? replaced.currentStatus).clone());
    Object.assign(actionsOf(task)!, isSent);
  }
  const actions = actionsOf(replaced)!;
  if (!actions.markDeleted) {
    Object.assign(actions, { markDeleted: true, markChildrenDeleted: true, toTime: now });
    replaced.toTime = now.toISOString();
  }
  const value = settings.updateReplaceStatus;
  if (!value) return;
  const status: BaseTaskStatus = replaced.createStatus(now, value);
  setMasterData(replaced, status, mdStatus);
  status.orderState = status.master.base?.orderState ?? 0;
  replaceStatus(replaced, status);
  Object.assign(actions, isSent);
}

/**
 * Whether the first status of a task is "NEW". Stops and consignments only have it if the driver has to accept them.
 */
const beginsAsNew = (level: TaskLevel, isToConfirm: () => boolean): boolean =>
  level === 'pro' || level === 'uni' || isToConfirm();

/** Decides which of the back-end's changes are applied, and notes that in `meta.repository` of the tasks. */
export function decide(set: GroupageSet, decision: Decision): void {
  const { rules, mdStatus, now } = decision;
  for (const level of taskLevels)
    for (const task of Array.from(set[level]() as readonly Task[])) {
      const request = requestOf(task);
      const { isLocallyUnkown, addRequested, deleteRequested, syncRequested, isRevived } = request;
      if (!(isLocallyUnkown || addRequested || deleteRequested || syncRequested || isRevived)) continue;
      task.meta.allowUpdate = !decision.isRefused && isAllowed(task, set, rules);
      if (isLocallyUnkown || (request.updateUnchangedTask && !request.silentUpdate))
        setFirstStatus(
          task,
          beginsAsNew(level, () => decision.isToConfirm(task.checkpoint)),
          decision,
        );
      task.meta.syncStatus = readServerStatus(task, mdStatus);
      if (decision.isAcknowledged) acknowledge(task, rules, now);
      planChange(task, decision);
      planDeletion(task, decision);
      planReplacement(task, decision);
    }
}
