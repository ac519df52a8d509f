import { type DateTime, parseDateTime } from '../../core/date';
import { groupFlagBitmask } from '../data/status/groupFlag';
import { forLevels, type TaskLevel, taskLevels } from '../data/taskLevel';
import { getParentLevel } from '../utils/groupage';
import { cleanUpReferences, deleteEmptyProcessings } from './orphanedRows';
import { abortable, formerStatus } from './processingRows';
import { readAll } from './readAll';
import type { Repository } from './repository';
import { SendState } from './sendState';
import { joinSql, MAX_VALUES, rawSql, type Sql, sql } from './sql';

const isPaused = sql`send_state = ${SendState.SEND_STATE_PAUSED}`;
const paused = sql`SELECT id FROM processing WHERE ${isPaused}`;

const unfinished = sql`SELECT id FROM processing
  WHERE send_state IN (${SendState.SEND_STATE_IN_PROGRESS}, ${SendState.SEND_STATE_PAUSED})`;

/**
 * Condition that a task has ended: it is deleted, and has no parents any more or was replaced by another version. Other
 * deleted tasks may come back, because they were only deleted together with all tours.
 */
const hasEnded = (level: Exclude<TaskLevel, 'pro'>): Sql =>
  rawSql(`task.to_time IS NOT NULL AND (
    NOT EXISTS (SELECT 1 FROM rel_${getParentLevel(level)}_${level} WHERE task_${level}_id = task.id)
    OR EXISTS (SELECT 1 FROM task_${level} AS version
      WHERE version.task_group_id = task.task_group_id AND version.task_group_id <> '' AND version.to_time IS NULL))`);

interface FormerStatus {
  value: string;
  orderState: number;
  datetime: DateTime;
  done: DateTime | null;
}

/** Work of the driver that may still be aborted. */
export interface UnfinishedWork {
  /** Ids of the processings. */
  ids: ReadonlySet<number>;
  /** The statuses that tasks get back if paused work is aborted, by level and `taskRefId`. */
  former: Record<TaskLevel, Record<string, FormerStatus>>;
}

/** Work that is paused until the driver continues it. */
export const pausedProcessings = {
  /**
   * Returns the statuses of paused work that are outdated, because their task has ended or has a newer status that does
   * not belong to open or paused work. Each key names a status and whether its task has ended. Its value is the id of
   * the status's processing. Tours are left out, because they only follow their stops.
   */
  async loadOvertakenStatuses(): Promise<Map<string, number>> {
    const selects = (['tra', 'job', 'uni'] as const).map(
      (level) =>
        sql`SELECT ${`${level} `} || own.id || ' ' || (${hasEnded(level)}) AS name, own.processing_id
          FROM ${rawSql(`status_${level}`)} AS own
          JOIN ${rawSql(`task_${level}`)} AS task ON task.id = own.task_id
          JOIN ${rawSql(`status_${level}`)} AS current ON current.id = task.current_status_id
          WHERE own.processing_id IN (${paused}) AND (COALESCE(own.group_flags, 0) & ${groupFlagBitmask.NOT_CURRENT}) = 0
            AND (${hasEnded(level)} OR COALESCE(current.processing_id, 0) NOT IN (${unfinished}))`,
    );
    const rows = await this.select<{ name: string; processing_id: number }>(joinSql(selects, ' UNION ALL '));
    return new Map(rows.map(({ name, processing_id }) => [name, processing_id]));
  },

  /** Returns the `taskRefId`s of all tasks with work that is open, paused, preliminary or not queued yet. */
  async loadUnsentTaskRefIds(): Promise<Record<TaskLevel, string[]>> {
    const rows = await readAll(
      this,
      taskLevels.map(
        (level) => sql`SELECT task_ref_id FROM ${rawSql(`task_${level}`)} WHERE id IN (
          SELECT task_id FROM ${rawSql(`status_${level}`)} WHERE processing_id IN (
            SELECT id FROM processing WHERE send_state <> ${SendState.SEND_STATE_READY}))`,
      ),
    );
    return forLevels((level) => rows[taskLevels.indexOf(level)].map(({ task_ref_id }) => task_ref_id));
  },

  /** @param withFormer whether to return also the statuses that tasks get back if paused work is aborted */
  async loadUnfinishedWork(withFormer: boolean): Promise<UnfinishedWork> {
    const selectFormer = (level: TaskLevel) => {
      const [tasks, statuses] = [rawSql(`task_${level}`), rawSql(`status_${level}`)];
      return sql`SELECT task_ref_id, former.value, former.order_state, former.date_time, former.done
        FROM ${statuses} AS current JOIN ${tasks} ON current_status_id = current.id
        JOIN ${statuses} AS former ON former.id = ${formerStatus(level, rawSql('current.processing_id'))}
        WHERE current.processing_id IN (${paused})`;
    };
    const [open, ...rows] = await readAll(this, [
      abortable,
      ...(withFormer ? taskLevels.map(selectFormer) : []),
    ]);
    const former = forLevels((level) => {
      const statuses: Record<string, FormerStatus> = {};
      const found = rows[taskLevels.indexOf(level)] ?? [];
      for (const { task_ref_id, value, order_state, date_time, done } of found)
        statuses[task_ref_id] = {
          value,
          orderState: order_state,
          datetime: parseDateTime(date_time),
          done: done ? parseDateTime(done) : null,
        };
      return statuses;
    });
    return { ids: new Set(open.map(({ id }) => id)), former };
  },

  /**
   * Moves the statuses of paused processings to another processing, for these stops and for all tasks above and below
   * them. Returns the former processing of each task by `taskRefId`.
   */
  async continueProcessing(
    id: number,
    stopRefIds: readonly string[],
  ): Promise<Record<TaskLevel, Record<string, number>>> {
    const selects: Sql[] = [];
    const moves: Sql[] = [];
    const levels: TaskLevel[] = [];
    for (const filter of this.qb.filterTaskRefId('tra', stopRefIds, MAX_VALUES)) {
      for (const level of taskLevels) {
        const tasks = this.qb.getGroupageforLevel(level, filter, this.qb.dataAttributesId());
        const statuses = rawSql(`status_${level}`);
        // The filter finds tours by their stops. It does not find a former version of a tour, because the new version
        // has got the stops.
        const orLost = rawSql(
          level === 'pro' ? 'OR task_id IN (SELECT id FROM task_pro WHERE to_time IS NOT NULL)' : '',
        );
        const isMeant = sql`processing_id IN (${paused}) AND (task_id IN (${tasks}) ${orLost})`;
        selects.push(
          sql`SELECT task_ref_id, processing_id FROM ${statuses} AS status
            JOIN ${rawSql(`task_${level}`)} AS task ON task.id = status.task_id
            WHERE ${isMeant} ORDER BY processing_id`,
        );
        moves.push(sql`UPDATE ${statuses} SET processing_id = ${id} WHERE ${isMeant}`);
        levels.push(level);
      }
    }
    const results = await this.write(selects, moves, deleteEmptyProcessings(isPaused), cleanUpReferences);
    const former = forLevels((): Record<string, number> => ({}));
    for (const [index, level] of levels.entries())
      for (const { task_ref_id, processing_id } of results[index].rows)
        former[level][task_ref_id as string] = processing_id as number;
    return former;
  },
} satisfies ThisType<Repository>;
