import type { DateTime } from '../../../core/date';
import type { BaseTask } from './baseTask';
import type { Relation } from './relation';

/**
 * The changes that an update makes to a task in the database and in the cache. They are in `meta.repository` of the
 * task.
 */
export class GroupageDataAddRepositoryMeta {
  add = false;
  /** Whether the task gets a new target. */
  update = false;
  /** Id of the processing to which the target belongs. */
  targetProcessing: number | null = null;
  insertCurrentStatus = false;
  /** Whether the current status is also sent to the back-end. */
  transmitCurrentStatus = false;
  /** The task whose statuses are moved to this task. The other task then needs a new current status. */
  statusSource: BaseTask | null = null;
  removeDelete = false;
  /** Whether this task gets the children of its former version, which is `meta.activeTask`. */
  remapChilds = false;
  /** Whether this task gets the parents of its former version, because the update names no other parents. */
  remapParents = false;
  markDeleted = false;
  markChildrenDeleted = false;
  /** When the task was deleted. */
  toTime: DateTime | null = null;
}

export const actionsOf = (task: BaseTask): GroupageDataAddRepositoryMeta | undefined => task.meta?.repository;

/**
 * Whether the task was made on the device, and the back-end has not accepted it yet. Until then, the task keeps even
 * deleted parents, because the back-end still has to add the task to them.
 */
export const isNewToBackend = ({ hostTaskRefId }: BaseTask): boolean => !hostTaskRefId;

/** Whether an update stores the relation. */
export const willBeStored = ({ parent, child }: Relation): boolean =>
  !!parent && !!child && (isNewToBackend(child) || (!willBeDeleted(parent) && !willBeDeleted(child)));

/** Whether the task is deleted once the update is stored. */
export function willBeDeleted(task: BaseTask): boolean {
  const actions = actionsOf(task);
  return !!actions?.markDeleted || (!!task.toTime && !actions?.removeDelete);
}
