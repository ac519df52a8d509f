import { parseDateTime } from '../../core/date';
import { readSafely } from '../../core/readSafely';
import type { ProcessedTask } from '../data/task/processing';
import { taskLevels } from '../data/taskLevel';
import { readAll } from './readAll';
import type { Repository } from './repository';
import { SendState } from './sendState';
import { rawSql, sql } from './sql';

/** A piece of work that was open when the app ended. */
export interface UnfinishedProcessing {
  prcId: number;
  parentPrcId: number | null;
  preliminary: boolean;
  // biome-ignore lint/suspicious/noExplicitAny: each screen stores what it needs to continue
  resumeData: any;
  /** The tasks with statuses in this processing, by `taskRefId`. */
  tasks: Record<string, ProcessedTask>;
}

interface ProcessingRow {
  id: number;
  parent_id: number | null;
  preliminary: number;
  resume_data: string | null;
}

interface StatusRow {
  processing_id: number;
  task_ref_id: string;
  ref_id: string;
  checkpoint: string;
  value: string;
  order_state: number;
  done: string | null;
}

/**
 * Returns the tasks of a processing. Statuses of inner processings are ignored, because these processings may still be
 * aborted.
 *
 * @param statuses by level, the latest last
 */
function readTasks(statuses: readonly StatusRow[][], processingId: number): UnfinishedProcessing['tasks'] {
  const tasks: UnfinishedProcessing['tasks'] = {};
  for (const [index, level] of taskLevels.entries())
    for (const row of statuses[index])
      if (row.processing_id === processingId)
        tasks[row.task_ref_id] = {
          level,
          refId: row.ref_id,
          checkpoint: row.checkpoint,
          value: row.value,
          orderState: row.order_state,
          done: row.done ? parseDateTime(row.done) : null,
        };
  return tasks;
}

const open = sql`SELECT id FROM processing WHERE send_state = ${SendState.SEND_STATE_IN_PROGRESS}`;

export const unfinishedProcessings = {
  async loadUnfinishedProcessings(): Promise<UnfinishedProcessing[]> {
    const [rows, ...statuses] = await readAll(this, [
      sql`SELECT id, parent_id, preliminary, resume_data FROM processing WHERE id IN (${open}) ORDER BY id`,
      ...taskLevels.map(
        (level) =>
          sql`SELECT status.processing_id, task.task_ref_id, item.ref_id, task.checkpoint, status.value,
              status.order_state, status.done
            FROM ${rawSql(`status_${level}`)} AS status
            JOIN ${rawSql(`task_${level}`)} AS task ON task.id = status.task_id
            JOIN ${rawSql(level)} AS item ON item.id = task.${rawSql(`${level}_id`)}
            WHERE status.processing_id IN (${open}) ORDER BY status.id`,
      ),
    ]);
    return (rows as ProcessingRow[]).map((row) => ({
      prcId: row.id,
      parentPrcId: row.parent_id,
      preliminary: row.preliminary !== 0,
      resumeData: readSafely(() => JSON.parse(row.resume_data || 'null')) ?? null,
      tasks: readTasks(statuses, row.id),
    }));
  },
} satisfies ThisType<Repository>;
