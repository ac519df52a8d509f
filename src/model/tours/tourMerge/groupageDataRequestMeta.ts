import type { Task } from '../../data/groupage/taskTypes';
import type { BaseTaskStatus } from '../../data/status/taskStatus';

/** The changes that the back-end requests for a task. They are in `meta.request` of the task. */
export class GroupageDataRequestMeta {
  /** Whether the answer has data of the task that the device has to store. */
  addRequested = false;
  deleteRequested = false;
  /** Whether the answer has a current status that was set elsewhere. */
  syncRequested = false;
  /** Bits of `GROUPAGE_STATE`. */
  serverState: number | null = null;
  /** Ids with which the outcome is reported to the back-end. */
  taskSyncId: number | null = null;
  taskDeleteSyncId: number | null = null;
  currentStatusFromServer: BaseTaskStatus | null = null;
  statusFromServer: readonly BaseTaskStatus[] | null = null;
  updateTaskFromServer: Task | null = null;
  isAutomaticallyClosed = false;
  /** Whether the answer only names the task, as the parent of others. */
  isUpdateReference = false;
  isLocallyUnkown = false;
  isLocallyDeleted = false;
  /**
   * Whether the device has deleted the task, but the back-end names it as the parent of others, so that it may come
   * back.
   */
  isRevived = false;
  /**
   * Whether the task may come back because the driver has asked for it. The driver's former work on the task then does
   * not prevent its return.
   */
  isReloaded = false;
  /** Whether the dispatcher has moved the task to other parents than those of its active version. */
  isMoved = false;
  /** Whether the task changes without a notice to the driver, and keeps its progress. */
  silentUpdate = false;
  /** Whether the plan of a known task is replaced. */
  updateUnchangedTask = false;
}

export const requestOf = (task: Task): GroupageDataRequestMeta => task.meta.request;
