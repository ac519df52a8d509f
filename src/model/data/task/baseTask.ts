import { type Observable, observable } from 'knockout';
import type { DateTime } from '../../../core/date';
import type { Collection } from '../groupage/collection';
import type { BaseTaskStatus } from '../status/taskStatus';
import type { TaskLevel } from '../taskLevel';
import type { Relation } from './relation';

export type TaskId = string | number;

/**
 * The work of the transport domain: a tour, a stop, a consignment or a package. Settings and templates read its
 * members by their names.
 */
export abstract class BaseTask<Status extends BaseTaskStatus = BaseTaskStatus> {
  /** The key of the task in its set. */
  _id: TaskId = 0;
  /** The row in the table of its level; 0: not stored. */
  dbTaskId = 0;
  dbInserted = false;
  /** The tour, stop, consignment or package that the task is about; several tasks can be about one. */
  refId = '';
  taskRefId = '';
  /** The back-end's id; empty until it has taken a task that was made on the device. */
  hostTaskRefId = '';
  /** The task that this one replaces, by the back-end's id. */
  ptaskRefId: string | null = null;
  checkpoint = 'NEUTRAL';
  /** Shared by all versions of one task; the active one has no `toTime`. Empty: it names no group. */
  taskGroupId = '';
  layerState: number | null = null;
  orderCode: string | null = null;
  /** Untyped, so that a task of any level passes for a task. Unset until there is more than an empty status. */
  readonly _currentStatus: Observable = observable();
  /** The history, oldest first. */
  status: Status[] = [];
  /** When the task was marked deleted, in ISO 8601. */
  toTime: string | null = null;
  _changed = false;
  // Most tasks get their statuses from elsewhere: empty ones are made for who asks.
  private _emptyStatus?: Status;
  private _target?: Status;

  /** Display state, and the flags of an update. */
  // biome-ignore lint/suspicious/noExplicitAny: view models and the model's updates keep what they need in it
  meta?: any;
  /** The bits of `GROUPAGE_STATE` in the back-end's answer. */
  serverState?: number;
  /** The first parent and the tour, on tasks that were read from the database to be sent. */
  parent_taskRefId?: string;
  parent_hostTaskRefId?: string;
  parent_refId?: string;
  pro_refId?: string;
  pro_taskRefId?: string;

  abstract getType(): string;
  abstract getLevel(): TaskLevel;
  /** A new status of the task's level, bound to this task. */
  abstract createStatus(datetime?: DateTime | null, value?: string, orderState?: number): Status;
  abstract clone(): this;

  /** To the level above, where there is one. */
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

  /** What the back-end planned. Copies of the task share it. */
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

  /** Marks the task changed. */
  set currentStatus(status: Status) {
    this._currentStatus(status);
    this.changed = true;
  }

  get changed(): boolean {
    return this._changed;
  }

  /** Whoever shows the current status is told, also when only its members have changed. */
  set changed(value: boolean) {
    this._changed = value;
    if (value) this._currentStatus.valueHasMutated?.();
  }

  /** Copies the task's own values into `other`. Relatives stay behind; the target and the history entries are shared. */
  copy(other: this): void {
    for (const name of COPIED) (other as Record<string, unknown>)[name] = this[name];
    other.status = [...this.status];
    other._currentStatus(copyForTask(this.currentStatus, other));
  }

  /** Takes over the current status of another copy of this task. */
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
