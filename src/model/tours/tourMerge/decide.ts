import type { DateTime } from '../../../core/date';
import type { MdStatus } from '../../../masterData/mdStatus';
import type { groupage } from '../../../settings/core/groupage';
import type { GroupageSet } from '../../data/groupage/groupageSet';
import { parentsOf } from '../../data/groupage/removing';
import type { Task } from '../../data/groupage/tasks';
import { OrderState } from '../../data/orderState';
import type { BaseTaskStatus } from '../../data/status/taskStatus';
import { actionsOf, isEnding } from '../../data/task/groupageDataAddRepositoryMeta';
import { type TaskLevel, taskLevels } from '../../data/taskLevel';
import { requestOf } from './groupageDataRequestMeta';
import type { MergeRules } from './mergeRules';
import { isAllowed } from './permission';
import { acknowledge, beginAnew, readServerStatus, replaceStatus, takeMaster } from './statuses';

export interface Decision {
  rules: MergeRules;
  settings: typeof groupage;
  mdStatus: MdStatus;
  now: DateTime;
  /** For the expressions of the settings. */
  self: unknown;
  /** The answer contradicts itself: nothing of it is taken over. */
  isRefused: boolean;
  /** The back-end is told what has become of its changes. */
  isAcknowledged: boolean;
  /** Whether the driver has to accept what is new at the checkpoint. */
  isToConfirm(checkpoint: string): boolean;
  /** Somebody may still take the status back. */
  isUnfinished(status: BaseTaskStatus): boolean;
}

/** The task ends, with all that is below it; at some checkpoints it stays, and only says so. */
function end(task: Task, { settings, mdStatus, now }: Decision): void {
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
  takeMaster(task, status, mdStatus);
  replaceStatus(task, status);
  actions.insertCurrentStatus = true;
}

/** The plan of a known task is that of the back-end now. */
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

/** What was done to the other task, also what is not ended yet, was done to this one. */
function goOn(task: Task, before: Task): void {
  const { currentStatus, target } = before;
  const actions = actionsOf(before)!;
  replaceStatus(task, currentStatus.clone());
  // The plan is no status that could move, nor is one that is still to be stored.
  const isMoving = !!currentStatus.dbId && currentStatus.dbId !== target.dbId && !actions.insertCurrentStatus;
  Object.assign(actionsOf(task)!, {
    insertCurrentStatus: !isMoving,
    statusSource: isMoving ? before : null,
  });
  // What is left there is a copy.
  if (isMoving) actions.insertCurrentStatus = true;
}

/** What is taken over of the task itself, and which status it has then. */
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

  if (isLocallyUnkown && isTaken && activeTask && silentUpdate) goOn(task, activeTask);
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
    actions.remapParents = parentsOf(task).every(isEnding);
  }
}

/** What is refused is stored as deleted: the device knows it when it is named again. */
function planEnd(task: Task, decision: Decision): void {
  const request = requestOf(task);
  const { addRequested, isLocallyUnkown } = request;
  const { allowUpdate } = task.meta;
  const activeTask: Task | undefined = task.meta.activeTask;
  const isToEnd = request.deleteRequested || request.isAutomaticallyClosed;
  const parents = parentsOf(task);
  // All above it goes with this very answer, and no version before has another place for it.
  const isHidden = parents.length > 0 && parents.every(isEnding) && !actionsOf(task)!.remapParents;
  const isRejected =
    isLocallyUnkown && (isHidden || (!request.isUpdateReference && !(addRequested && allowUpdate)));
  if (!isRejected && !(isToEnd && (allowUpdate || isLocallyUnkown))) return;
  end(task, decision);
  const isVersionOpen =
    activeTask && !actionsOf(activeTask)!.markDeleted && !requestOf(activeTask).addRequested;
  if (!isToEnd || !allowUpdate || !isVersionOpen) return;
  activeTask.meta.allowUpdate = true;
  end(activeTask, decision);
}

/** A new task comes in the place of another one, and goes on where that one stands. */
function planReplacement(task: Task, { settings, mdStatus, now, isUnfinished }: Decision): void {
  const { allowUpdate, activeTask, replaced } = task.meta;
  if (!replaced || !requestOf(task).addRequested || !allowUpdate || activeTask) return;
  const isSent = { insertCurrentStatus: true, transmitCurrentStatus: true };
  const { formerStatus } = replaced.meta;
  if (!formerStatus && isUnfinished(replaced.currentStatus)) goOn(task, replaced);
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
  takeMaster(replaced, status, mdStatus);
  status.orderState = status.master.base?.orderState ?? 0;
  replaceStatus(replaced, status);
  Object.assign(actions, isSent);
}

const needsStatus = (level: TaskLevel, isToConfirm: () => boolean): boolean =>
  level === 'pro' || level === 'uni' || isToConfirm();

/** Decides what becomes of each change that the back-end asks for. `meta.repository` of the tasks says it then. */
export function decide(set: GroupageSet, decision: Decision): void {
  const { rules, mdStatus, now } = decision;
  for (const level of taskLevels)
    for (const task of Array.from(set[level]() as readonly Task[])) {
      const request = requestOf(task);
      const { isLocallyUnkown, addRequested, deleteRequested, syncRequested, isRevived } = request;
      if (!(isLocallyUnkown || addRequested || deleteRequested || syncRequested || isRevived)) continue;
      task.meta.allowUpdate = !decision.isRefused && isAllowed(task, set, rules);
      if (isLocallyUnkown || (request.updateUnchangedTask && !request.silentUpdate))
        beginAnew(
          task,
          needsStatus(level, () => decision.isToConfirm(task.checkpoint)),
          decision,
        );
      task.meta.syncStatus = readServerStatus(task, mdStatus);
      if (decision.isAcknowledged) acknowledge(task, rules, now);
      planChange(task, decision);
      planEnd(task, decision);
      planReplacement(task, decision);
    }
}
