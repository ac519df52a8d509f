import { listOf, type OneOrMore } from '../../core/oneOrMore';
import { GroupageSet } from '../../model/data/groupage/groupageSet';
import type { Task } from '../../model/data/groupage/tasks';
import type { TaskLevel } from '../../model/data/taskLevel';
import type { TaskReadOptions } from '../../model/tourData/tourQueries';
import type { GroupageVm } from '../groupageVm';
import { findSuccessor } from './findSuccessor';
import type { Meta } from './meta';

/** One read of the stored tours. Without ids it brings all tasks of the level that are not deleted. */
export type ReadArguments = [
  level: TaskLevel,
  ids?: OneOrMore<string> | null,
  levels?: readonly string[],
  options?: TaskReadOptions | null,
];

interface Shown {
  meta?: Meta;
}

/** What the driver has folded stays folded. */
function handOn(from: Shown, to: Shown | undefined): void {
  if (!from.meta || !to?.meta) return;
  to.meta.extended(from.meta.extended.peek());
  to.meta.changed(from.meta.changed.peek());
}

function handOnDisplay(previous: GroupageSet, set: GroupageSet): void {
  const tours = set.pro.peek();
  for (const tour of previous.pro.peek())
    handOn(
      tour,
      tours.find(({ refId }) => refId === tour.refId),
    );
  const groups = new Map<string, Shown>();
  for (const group of set.traGroups.peek())
    for (const { taskRefId } of group.tra.peek()) groups.set(taskRefId, group as Shown);
  for (const group of previous.traGroups.peek()) {
    const stop = group.tra.peek().find(({ taskRefId }) => groups.has(taskRefId));
    if (stop) handOn(group as Shown, groups.get(stop.taskRefId));
  }
}

/** What the driver has entered and not saved yet is still his. */
function handOnUnsaved(previous: GroupageSet, set: GroupageSet): void {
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

/** @param kept tasks of the set that come along */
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
   * From now on the module works on this set. Gives the number of its tasks.
   *
   * @param isAnew it takes the place of an older state of the same tasks
   */
  setData(set: GroupageSet, isAnew = false): number {
    const previous = this.data.peek();
    if (set === previous) return set.getItemCount();
    this._addMetaData(set);
    this._releaseData();
    handOnDisplay(previous, set);
    if (isAnew) handOnUnsaved(previous, set);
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

  /** The same without a trace in the module. */
  async getDataSet(...read: ReadArguments): Promise<GroupageSet> {
    return this._readInto(null, read);
  },

  getDataSetSynchron(...read: ReadArguments): GroupageSet {
    return this._readInto(null, read);
  },

  /** Adds tasks to those of the module. */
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

  _readData(read: ReadArguments, isAnew = false): number {
    this._forgetReads();
    this._getDataArgs.push(read);
    return this.setData(this._readInto(null, read), isAnew);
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

  /** What the module is about to hold does not come from the stored tours. */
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

  /** While the module follows updates, they need not wait for the end of its work. */
  _followUpdates(isFollowing: boolean): true {
    this.listeningForUpdates = isFollowing;
    for (const processing of [this.processingRef, this.topProcessingRef])
      if (processing) processing.notInUse = isFollowing;
    return true;
  },

  /**
   * Reads the data of the module anew, as it was put together. What was not read from the stored tours stays.
   *
   * @param silent the workflow does not hear of it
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
    handOnUnsaved(previous, this.data.peek());
    if (!silent) this.baseVm.onDataUpdate?.(this.data.peek(), previous);
  },
} satisfies ThisType<GroupageVm>;
