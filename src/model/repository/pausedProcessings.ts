/*
 * Finds paused processings by the stops that their statuses concern, and moves their statuses into
 * another processing. For the lookups, a status of a job or unit is traced up to its stop through
 * the relation tables, so work on different levels of one stop meets there; a status of a tour has
 * no such path and is not considered. `continueProcessing` goes the other way: it starts from
 * stops and also moves statuses of the tours above them.
 */
import { forLevels, type TaskLevel, taskLevels } from '../data/taskLevel';
import { clearUp, deleteEmptyProcessings } from './leftovers';
import { readAll } from './readAll';
import type { Repository } from './repository';
import { SendState } from './sendState';
import { MAX_VALUES, rawSql, type Sql, sql } from './sql';

const isPaused = sql`send_state = ${SendState.SEND_STATE_PAUSED}`;
const paused = sql`SELECT id FROM processing WHERE ${isPaused}`;

/** The stops at which something happened, as "stop_id", with the "processing_id" in which it did. */
const selectStops = (processings: Sql): Sql => sql`
  SELECT processing_id, task_id AS stop_id FROM status_tra WHERE processing_id IN (${processings})
  UNION SELECT processing_id, job.task_tra_id FROM status_job AS status
    JOIN rel_tra_job AS job ON job.task_job_id = status.task_id WHERE processing_id IN (${processings})
  UNION SELECT processing_id, job.task_tra_id FROM status_uni AS status
    JOIN rel_job_uni AS unit ON unit.task_uni_id = status.task_id
    JOIN rel_tra_job AS job ON job.task_job_id = unit.task_job_id WHERE processing_id IN (${processings})`;

/** Work that was put aside until somebody goes on with it. */
export const pausedProcessings = {
  /** Paused ones in which something happened at the same stops. */
  async getInvolvedPausedProcessingIds(id: number): Promise<number[]> {
    // If processing 9 has a status of a unit and paused processing 4 one of a job, both at stop 2,
    // the result is [4]. Processing 9 itself is excluded, because it may be paused too and shares
    // its own stops.
    const rows = await this.select<{ id: number }>(
      sql`SELECT DISTINCT processing_id AS id FROM (${selectStops(paused)})
        WHERE processing_id <> ${id} AND stop_id IN (SELECT stop_id FROM (${selectStops(sql`${id}`)}))`,
    );
    return rows.map((row) => row.id);
  },

  /** @param taskRefIds by level; their stops are meant */
  async getInvolvedPausedProcessingIdsForTasks(
    taskRefIds: Partial<Record<TaskLevel, readonly string[] | null>>,
  ): Promise<number[]> {
    const queries: Sql[] = [];
    for (const level of taskLevels)
      for (const filter of this.qb.filterTaskRefId(level, taskRefIds[level] ?? [], MAX_VALUES)) {
        const stops = this.qb.getGroupageforLevel('tra', filter, this.qb.dataAttributesId());
        queries.push(
          sql`SELECT DISTINCT processing_id AS id FROM (${selectStops(paused)}) WHERE stop_id IN (${stops})`,
        );
      }
    // Several levels or filters may find the same processing, and DISTINCT works only within one
    // query.
    const found = new Set<number>();
    for (const rows of await readAll(this, queries)) for (const { id } of rows) found.add(id as number);
    return Array.from(found);
  },

  /**
   * Takes over what paused processings hold for stops and for what is below and above these. Gives the former processing
   * of each task by `taskRefId`.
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
        // Reading and moving share this condition. The reads must run first, because a moved
        // status no longer tells its former processing.
        const isMeant = sql`processing_id IN (${paused}) AND task_id IN (${tasks})`;
        selects.push(
          sql`SELECT task_ref_id, processing_id FROM ${statuses} AS status
            JOIN ${rawSql(`task_${level}`)} AS task ON task.id = status.task_id
            WHERE ${isMeant} ORDER BY processing_id`,
        );
        moves.push(sql`UPDATE ${statuses} SET processing_id = ${id} WHERE ${isMeant}`);
        levels.push(level);
      }
    }
    // The reads are the first statements, so `results[index]` belongs to `levels[index]`; a
    // statement put before them would shift this. Processings are deleted after the moves, which
    // may have emptied them.
    const results = await this.write(selects, moves, deleteEmptyProcessings(isPaused), clearUp);
    const former = forLevels((): Record<string, number> => ({}));
    // Rows come by ascending `processing_id`, so a task with statuses in processings 4 and 6 is
    // returned with 6.
    for (const [index, level] of levels.entries())
      for (const { task_ref_id, processing_id } of results[index].rows)
        former[level][task_ref_id as string] = processing_id as number;
    return former;
  },
} satisfies ThisType<Repository>;
