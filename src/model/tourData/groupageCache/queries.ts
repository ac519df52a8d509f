import { listOf } from '../../../core/oneOrMore';
import type { GroupageSet } from '../../data/groupage/groupageSet';
import type { Task } from '../../data/groupage/taskTypes';
import type { Image } from '../../data/image';
import { gather } from '../../data/task/relatives';
import type { Transaction } from '../../data/task/transaction';
import { forLevels, type TaskLevel } from '../../data/taskLevel';
import { isLevel } from '../../utils/groupage';
import type { GroupageCache } from '../groupageCache';
import { compileFilter, filterOfLevel, type GroupageFilter, type TaskFilter } from './filter';
import { RelativesCopier } from './relativesCopier';

type Filters = Record<TaskLevel, TaskFilter>;

/** Returns the active versions of tasks by their `taskGroupId`. Tasks without this id have no other versions. */
function findActiveVersions(tasks: readonly Task[]): Map<string, Task> {
  const active = new Map<string, Task>();
  for (const task of tasks) {
    const { taskGroupId, toTime } = task;
    if (taskGroupId && !toTime && !active.has(taskGroupId)) active.set(taskGroupId, task);
  }
  return active;
}

/** Reads tasks from the cache. Callers get copies, which they may change. */
export const queries = {
  /**
   * Returns tasks with their relatives.
   *
   * @param levels the levels of the relatives
   * @param level the level on which tasks are searched; if it is missing, they are searched on all `levels`
   * @param target a set to which the tasks are added
   */
  getData(
    levels: readonly string[],
    level?: string | null,
    filter?: GroupageFilter | null,
    target?: GroupageSet | null,
  ): GroupageSet {
    const result = target ?? this._makeSet();
    if (levels.length > 0) this._copyData(result, levels, level, filter ?? {});
    result.finalizeInsert();
    return result;
  },

  _copyData(
    result: GroupageSet,
    levels: readonly string[],
    level: string | null | undefined,
    filter: GroupageFilter,
  ): void {
    const searchesZel3 = !!this.mdSettings.getSettings('core.groupage.searchZel3ForScannedBarcode');
    const filters = forLevels((name) => filterOfLevel(filter, name));
    const passes = compileFilter(filters, searchesZel3);
    const copier = new RelativesCopier(result, new Set(levels), passes);

    const active = new Map<TaskLevel, Map<string, Task>>();
    const toActiveVersion = (task: Task): Task | undefined => {
      const name = task.getLevel();
      const versions = active.get(name) ?? findActiveVersions(this._data[name].peek());
      active.set(name, versions);
      return versions.get(task.taskGroupId);
    };
    for (const found of this._findCandidates(level ? [level] : levels, filters, !!level)) {
      if (!passes(found)) continue;
      const task = filter.activeTasks && found.toTime ? toActiveVersion(found) : found;
      if (task) copier.copy(task);
    }

    if (!filter.matchingTransactions || level !== 'tra') return;
    const ofStops = { ...filters.tra, dbTaskId: null, taskRefId: null, toTime: false };
    const passesAsMatch = compileFilter({ ...filters, tra: ofStops }, searchesZel3);
    const held = result.getIdMap().tra;
    const matches = this._data.traMatchCon
      .peek()
      .filter((match) => match.some((stop) => held[stop.taskRefId]));
    for (const stop of gather([] as Transaction[], matches, (match) => match))
      if (!held[stop.taskRefId] && passesAsMatch(stop)) copier.copy(stop);
  },

  /**
   * Returns the tasks that the filters may accept.
   *
   * @param byId whether to look only at the tasks whose ids are in the filter, if it contains ids
   */
  *_findCandidates(levels: readonly string[], filters: Filters, byId: boolean): Generator<Task> {
    for (const level of levels.filter(isLevel)) {
      const { taskRefId } = filters[level];
      if (!byId || taskRefId == null) yield* this._data[level].peek();
      else
        for (const id of new Set(listOf(taskRefId))) {
          const task = this._data.getIdMap()[level][id];
          if (task) yield task;
        }
    }
  },

  /** Returns the photos that were taken in a processing, each once. */
  getImagesByPrcId(prcId: number): Image[] {
    const images = new Map<unknown, Image>();
    this._data.forEachItem(({ currentStatus }) => {
      if (currentStatus.dbProcessingId !== prcId) return;
      for (const image of currentStatus.image) if (!images.has(image.id)) images.set(image.id, image);
    });
    return Array.from(images.values());
  },
} satisfies ThisType<GroupageCache>;
