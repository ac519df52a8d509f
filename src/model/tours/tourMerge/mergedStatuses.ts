import type { DateTime } from '../../../core/date';
import type { MdStatus } from '../../../masterData/mdStatus';
import type { Task } from '../../data/groupage/taskTypes';
import { cloneKeyValuePairs } from '../../data/keyValuePairs';
import { OrderState } from '../../data/orderState';
import type { BaseTaskStatus } from '../../data/status/taskStatus';
import { requestOf } from './groupageDataRequestMeta';
import { holds, type MergeRules } from './mergeRules';

/** Sets the status without marking the task as changed by the driver, as the setter `currentStatus` would. */
export function replaceStatus(task: Task, status: BaseTaskStatus): void {
  status.setTaskRef(task);
  task._currentStatus(status);
}

export function setMasterData(task: Task, status: BaseTaskStatus, mdStatus: MdStatus): void {
  const master = mdStatus.getStatus(task.checkpoint, task.getLevel(), status.value);
  status.master = master ?? mdStatus.getEmptyStatusProps();
}

/**
 * Gives a task its first status, or the first one after a new plan.
 *
 * @param isNew whether the status is "NEW" instead of "ACP", which means that the task is accepted
 * @param self the model, for the expressions of the settings
 */
export function setFirstStatus(
  task: Task,
  isNew: boolean,
  { rules, mdStatus, now, self }: { rules: MergeRules; mdStatus: MdStatus; now: DateTime; self: unknown },
): void {
  const plan = requestOf(task).updateTaskFromServer ?? task;
  const { lastStatusValue: last } = plan.target;
  const lastMaster = last ? mdStatus.getStatus(task.checkpoint, task.getLevel(), last) : null;
  const isLast = !!last && holds(rules.allowLastStatus, task, self, lastMaster, last);
  const status: BaseTaskStatus = task.createStatus(
    now,
    isLast ? last : isNew ? 'NEW' : 'ACP',
    (isLast && lastMaster?.base.orderState) || OrderState.ACCEPTED,
  );
  status.groupFlags = ['INTERNAL'];
  if (isLast && lastMaster?.flags?.done) status.done = now;
  // These pairs are sent back with every status of the task.
  status.taskKeyValuePairs = cloneKeyValuePairs(plan.currentStatus.taskKeyValuePairs);
  status.zel3RefIdLabel = plan.currentStatus.zel3RefIdLabel;
  setMasterData(task, status, mdStatus);
  replaceStatus(task, status);
}

/** Returns the current status of the task according to the back-end, or null if it has sent none. */
export function readServerStatus(task: Task, mdStatus: MdStatus): BaseTaskStatus | null {
  const sent = requestOf(task).currentStatusFromServer;
  if (!sent?.value || sent.initialValue) return null;
  const status = sent.clone();
  setMasterData(task, status, mdStatus);
  const { base, flags } = status.master;
  status.orderState = base?.orderState ?? status.orderState;
  status.done = flags?.done ? status.datetime : null;
  if (flags?.technical) status.groupFlags.push('INTERNAL');
  if (flags?.customerDone) status.groupFlags.push('CUSTOMER_DONE');
  return status;
}

/** Adds reports for the back-end on whether its changes to the task were accepted. */
export function acknowledge(task: Task, { answerToAdd, answerToUpdate }: MergeRules, now: DateTime): void {
  const { allowUpdate, activeTask, syncStatus } = task.meta;
  const request = requestOf(task);
  const answer = (value: string, ids: Partial<Pick<BaseTaskStatus, 'syncId' | 'statusId'>>) => {
    const status: BaseTaskStatus = task.createStatus(now, value, 0);
    task.status.push(Object.assign(status, ids, { groupFlags: ['TECHNICAL'] }) as never);
  };
  /** The back-end needs only one of the two ids. */
  const idOf = ({ syncId, statusId }: BaseTaskStatus) => (syncId ? { syncId } : { statusId });

  if (request.addRequested) {
    const rules = activeTask ? answerToUpdate : answerToAdd;
    const rule = (allowUpdate ? rules.accepted : rules.refused)[task.getLevel()];
    const value = rule ? rule(task) : allowUpdate ? 'MAD' : 'MNA';
    answer(value, { syncId: request.taskSyncId ?? 0 });
  }
  if (request.deleteRequested) answer(allowUpdate ? 'MDL' : 'MND', { syncId: request.taskDeleteSyncId ?? 0 });
  if (!request.syncRequested) return;
  answer(allowUpdate && syncStatus ? 'MSYN' : 'MNSY', idOf(request.currentStatusFromServer!));
  for (const status of request.statusFromServer ?? []) answer('MNSY', idOf(status));
}
