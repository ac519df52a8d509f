import type { Task } from '../../data/groupage/tasks';
import type { BaseTaskStatus } from '../../data/status/taskStatus';

/** What the back-end asks for a task. It stands in `meta.request` of the task. */
export class GroupageDataRequestMeta {
  /** It brings the task's data to be taken over. */
  addRequested = false;
  deleteRequested = false;
  /** It brings the current status that was set elsewhere. */
  syncRequested = false;
  /** Bits of `GROUPAGE_STATE`. */
  serverState: number | null = null;
  /** The answers to the back-end carry these ids. */
  taskSyncId: number | null = null;
  taskDeleteSyncId: number | null = null;
  currentStatusFromServer: BaseTaskStatus | null = null;
  statusFromServer: readonly BaseTaskStatus[] | null = null;
  updateTaskFromServer: Task | null = null;
  isAutomaticallyClosed = false;
  /** The task is only named, as the parent of others. */
  isUpdateReference = false;
  isLocallyUnkown = false;
  isLocallyDeleted = false;
  /** The device has deleted the task; the back-end takes it for active, and has something new below it. */
  isRevived = false;
  /** The driver has it come back: what he has done with it is no reason to keep it away. */
  isReloaded = false;
  /** The dispatcher has put it elsewhere than its active version. */
  isMoved = false;
  /** The driver does not learn of the change, and his progress stays. */
  silentUpdate = false;
  /** The plan of a known task is replaced. */
  updateUnchangedTask = false;
}

export const requestOf = (task: Task): GroupageDataRequestMeta => task.meta.request;
