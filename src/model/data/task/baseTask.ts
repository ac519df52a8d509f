import { type Observable, observable } from 'knockout';
import type { DateTime } from '../../../core/date';
import type { Collection } from '../groupage/collection';
import type { BaseTaskStatus } from '../status/taskStatus';
import type { TaskLevel } from '../taskLevel';
import type { Relation } from './relation';

export type TaskId = string | number;

/** A tour, a stop, a consignment or a package. Settings and templates use the names of its members. */
export abstract class BaseTask<Status extends BaseTaskStatus = BaseTaskStatus> {
  /** The key of the task in its set. */
  _id: TaskId = 0;
  /** The row in the table of its level; 0: not stored. */
  dbTaskId = 0;
  dbInserted = false;
  /** Id of the tour, stop, consignment or package that the task is about. Several tasks can be about the same one. */
  refId = '';
  taskRefId = '';
  /** The back-end's id. A task that was made on the device has none until the back-end has accepted it. */
  hostTaskRefId = '';
  /** The back-end's id of the task that this one replaces. */
  ptaskRefId: string | null = null;
  checkpoint = 'NEUTRAL';
  /**
   * Id that all versions of one task share. The active version has no `toTime`. Without this id, a task has no other
   * versions.
   */
  taskGroupId = '';
  layerState: number | null = null;
  orderCode: string | null = null;
  /** Has no type, so that a task of any level can be used as a `BaseTask`. Undefined while the status is empty. */
  readonly _currentStatus: Observable = observable();
  /** The history, oldest first. */
  status: Status[] = [];
  /** When the task was marked as deleted, in ISO 8601. */
  toTime: string | null = null;
  _changed = false;
  // Empty statuses are only made when they are read, because most tasks get statuses with content.
  private _emptyStatus?: Status;
  private _target?: Status;

  /** Display state, and the flags of an update. */
  // biome-ignore lint/suspicious/noExplicitAny: view models and the model's updates keep what they need in it
  meta?: any;
  /** The bits of `GROUPAGE_STATE` in the back-end's answer. */
  serverState?: number;
  /** Ids of the first parent and the tour. Only set on tasks that are about to be sent. */
  parent_taskRefId?: string;
  parent_hostTaskRefId?: string;
  parent_refId?: string;
  pro_refId?: string;
  pro_taskRefId?: string;

  abstract getType(): string;
  abstract getLevel(): TaskLevel;
  /** Makes a status of the task's level, which belongs to this task. */
  abstract createStatus(datetime?: DateTime | null, value?: string, orderState?: number): Status;
  abstract clone(): this;

  /** The relations to the level above; undefined for tours. */
  get parentRelation(): Collection<Relation> | undefined {
    return undefined;
  }

  get childRelation(): Collection<Relation> | undefined {
    return undefined;
  }

  getId(): TaskId {
    return this._id;
  }

  equals(other: { _id: TaskId }): boolean {
    return this._id === other._id;
  }

  /** The back-end's plan. Copies of the task share it. */
  get target(): Status {
    this._target ??= this.createStatus();
    return this._target;
  }

  set target(status: Status) {
    this._target = status;
  }

  get currentStatus(): Status {
    const status = this._currentStatus();
    if (status) return status;
    this._emptyStatus ??= this.createStatus();
    return this._emptyStatus;
  }

  /** Also marks the task as changed. */
  set currentStatus(status: Status) {
    this._currentStatus(status);
    this.changed = true;
  }

  get changed(): boolean {
    return this._changed;
  }

  /** Marking the task as changed notifies listeners of the current status, even if only members of it have changed. */
  set changed(value: boolean) {
    this._changed = value;
    if (value) this._currentStatus.valueHasMutated?.();
  }

  /** Copies the task's own values into `other`, but not its relatives. Target and history entries are shared. */
  copy(other: this): void {
    for (const name of COPIED) (other as Record<string, unknown>)[name] = this[name];
    other.status = [...this.status];
    other._currentStatus(copyForTask(this.currentStatus, other));
  }

  /** Copies the current status from another copy of this task. */
  cloneChanges(source: BaseTask<Status>): void {
    this._currentStatus(copyForTask(source.currentStatus, this));
    this._changed = false;
  }
}

function copyForTask<Status extends BaseTaskStatus>(status: Status, task: BaseTask): Status {
  const copy = status.clone();
  copy.setTaskRef(task);
  return copy;
}

const COPIED = [
  '_id',
  'dbTaskId',
  'dbInserted',
  'refId',
  'taskRefId',
  'hostTaskRefId',
  'ptaskRefId',
  'taskGroupId',
  'checkpoint',
  'layerState',
  'orderCode',
  'toTime',
  '_changed',
  'target',
] as const;
