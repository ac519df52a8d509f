import { listOf, type OneOrMore } from '../../core/oneOrMore';
import { GroupageSet } from '../../model/data/groupage/groupageSet';
import type { Task } from '../../model/data/groupage/taskTypes';
import type { TaskLevel } from '../../model/data/taskLevel';
import type { TaskReadOptions } from '../../model/tourData/tourQueries';
import type { GroupageVm } from '../groupageVm';
import { findSuccessor } from './findSuccessor';
import type { Meta } from './meta';

/** Arguments for reading the stored tours. Without ids, all tasks of the level that are not deleted are read. */
export type ReadArguments = [
  level: TaskLevel,
  ids?: OneOrMore<string> | null,
  levels?: readonly string[],
  options?: TaskReadOptions | null,
];

interface Shown {
  meta?: Meta;
}

/** Copies the display state, so that folded entries stay folded. */
function copyDisplayState(from: Shown, to: Shown | undefined): void {
  if (!from.meta || !to?.meta) return;
  to.meta.extended(from.meta.extended.peek());
  to.meta.changed(from.meta.changed.peek());
}

function copyDisplayStates(previous: GroupageSet, set: GroupageSet): void {
  const tours = set.pro.peek();
  for (const tour of previous.pro.peek())
    copyDisplayState(
      tour,
      tours.find(({ refId }) => refId === tour.refId),
    );
  const groups = new Map<string, Shown>();
  for (const group of set.traGroups.peek())
    for (const { taskRefId } of group.tra.peek()) groups.set(taskRefId, group as Shown);
  for (const group of previous.traGroups.peek()) {
    const stop = group.tra.peek().find(({ taskRefId }) => groups.has(taskRefId));
    if (stop) copyDisplayState(group as Shown, groups.get(stop.taskRefId));
  }
}

/** Copies changes that the driver has not saved yet to the new set. */
function copyUnsavedChanges(previous: GroupageSet, set: GroupageSet): void {
  if (previous === set) return;
  const unsaved = previous.getChangedIdMap();
  set.cloneChanges(unsaved);
  set.forEachItem((task, level) => {
    if (unsaved[level][task.getId()]) task.changed = true;
  });
}

const listTasks = (set: GroupageSet): Set<Task> => {
  const tasks = new Set<Task>();
  set.forEachItem((task) => {
    tasks.add(task);
  });
  return tasks;
};

/** Returns a copy of the set that only contains the kept tasks. */
function copyPart(set: GroupageSet, kept: ReadonlySet<Task>): GroupageSet {
  const copy = set.clone();
  const held = set.getIdMap();
  copy.removeItems(
    Array.from(listTasks(copy)).filter((task) => !kept.has(held[task.getLevel()][task.getId()]!)),
  );
  return copy;
}

/** The tours, stops, consignments and packages that the module works on. */
export const dataSet = {
  newDataSet(): GroupageSet {
    return new GroupageSet();
  },

  resetData(): void {
    this._forgetReads();
    this.setData(this.newDataSet());
  },

  /**
   * Replaces the data of the module. Returns the number of tasks.
   *
   * @param isUpdate the set has a newer state of the same tasks, so unsaved changes are copied to it
   */
  setData(set: GroupageSet, isUpdate = false): number {
    const previous = this.data.peek();
    if (set === previous) return set.getItemCount();
    this._addMetaData(set);
    this._releaseData();
    copyDisplayStates(previous, set);
    if (isUpdate) copyUnsavedChanges(previous, set);
    set.checkRemoval = this._invisibleFilterFunc;
    set.removeInvisibleItems();
    this._holdData(set);

    const active = this.activeData.peek();
    const successor = active && findSuccessor(active, previous, set);
    if (successor) this.activeData(successor);
    if (this._sortCriterias) {
      set.sortCriterias = this._sortCriterias;
      set.sort();
    }
    return set.getItemCount();
  },

  _holdData(set: GroupageSet): void {
    set.beforeChangeEvent.add(this.onBeforeGroupageDataChange, this);
    this.data(set);
    set.processingRef = this.topProcessingRef ?? this.processingRef;
    this.model.subscribeForChanges(set);
  },

  _releaseData(): void {
    const set = this.data.peek();
    set.beforeChangeEvent.remove(this.onBeforeGroupageDataChange, this);
    this.model.unsubscribeForChanges(set);
  },

  async getData(...read: ReadArguments): Promise<number> {
    return this._readData(read);
  },

  /** Reads stored tasks without changing the data of the module. */
  async getDataSet(...read: ReadArguments): Promise<GroupageSet> {
    return this._readInto(null, read);
  },

  getDataSetSynchron(...read: ReadArguments): GroupageSet {
    return this._readInto(null, read);
  },

  /** Adds stored tasks to the data of the module. */
  async appendData(
    level: TaskLevel,
    ids?: ReadArguments[1],
    levels?: readonly string[],
    _ignored?: unknown,
    options?: TaskReadOptions | null,
  ): Promise<number> {
    return this._appendData([level, ids, levels, options]);
  },

  async appendExternalDataSet(
    set: GroupageSet,
    level: TaskLevel,
    ids?: ReadArguments[1],
    levels?: readonly string[],
  ): Promise<number> {
    return this._readInto(set, [level, ids, levels]).getItemCount();
  },

  async getNotDoneData(level: TaskLevel): Promise<void> {
    this._forgetReads();
    this.setData(this.model.getGroupageDataNotDone(level, [level]));
  },

  _readData(read: ReadArguments, isUpdate = false): number {
    this._forgetReads();
    this._getDataArgs.push(read);
    return this.setData(this._readInto(null, read), isUpdate);
  },

  _appendData(read: ReadArguments): number {
    const set = this.data.peek();
    if (this._getDataArgs.length === 0) this._givenTasks = listTasks(set);
    this._getDataArgs.push(read);
    return this._readInto(set, read).getItemCount();
  },

  _readInto(target: GroupageSet | null, [level, ids, levels = [], options]: ReadArguments): GroupageSet {
    const includeDeleted = listOf(ids ?? []).length > 0;
    return this.model.getGroupageDataForTasks(level, ids, levels, target, includeDeleted, options);
  },

  /** Forgets how the data of the module were read, because they are about to be replaced. */
  _forgetReads(): void {
    this._getDataArgs = [];
    this._givenTasks = undefined;
  },

  registerForUpdate(): true {
    this.model.registerForGroupageDataUpdate(this._onDataUpdate, this);
    return this._followUpdates(true);
  },

  unregisterForUpdate(): true {
    this.model.unregisterForGroupageDataUpdate(this._onDataUpdate, this);
    return this._followUpdates(false);
  },

  /** Sets whether the module follows updates. If it does, updates do not wait for the end of its processing. */
  _followUpdates(isFollowing: boolean): true {
    this.listeningForUpdates = isFollowing;
    for (const processing of [this.processingRef, this.topProcessingRef])
      if (processing) processing.notInUse = isFollowing;
    return true;
  },

  /**
   * Reads the data of the module again, with the same arguments. Data that were not read from the stored tours are
   * kept.
   *
   * @param silent does not notify the workflow
   */
  _onDataUpdate(silent?: boolean): void {
    const previous = this.data.peek();
    const [given, reads] = [this._givenTasks, this._getDataArgs];
    this._forgetReads();
    if (given?.size) this.setData(copyPart(previous, given), true);
    for (const read of reads) {
      if (this._getDataArgs.length > 0 || given?.size) this._appendData(read);
      else this._readData(read, true);
    }
    copyUnsavedChanges(previous, this.data.peek());
    if (!silent) this.baseVm.onDataUpdate?.(this.data.peek(), previous);
  },
} satisfies ThisType<GroupageVm>;
