import { type DateTime, parseDateTime } from '../../core/date';
import type { TaskLevel } from '../data/taskLevel';
import type { Repository } from './repository';
import { execute, rawSql, type Sql, sql } from './sql';

export interface StatusHistoryEntry {
  value: string;
  date: DateTime;
  /** Further fields of the status, if there are any. */
  // biome-ignore lint/suspicious/noExplicitAny: each level has fields of its own
  json?: any;
}

interface StatusRow {
  value: string;
  date_time: string;
  json_obj: string | null;
}

const selectStatuses = (columns: string, level: TaskLevel, taskRefId: string): Sql =>
  sql`SELECT ${rawSql(columns)} FROM ${rawSql(`task_${level}`)} AS task
    JOIN ${rawSql(`status_${level}`)} AS status ON status.task_id = task.id
    WHERE task.task_ref_id = ${taskRefId}`;

/** The statuses that tasks went through, the oldest first. */
export const statusHistory = {
  /** Returns the statuses of each task. Tasks without a status and statuses with group flags are left out. */
  async getStatusHistoryByIds(
    level: TaskLevel,
    taskRefIds: string | string[],
  ): Promise<Record<string, StatusHistoryEntry[]>> {
    const histories: Record<string, StatusHistoryEntry[]> = {};
    const ids = ([] as string[]).concat(taskRefIds);
    if (ids.length === 0) return histories;
    await this.readTransaction((transaction) => {
      for (const id of ids) {
        const statuses = selectStatuses('status.value, status.date_time, status.json_obj', level, id);
        execute<StatusRow>(
          transaction,
          sql`${statuses} AND group_flags = 0 ORDER BY status.id`,
          ({ rows }) => {
            if (rows.length > 0) histories[id] = rows.map(readEntry);
          },
        );
      }
    });
    return histories;
  },

  async getStatusHistory(level: TaskLevel, taskRefId: string): Promise<StatusHistoryEntry[]> {
    const histories = await this.getStatusHistoryByIds(level, taskRefId);
    return histories[taskRefId] ?? [];
  },

  /** Returns all statuses of a task, including those with group flags, with all columns of the task and the status. */
  async getCompleteStatusHistory(
    level: TaskLevel,
    taskRefId: string,
  ): Promise<(Record<string, unknown> & { value: string; date: DateTime })[]> {
    const statuses = selectStatuses('task.*, status.*', level, taskRefId);
    const rows = await this.select<Record<string, unknown> & StatusRow>(sql`${statuses} ORDER BY status.id`);
    return rows.map((row) => ({ ...row, date: parseDateTime(row.date_time) }));
  },
} satisfies ThisType<Repository>;

function readEntry({ value, date_time, json_obj }: StatusRow): StatusHistoryEntry {
  const entry = { value, date: parseDateTime(date_time) };
  return json_obj ? { ...entry, json: JSON.parse(json_obj) } : entry;
}
