import { type DateTime, moment } from '../../core/date';
import { forLevels, type TaskLevel, taskLevels } from '../data/taskLevel';
import { getChildLevel } from '../utils/groupage';
import { cleanUpReferences, deleteEmptyProcessings } from './orphanedRows';
import { readAll } from './readAll';
import type { Repository } from './repository';
import { SendState } from './sendState';
import { rawSql, sql } from './sql';
import { deleteTasks } from './taskDeletion';

interface TaskRow {
  id: number;
  task_ref_id: string;
  /** Whether the task was deleted or done before the given time. */
  is_over: 0 | 1;
  /** Whether the task has an unsent status, or is open on a screen. */
  is_needed: 0 | 1;
}

interface RelationRow {
  parent: number;
  child: number;
}

export interface StoredTasks {
  tasks: Record<TaskLevel, readonly TaskRow[]>;
  /** The relations by the level of their parents. */
  relations: Record<TaskLevel, readonly RelationRow[]>;
}

type Ids = Record<TaskLevel, Set<number>>;

const parentLevels = taskLevels.slice(0, -1);

/** Returns these tasks and all tasks below them, because they would be deleted together. */
function withDescendants(ids: Ids, { relations }: StoredTasks): Ids {
  const all = forLevels((level) => new Set(ids[level]));
  for (const level of parentLevels)
    for (const { parent, child } of relations[level])
      if (all[level].has(parent)) all[getChildLevel(level)!].add(child);
  return all;
}

/** Returns the tasks that cannot be deleted, because a task below them has to stay. */
function findUndeletable(going: Ids, { tasks, relations }: StoredTasks): Ids {
  const staying = forLevels(
    (level) => new Set(tasks[level].filter((task) => task.is_needed).map(({ id }) => id)),
  );
  const holders = forLevels(() => new Set<number>());
  for (const level of [...parentLevels].reverse()) {
    const childLevel = getChildLevel(level)!;
    for (const { parent, child } of relations[level])
      if (!going[level].has(parent)) staying[childLevel].add(child);
    for (const { parent, child } of relations[level])
      if (staying[childLevel].has(child) || holders[childLevel].has(child)) holders[level].add(parent);
  }
  return holders;
}

/**
 * Returns the tasks that nobody needs any more. Deleting a task also deletes the tasks below it. So a task stays if a
 * task below it is still needed, or also belongs to another task that stays.
 */
export function findDone(stored: StoredTasks): Record<TaskLevel, string[]> {
  const done = forLevels(
    (level) =>
      new Set(stored.tasks[level].filter((task) => task.is_over && !task.is_needed).map(({ id }) => id)),
  );
  let isChanged = true;
  while (isChanged) {
    isChanged = false;
    const holders = findUndeletable(withDescendants(done, stored), stored);
    for (const level of taskLevels)
      for (const id of holders[level]) if (done[level].delete(id)) isChanged = true;
  }
  return forLevels((level) =>
    stored.tasks[level].filter(({ id }) => done[level].has(id)).map((task) => task.task_ref_id),
  );
}

export const doneTasks = {
  /**
   * Returns the `taskRefId`s of tasks that were deleted or done before a time and are not needed any more.
   *
   * @param isShown whether a task is open on a screen; such tasks stay, like those with unsent statuses
   */
  async getDoneGroupageDataTaskRefIdList(
    time: DateTime,
    isShown: (level: TaskLevel, taskRefId: string) => boolean = () => false,
  ): Promise<Record<TaskLevel, string[]>> {
    const limit = time.toISOString();
    const rows = await readAll(this, [
      ...taskLevels.map((level) => {
        const statuses = rawSql(`status_${level}`);
        return sql`SELECT id, task_ref_id,
            COALESCE(to_time < ${limit}, 0)
              OR EXISTS (SELECT 1 FROM ${statuses} WHERE task_id = task.id AND done < ${limit}) AS is_over,
            EXISTS (SELECT 1 FROM ${statuses} AS status JOIN processing ON processing.id = status.processing_id
              WHERE status.task_id = task.id AND processing.send_state > ${SendState.SEND_STATE_READY}) AS is_needed
          FROM ${rawSql(`task_${level}`)} AS task`;
      }),
      ...parentLevels.map((level) => {
        const childLevel = getChildLevel(level);
        return rawSql(`SELECT task_${level}_id AS parent, task_${childLevel}_id AS child
          FROM rel_${level}_${childLevel}`);
      }),
    ]);
    const readTasks = (level: TaskLevel): TaskRow[] =>
      (rows[taskLevels.indexOf(level)] as TaskRow[]).map((task) => ({
        ...task,
        is_needed: task.is_needed || isShown(level, task.task_ref_id) ? 1 : 0,
      }));
    return findDone({
      tasks: forLevels(readTasks),
      relations: forLevels((level) => rows[taskLevels.length + taskLevels.indexOf(level)] ?? []),
    });
  },

  /**
   * Deletes tasks and all tasks below them, even if these also belong to other tasks.
   *
   * @param worked tasks with unsent work, which are only marked as deleted
   */
  async deleteGroupageDataTasks(
    taskRefIds: Partial<Record<TaskLevel, readonly string[] | null>>,
    worked: Partial<Record<TaskLevel, readonly string[]>> = {},
    time: DateTime = moment(),
  ): Promise<void> {
    const { SEND_STATE_READY: ready, SEND_STATE_TO_BE_SENT: toBeSent } = SendState;
    await this.write(
      deleteTasks(this._filterTasks(taskRefIds), true, this._filterTasks(worked), time.toISOString()),
      deleteEmptyProcessings(sql`send_state IN (${ready}, ${toBeSent})`),
      cleanUpReferences,
    );
  },
} satisfies ThisType<Repository>;
