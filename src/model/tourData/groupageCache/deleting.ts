import { type DateTime, moment } from '../../../core/date';
import type { GroupageSet } from '../../data/groupage/groupageSet';
import { withAncestors, withDescendants } from '../../data/groupage/removing';
import type { Task } from '../../data/groupage/taskTypes';
import type { BaseTask } from '../../data/task/baseTask';
import { isNewToBackend } from '../../data/task/groupageDataAddRepositoryMeta';
import type { Process } from '../../data/task/process';
import type { Processing } from '../../data/task/processing';
import type { Relation } from '../../data/task/relation';
import { gather } from '../../data/task/relatives';
import { forLevels, type TaskLevel, taskLevels } from '../../data/taskLevel';
import type { GroupageCache } from '../groupageCache';

/** The `taskRefId`s of tasks on each level. */
export type IdsByLevel = Partial<Record<TaskLevel, readonly string[] | null>>;

/** Tasks that have to be marked as deleted, with the time in ISO 8601. */
export type Deletions = Map<BaseTask, { toTime: string; withChildren: boolean }>;

const isMadeWithin = ({ target }: Task, prcId: number): boolean =>
  target.value === 'REG' && target.dbProcessingId === prcId;

export const deleting = {
  /**
   * Deletes the tasks and all tasks below them, even if these also belong to other tasks.
   *
   * @param worked tasks that are only marked as deleted
   */
  deleteDataTasks(ids: IdsByLevel, worked: IdsByLevel = {}, time: DateTime = moment()): void {
    const tasks = withDescendants(this._findTasks(ids));
    for (const task of this._findTasks(worked)) if (tasks.delete(task)) task.toTime ??= time.toISOString();
    const dangling = new Set<Relation>();
    for (const task of tasks)
      for (const relation of task.childRelation ?? []) if (!relation.child) dangling.add(relation);
    this._data.removeRels(dangling);
    this._data.removeItems(tasks);
    this.dispatchDataUpdate();
  },

  /**
   * Deletes all tasks.
   *
   * @param worked tasks with unsent work, and everything above them. They are only marked as deleted.
   */
  deleteData(worked: IdsByLevel = {}, time: DateTime = moment()): void {
    const kept = new Set(this._findTasks(worked));
    if (kept.size === 0) this._data = this._makeSet();
    else {
      const gone: Task[] = [];
      this._data.forEachItem((task) => {
        if (kept.has(task)) task.toTime ??= time.toISOString();
        else gone.push(task);
      });
      this._data.removeItems(gone);
    }
    this.dispatchDataUpdate();
  },

  /**
   * Returns the tasks that were changed or made in these processings, and everything above them.
   *
   * @param others further tasks, which are included in the same way
   */
  findWorked(processings: readonly Processing[], others: IdsByLevel = {}): Record<TaskLevel, string[]> {
    const ids = forLevels((level) => [...(others[level] ?? [])]);
    for (const { tasks } of processings)
      for (const [id, { level }] of Object.entries(tasks)) ids[level].push(id);
    const found = forLevels((): string[] => []);
    for (const task of withAncestors(this._findTasks(ids))) found[task.getLevel()].push(task.taskRefId);
    return found;
  },

  /** Returns the tasks that the back-end does not know yet, among the given tasks and the tasks on open screens. */
  findNewToBackend(ids: IdsByLevel): string[] {
    const tasks = this._findTasks(ids);
    for (const set of this._subscribedDataSets) set.forEachItem((task) => tasks.push(task));
    return Array.from(new Set(tasks.filter(isNewToBackend).map(({ taskRefId }) => taskRefId)));
  },

  /** Whether tasks were made on the device in the processing. */
  hasRegisteredTasks(prcId: number): boolean {
    return taskLevels.some((level) =>
      (this._data[level].peek() as Task[]).some((task) => isMadeWithin(task, prcId)),
    );
  },

  /**
   * Deletes the tasks that were made in the processing. They are also removed from open screens, so that nothing is
   * reported on them there.
   */
  deleteRegisteredTasksOfProcessing(prcId: number): void {
    const ids = forLevels((): string[] => []);
    this._data.forEachItem((task, level) => {
      if (isMadeWithin(task, prcId)) ids[level].push(task.taskRefId);
    });
    this.deleteDataTasks(ids);
    for (const set of this._subscribedDataSets) set.removeItems(withDescendants(this._findTasks(ids, set)));
  },

  /**
   * Returns the stops of a checkpoint, and the tours that have no other stops. Without a checkpoint, all stops are
   * returned.
   */
  getTasksToDeleteByCheckpoint(checkpoint?: string | null): { pro: string[]; tra: string[] } {
    const stops = new Set(
      this._data.transaction.peek().filter((stop) => !checkpoint || stop.checkpoint === checkpoint),
    );
    const tours = gather([] as Process[], Array.from(stops), (stop) => stop.process.peek().slice(0, 1));
    const idsOf = (tasks: Iterable<Task>) => Array.from(tasks, ({ taskRefId }) => taskRefId);
    return {
      pro: idsOf(
        Array.from(tours).filter((tour) => tour.transaction.peek().every((stop) => stops.has(stop))),
      ),
      tra: idsOf(stops),
    };
  },

  /** Marks the tasks as deleted, and everything below them. */
  markTasksAsDeleted(ids: IdsByLevel, time: DateTime, silent = false): void {
    const deletion = { toTime: time.toISOString(), withChildren: true };
    this._applyDeletions(new Map(this._findTasks(ids).map((task) => [task, deletion])), false);
    if (!silent) this.dispatchDataUpdate();
  },

  /**
   * Marks tasks as deleted. A task below them may also belong to a task that is not deleted. It is then only removed
   * from its deleted parents.
   *
   * @param removeFromParents also removes those tasks from their parents that the back-end knows
   */
  _applyDeletions(deletions: Deletions, removeFromParents: boolean): void {
    const removed = new Set<Relation>();
    const isLive = ({ parent }: Relation) => parent && !parent.toTime && !deletions.has(parent);
    // Begins with the tours, so that all deleted parents are known when the next level is decided.
    for (const level of taskLevels) {
      for (const [task, { toTime, withChildren }] of deletions) {
        if (task.getLevel() !== level) continue;
        task.toTime = toTime;
        if (removeFromParents && !isNewToBackend(task))
          for (const relation of task.parentRelation ?? []) removed.add(relation);
        for (const relation of task.childRelation ?? []) {
          const { child } = relation;
          if (!child) continue;
          const own = deletions.get(child);
          if (!own && child.parentRelation?.some(isLive)) removed.add(relation);
          else if (withChildren) deletions.set(child, { toTime: own?.toTime ?? toTime, withChildren });
        }
      }
    }
    this._data.removeRels(removed);
  },

  _findTasks(ids: IdsByLevel, set?: GroupageSet): Task[] {
    const held = (set ?? this._data).getIdMap();
    return gather([] as Task[], taskLevels, (level) => {
      const found = (ids[level] ?? []).map((id) => held[level][id]);
      return found.filter((task) => task !== undefined);
    });
  },
} satisfies ThisType<GroupageCache>;
