import { moment } from '../../core/date';
import type { GroupageSet } from '../../model/data/groupage/groupageSet';
import type { Task } from '../../model/data/groupage/taskTypes';
import { cloneKeyValuePairs } from '../../model/data/keyValuePairs';
import { BaseTaskStatus, type TypedTime } from '../../model/data/status/taskStatus';
import { Job } from '../../model/data/task/job';
import { Process } from '../../model/data/task/process';
import { Relation } from '../../model/data/task/relation';
import { Transaction } from '../../model/data/task/transaction';
import { Unit } from '../../model/data/task/unit';
import { type TaskLevel, taskLevels } from '../../model/data/taskLevel';
import type { GroupageVm } from '../groupageVm';
import { Meta } from './meta';
import { type NewItemTarget, setPlannedValues } from './newItemTargets';

/** A tour, stop, consignment or package to create, because the back-end does not know it. */
export interface NewItemRequest {
  level: TaskLevel;
  /** The label of new tasks whose target has none. */
  refIdLabel?: string;
  /** An existing task above the new one. Missing tasks between them are also created. */
  parent?: Task | null;
  checkpoint?: string | null;
  orderCode?: string | null;
  target?: NewItemTarget | null;
  currentStatus?: { job?: { dateList?: TypedTime[] } } | null;
  /** The task that was created for the request. */
  registerItem?: Task;
}

const taskClasses = { pro: Process, tra: Transaction, job: Job, uni: Unit };

/**
 * Group flags of the target of a new task. The target is only a plan. So it is not sent as a status, does not become
 * the current status, and is kept when the task gets a status.
 */
const REGISTERED = ['INTERNAL', 'NOT_CURRENT', 'MULTIPLE'];

const firstParent = (task: Task): Task | undefined => (task as Partial<Job>).parent?.()[0];

/** Adds goods that were not planned. The new tasks belong to the open processing and are sent with it. */
export const newItems = {
  /**
   * Creates the requested tasks. Returns them in the order of the requests. Requests for which nothing was created are
   * left out.
   *
   * @param append if false, the new tasks are not added to the module's data
   */
  async registerNewItems(requests: readonly NewItemRequest[], append?: boolean): Promise<Task[]> {
    this._getProcessing();
    const set = this.newDataSet();
    for (const request of requests) this._addChain(set, request);
    const tasks = new Map<unknown, Task>();
    for (const task of await this.registerNewDataSet(set, append)) tasks.set(task.taskRefId, task);
    return requests
      .map(({ registerItem }) => tasks.get(registerItem?.taskRefId))
      .filter((task): task is Task => !!task);
  },

  async registerNewItem(
    level: TaskLevel,
    refIdLabel: string,
    parent?: Task | null,
    checkpoint?: string | null,
    target?: NewItemTarget | null,
    orderCode?: string | null,
    append?: boolean,
  ): Promise<Task | undefined> {
    const request = { level, refIdLabel, parent, checkpoint, target, orderCode };
    return (await this.registerNewItems([request], append))[0];
  },

  /** Adds the tasks of the set that have no `taskRefId`, because these are new. */
  async registerNewDataSet(set: GroupageSet, append?: boolean): Promise<Task[]> {
    const processing = this._getProcessing();
    const added: Task[] = [];
    set.forEachItem((task) => {
      task.meta ??= new Meta();
      if (task.taskRefId) return;
      this._completeNewTask(task);
      set.changeItemId(task, task.taskRefId);
      added.push(task);
    });
    if (added.length === 0) return added;
    const ids = added.map(({ taskRefId }) => taskRefId);
    await this.model.saveNewGroupageItemsWithinProcessing(set, ids, processing);
    if (append !== false) await this._appendNewTasks(added);
    const held = this.data.peek().getIdMap();
    return added.map((task) => {
      const shown = held[task.getLevel()][task.taskRefId] ?? task;
      shown.meta.newlyCreated(true);
      return shown;
    });
  },

  /** Adds new tasks to the module's data, together with the tasks above them, so that each appears in its place. */
  async _appendNewTasks(tasks: readonly Task[]): Promise<void> {
    const groups = new Map<string, Task[]>();
    for (const task of tasks) {
      const levels = [task.getLevel(), firstParent(task)?.getLevel()].filter(Boolean).join();
      groups.set(levels, [...(groups.get(levels) ?? []), task]);
    }
    for (const [names, group] of groups) {
      const levels = names.split(',') as TaskLevel[];
      const ids = group.map(({ taskRefId }) => taskRefId);
      await this.appendData(levels[0]!, ids, levels, false, { toTime: false });
    }
  },

  _completeNewTask(task: Task): void {
    const { model } = this;
    task.refId ||= model.generateUniqueId();
    task.taskRefId = model.generateUniqueId();
    Object.assign(task.target, { value: 'REG', groupFlags: [...REGISTERED] });
    this._enterStatus(task, 'ACP', { time: moment(), isInternal: true });
    task.currentStatus.taskKeyValuePairs = cloneKeyValuePairs(task.target.taskKeyValuePairs);
  },

  /** Adds the new task and all missing tasks above it. */
  _addChain(set: GroupageSet, request: NewItemRequest): void {
    const { level, parent } = request;
    const first = parent ? taskLevels.indexOf(parent.getLevel()) + 1 : 0;
    const levels = taskLevels.slice(first, taskLevels.indexOf(level) + 1);
    if (levels.length === 0) return;
    let above = parent && this._addParent(set, parent);
    for (const each of levels) {
      const task = this._makeTask(each, request);
      set.addItem(task);
      if (above) set.addRel(new Relation(above.getId(), task.getId()), above.getLevel());
      above = task;
    }
    request.registerItem = above ?? undefined;
  },

  _addParent(set: GroupageSet, parent: Task): Task {
    const held = set.getIdMap()[parent.getLevel()][parent.taskRefId];
    return held ?? set.addItem(Object.assign(parent.clone(), { _id: parent.taskRefId, meta: new Meta() }));
  },

  _makeTask(level: TaskLevel, request: NewItemRequest): Task {
    const { refIdLabel, parent, target: targets, currentStatus } = request;
    const checkpoint = request.checkpoint || parent?.checkpoint || 'NEUTRAL';
    const task: Task = Object.assign(new taskClasses[level](), {
      _id: this.model.generateUniqueId(),
      checkpoint: level === 'pro' ? this.getProcessCheckpointForRegistration(checkpoint) : checkpoint,
      orderCode: request.orderCode ?? parent?.orderCode ?? null,
    });
    const now = moment();
    const given = targets?.[level];
    if (given instanceof BaseTaskStatus) copyTarget(task, given);
    else {
      this.setStatus(task, now, 'REG');
      task.target = task.currentStatus as never;
      setPlannedValues(task, given ?? {}, level === 'job' ? currentStatus?.job?.dateList : []);
    }
    const { target } = task;
    const inherits = this.mdSettings.getSettings('core.groupage.createdByFromParent');
    target.createdBy = (inherits && parent?.target.createdBy) || 'QORE';
    target.createdByDateTime = now;
    target.refIdLabel ||= refIdLabel ?? '';
    return task;
  },

  /** Returns the checkpoint of a new tour, which often differs from the checkpoint of its stops. */
  getProcessCheckpointForRegistration(checkpoint: string): string {
    const checkpoints: Partial<Record<string, string>> = this.mdSettings.getSettings(
      'core.groupage.checkpointForRegisteredProcess',
    );
    return checkpoints[checkpoint] || checkpoint;
  },
} satisfies ThisType<GroupageVm>;

/** A target that may also contain members of the task itself. */
type PlannedFor = BaseTaskStatus & Partial<Pick<Transaction, 'refId' | 'layerState' | 'positionNo'>>;

/** Copies the target of another task to this one. */
function copyTarget(task: Task, given: BaseTaskStatus): void {
  const target = Object.assign(given.clone(), { dbId: 0, dbTaskId: 0, dbProcessingId: 0, value: 'REG' });
  target.setTaskRef(task);
  task.target = target as never;
  const { refId, layerState, positionNo } = given as PlannedFor;
  if (refId) task.refId = refId;
  if (layerState != null) task.layerState = layerState;
  if (positionNo != null && 'positionNo' in task) task.positionNo = positionNo;
}
