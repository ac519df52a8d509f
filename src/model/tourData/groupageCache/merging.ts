import { moment } from '../../../core/date';
import type { GroupageSet } from '../../data/groupage/groupageSet';
import type { Task } from '../../data/groupage/taskTypes';
import type { BaseTask } from '../../data/task/baseTask';
import {
  actionsOf,
  type GroupageDataAddRepositoryMeta,
  willBeStored,
} from '../../data/task/groupageDataAddRepositoryMeta';
import { Process } from '../../data/task/process';
import type { Relation } from '../../data/task/relation';
import { Transaction } from '../../data/task/transaction';
import { taskLevels } from '../../data/taskLevel';
import type { GroupageCache } from '../groupageCache';
import type { Deletions } from './deleting';

/**
 * New versions of tasks, by the former versions. The new versions in `asParents` get the children of the former ones.
 * The new versions in `asChildren` get the parents of the former ones.
 */
interface Successors {
  asParents: Map<BaseTask, BaseTask>;
  asChildren: Map<BaseTask, BaseTask>;
}

function takeTarget(task: Task, update: Task): void {
  const target = update.target.clone();
  target.setTaskRef(task);
  task.target = target;
}

/**
 * Copies values that only the device knows, such as `sorted`. They come from the former version of the task, or else
 * from the update.
 */
function copyDeviceValues(task: Task, update: Task, before: Task | undefined): void {
  const sources = [before, update].filter((source) => source?.getLevel() === task.getLevel());
  if (Process.isProcess(task)) {
    const opened = (sources as Process[]).find(
      ({ serverProcessingOpened }) => serverProcessingOpened != null,
    );
    if (opened) task.serverProcessingOpened = opened.serverProcessingOpened;
  }
  if (!Transaction.isTransaction(task)) return;
  for (const name of ['palletsStorageRoomActive', 'sorted'] as const) {
    const marked = (sources as Transaction[]).find((stop) => stop[name].peek() != null);
    if (marked) task[name](marked[name].peek());
  }
}

/** Merges updates of the back-end, and tasks that were made on the device, into the cache. */
export const merging = {
  /** Applies the changes in `meta.repository` of the tasks. */
  updateData(update: GroupageSet, silent = false): void {
    update.changeAllIds('taskRefId');
    const successors: Successors = { asParents: new Map(), asChildren: new Map() };
    const deletions: Deletions = new Map();
    update.forEachItem((task) => {
      const actions = actionsOf(task);
      const held = actions && this._mergeTask(task, actions);
      if (!held) return;
      const before =
        task.meta.activeTask && this._data.getIdMap()[task.getLevel()][task.meta.activeTask.taskRefId];
      if (before && before !== held) {
        if (actions.remapChilds) successors.asParents.set(before, held);
        if (actions.remapParents) successors.asChildren.set(before, held);
      }
      if (actions.markDeleted) {
        const toTime = (actions.toTime ?? moment()).toISOString();
        deletions.set(held, { toTime, withChildren: actions.markChildrenDeleted });
      }
    });
    this._moveRelations(successors);
    for (const level of taskLevels) {
      for (const relation of update.getChildRelationsForLevel(level) ?? [])
        if (willBeStored(relation)) this._data.addRel(relation, level, null, true);
    }
    // Tasks are deleted last, because a task below them may have moved to another parent, and then stays.
    this._applyDeletions(deletions, true);
    this._data.finalizeInsert();
    if (!silent) this.dispatchDataUpdate();
  },

  /**
   * Applies the changes to the task in the cache, or adds the task if the changes include that. Returns the task in the
   * cache, or undefined if it is not there.
   */
  _mergeTask(update: Task, actions: GroupageDataAddRepositoryMeta): Task | undefined {
    const cached = this._data.getIdMap()[update.getLevel()][update.taskRefId];
    if (!cached && !actions.add) return undefined;
    const task = cached ?? this._data.addItem(update, true);
    if (!cached) {
      task.status = [];
      task.changed = false;
    }
    if (!cached || actions.update) takeTarget(task, update);
    if (actions.add) {
      copyDeviceValues(task, update, update.meta.activeTask);
      task.dbInserted ||= update.dbInserted;
    }
    if (actions.update) {
      const { checkpoint, layerState, orderCode } = update;
      Object.assign(task, { checkpoint, layerState, orderCode });
    }
    // A task that was just added already has this status.
    if (cached && actions.insertCurrentStatus) task.cloneChanges(update as never);
    if (actions.removeDelete) task.toTime = null;
    return task;
  },

  /** Moves the relations of former versions to the new ones. */
  _moveRelations({ asParents, asChildren }: Successors): void {
    const moving = new Set<Relation>();
    for (const task of asParents.keys())
      for (const relation of task.childRelation ?? []) moving.add(relation);
    for (const task of asChildren.keys())
      for (const relation of task.parentRelation ?? []) moving.add(relation);
    const moved = Array.from(moving, (relation) => {
      const { parent, child } = relation;
      const copy = relation.clone();
      copy._parentId = (parent && asParents.get(parent)?._id) ?? copy._parentId;
      copy._childId = (child && asChildren.get(child)?._id) ?? copy._childId;
      return [copy, parent?.getLevel(), child?.getLevel()] as const;
    });
    this._data.removeRels(moving);
    for (const [relation, parentLevel, childLevel] of moved)
      this._data.addRel(relation, parentLevel, childLevel);
  },
} satisfies ThisType<GroupageCache>;
