/*
 * Looks up tasks, ids and relations by level name, in methods that run with a `GroupageSet` as
 * `this`. Names come in as plain strings and must pass `isLevel` before they select a list. The
 * methods that return ids build on `getDataForLevel`, so they share its empty result for an
 * unknown level. Relations are kept under the level of the parent.
 */
import { getChildLevel, getParentLevel, isLevel } from '../../utils/groupage';
import { OrderState } from '../orderState';
import type { TaskId } from '../task/baseTask';
import type { Relation } from '../task/relation';
import { type TaskLevel, taskLevels } from '../taskLevel';
import type { Collection } from './collection';
import type { GroupageSet } from './groupageSet';
import { TaskCollection } from './taskCollection';
import type { IdMap, Task } from './taskTypes';

/**
 * Reads the tasks and relations of a set. Settings and templates use these names, too. An unknown level has no tasks.
 */
export const reading = {
  getIdMap(): IdMap {
    return this._idMap;
  },

  getItemCount(): number {
    return taskLevels.reduce((count, level) => count + this[level]().length, 0);
  },

  getDataForLevel(level: string): TaskCollection<Task> {
    return isLevel(level) ? (this[level]() as TaskCollection<never>) : new TaskCollection<Task>();
  },

  getIdsForLevel(level: string): TaskId[] {
    return this.getDataForLevel(level).getIds();
  },

  getIdsForLevelAndCheckpoint(level: string, checkpoint: string): TaskId[] {
    const tasks = Array.from(this.getDataForLevel(level));
    return tasks.filter((task) => task.checkpoint === checkpoint).map((task) => task.getId());
  },

  getIdsForFinishedLevel(level: string, checkpoint?: string | null): TaskId[] {
    // Later states than FINISHED count too. A null or empty checkpoint lets every task through,
    // whereas `getIdsForLevelAndCheckpoint` compares it literally.
    return Array.from(this.getDataForLevel(level))
      .filter((task) => task.currentStatus.orderState >= OrderState.FINISHED)
      .filter((task) => !checkpoint || task.checkpoint === checkpoint)
      .map((task) => task.getId());
  },

  /** Calls the function for each task, until it returns true. */
  forEachItem(
    use: (task: Task, level: TaskLevel, index: number) => unknown,
    levels?: readonly string[] | string | null,
  ): void {
    // Null or undefined means all levels, but an empty array visits none.
    const names = typeof levels === 'string' ? [levels] : (levels ?? taskLevels);
    for (const level of names.filter(isLevel)) {
      // Only a strict `true` ends the walk, for the remaining levels too. A callback may therefore
      // return the number from `push`. The index restarts at 0 on each level.
      const isEnded = (this[level]() as Task[]).some((task, index) => use(task, level, index) === true);
      if (isEnded) return;
    }
  },

  getChildRelationsForLevel(level: string): Collection<Relation> | undefined {
    return isLevel(level) && level !== 'uni' ? this._relations[level].relations : undefined;
  },

  getParentRelationsForLevel(level: string): Collection<Relation> | undefined {
    // For 'job' this gives the list under 'tra'. Without a parent level, the empty name fails
    // `isLevel`, which gives undefined.
    return this.getChildRelationsForLevel(getParentLevel(level) ?? '');
  },

  getParentLevelName(level: string): TaskLevel | '' {
    return getParentLevel(level) ?? '';
  },

  getChildLevelName(level: string): TaskLevel | '' {
    return getChildLevel(level) ?? '';
  },
} satisfies ThisType<GroupageSet>;
