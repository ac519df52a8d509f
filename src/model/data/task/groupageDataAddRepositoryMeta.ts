import type { DateTime } from '../../../core/date';
import type { BaseTask } from './baseTask';
import type { Relation } from './relation';

/** What an update does with a task in the database and in the cache. It stands in `meta.repository` of the task. */
export class GroupageDataAddRepositoryMeta {
  add = false;
  /** It brings new target data. */
  update = false;
  /** The processing to which the target status belongs. */
  targetProcessing: number | null = null;
  insertCurrentStatus = false;
  /** The current status also goes to the back-end. */
  transmitCurrentStatus = false;
  /** All that was done to this task was done to the new one. It needs a current status of its own then. */
  statusSource: BaseTask | null = null;
  removeDelete = false;
  /** What is below the version before, which is `meta.activeTask`, is below this one now. */
  remapChilds = false;
  /** It also stands where that one stood: the update names no other place. */
  remapParents = false;
  markDeleted = false;
  markChildrenDeleted = false;
  /** When the task was deleted. */
  toTime: DateTime | null = null;
}

export const actionsOf = (task: BaseTask): GroupageDataAddRepositoryMeta | undefined => task.meta?.repository;

/** It was made on the device. Until the back-end has learnt to what it belongs, it keeps its parents, also deleted ones. */
export const isNewToBackend = ({ hostTaskRefId }: BaseTask): boolean => !hostTaskRefId;

/** Whether an update stores it. */
export const isLasting = ({ parent, child }: Relation): boolean =>
  !!parent && !!child && (isNewToBackend(child) || (!isEnding(parent) && !isEnding(child)));

/** It is deleted, and not revived by the update. */
export function isEnding(task: BaseTask): boolean {
  const actions = actionsOf(task);
  return !!actions?.markDeleted || (!!task.toTime && !actions?.removeDelete);
}
