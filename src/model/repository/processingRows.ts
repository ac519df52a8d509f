import type { AddInfo } from '../data/addInfo';
import { isInitialized } from '../data/lazy';
import { groupFlagBitmask } from '../data/status/groupFlag';
import type { BaseTaskStatus } from '../data/status/taskStatus';
import type { BaseTask } from '../data/task/baseTask';
import type { TaskLevel } from '../data/taskLevel';
import { getChildLevel } from '../utils/groupage';
import { toColumns } from './columnFields';
import { toJsonText } from './jsonColumn';
import { jsonObjects, toStatusText } from './jsonObjects';
import { addInfoFields } from './mapping/statusColumns';
import type { ColumnValues, QueryBuilder } from './queryBuilder';
import { SendState } from './sendState';
import { isOneOf, rawSql, type Sql, sql } from './sql';
import { toStatusColumns } from './statusRows';
import { findTask } from './taskRows';

const { TECHNICAL, NOT_CURRENT, MULTIPLE } = groupFlagBitmask;

/** Selects the processings that may still be aborted. */
export const abortable = sql`SELECT id FROM processing WHERE ${isOneOf('send_state', [
  SendState.SEND_STATE_IN_PROGRESS,
  SendState.SEND_STATE_PAUSED,
  SendState.SEND_STATE_PRELIMINARY,
])}`;

/** Condition that a status has one of the flags. */
const hasFlag = (...flags: number[]): Sql => {
  const bits = flags.reduce((sum, flag) => sum | flag, 0);
  return rawSql(`(COALESCE(group_flags, 0) & ${bits}) <> 0`);
};

const table = (level: TaskLevel) => ({
  statuses: rawSql(`status_${level}`),
  tasks: rawSql(`task_${level}`),
});

const columnsOf = (task: BaseTask, status: BaseTaskStatus): ColumnValues => ({
  id: status.dbId,
  task_id: findTask(task.getLevel(), task.taskRefId),
  processing_id: status.dbProcessingId,
  ...toStatusColumns(task.getLevel(), status),
  json_obj: toStatusText(task.getLevel(), status, 'entered'),
  add_info_id: (isInitialized(status, 'addInfo') && status.addInfo?.dbId) || null,
});

/**
 * Returns the statement that stores the add info of a status, unless its row exists. An earlier row may have been
 * deleted together with other statuses that had the same add info.
 */
export function saveAddInfo(qb: QueryBuilder, addInfo: AddInfo, processingId: number): Sql {
  const { dbId, signerName, signatureData, coSignerList, signerOfPackingExchange } = addInfo;
  const columns = {
    id: dbId,
    processing_id: signerName || signatureData ? processingId : null,
    ...toColumns(addInfoFields, addInfo),
    geopos: toJsonText(addInfo.geoPos),
    co_signer_list: toJsonText(coSignerList),
    signer_of_packing_exchange: toJsonText(signerOfPackingExchange),
    signer_legitimation_no: toJsonText(addInfo.signerLegitimationNo),
    anonymous: toJsonText(addInfo.anonymous),
    json_obj: jsonObjects._generateAddInfoJsonObj(addInfo),
  };
  return qb.insertIfMissing('add_info', columns, sql`id = ${dbId}`);
}

/** Returns the statement that adds a new status to a processing. */
export const addStatus = (qb: QueryBuilder, task: BaseTask, status: BaseTaskStatus): Sql =>
  qb.insertIntoTable(`status_${task.getLevel()}`, columnsOf(task, status));

/**
 * Returns the statements that replace a status of a processing. Flags that the end of an inner processing has set are
 * kept.
 */
export function changeStatus(qb: QueryBuilder, task: BaseTask, status: BaseTaskStatus): Sql[] {
  const { statuses, tasks } = table(task.getLevel());
  const columns = columnsOf(task, status);
  const isSame = sql`id = ${status.dbId}`;
  const marks = sql`SELECT group_flags & ${NOT_CURRENT | MULTIPLE} FROM ${statuses} WHERE ${isSame}`;
  const group_flags = sql`SELECT ${columns.group_flags} | COALESCE((${marks}), 0)`;
  return [
    qb.replaceInTable(`status_${task.getLevel()}`, { ...columns, group_flags }),
    sql`UPDATE ${tasks} SET current_status_id = ${status.dbId}
      WHERE id = (SELECT task_id FROM ${statuses} WHERE ${isSame} AND NOT ${hasFlag(NOT_CURRENT)})`,
  ];
}

/**
 * Makes the new statuses of a processing the current ones of their tasks, and deletes its earlier statuses of these
 * tasks. New statuses with the flag NOT_CURRENT are ignored, and earlier ones with the flag MULTIPLE are kept.
 *
 * @param firstId row id of the first new status
 */
export function replaceOlderStatuses(level: TaskLevel, processingId: number, firstId: number): Sql[] {
  const { statuses, tasks } = table(level);
  const areNew = sql`FROM ${statuses} WHERE processing_id = ${processingId} AND id >= ${firstId}
    AND NOT ${hasFlag(NOT_CURRENT)}`;
  return [
    sql`UPDATE ${tasks} SET current_status_id = (SELECT MAX(id) ${areNew} AND task_id = ${tasks}.id)
      WHERE id IN (SELECT task_id ${areNew})`,
    sql`DELETE FROM ${statuses} WHERE processing_id = ${processingId} AND id < ${firstId}
      AND NOT ${hasFlag(MULTIPLE)} AND task_id IN (SELECT task_id ${areNew})`,
  ];
}

/** Selects the tasks that have a status in the processing. */
const tasksOf = (level: TaskLevel, processingId: number): Sql =>
  sql`SELECT task_id FROM ${table(level).statuses} WHERE processing_id = ${processingId}`;

/** Selects the tasks that have a status in the processing, and all tasks above them. */
function withParentsOf(level: TaskLevel, processingId: number): Sql {
  const child = getChildLevel(level);
  if (!child) return tasksOf(level, processingId);
  return sql`${tasksOf(level, processingId)}
    UNION SELECT ${rawSql(`task_${level}_id`)} FROM ${rawSql(`rel_${level}_${child}`)}
      WHERE ${rawSql(`task_${child}_id`)} IN (${withParentsOf(child, processingId)})`;
}

/**
 * Assigns new tasks to the first processing that reports on them. The processing in which they were made may still be
 * aborted, and then the back-end would not know them.
 */
export const moveNewTasks = (level: TaskLevel, processingId: number): Sql =>
  sql`UPDATE ${table(level).statuses} SET processing_id = ${processingId}
    WHERE value = 'REG' AND task_id IN (${withParentsOf(level, processingId)})
      AND processing_id <> ${processingId} AND processing_id IN (${abortable})`;

/**
 * Selects the latest status that a task has outside of a processing. Entered statuses are preferred to the planned one.
 * A status with the flag TECHNICAL or NOT_CURRENT is only selected if there is no other.
 */
export const formerStatus = (level: TaskLevel, processingId: number | Sql): Sql => {
  const { statuses, tasks } = table(level);
  return sql`(SELECT id FROM ${statuses} WHERE task_id = ${tasks}.id AND processing_id IS NOT ${processingId}
    ORDER BY ${hasFlag(TECHNICAL, NOT_CURRENT)}, id IS ${tasks}.target_status_id, id DESC LIMIT 1)`;
};

/**
 * Selects the tasks of a processing that also have a status outside of it, which can become their current one again.
 */
export const selectRestorable = (level: TaskLevel, processingId: number): Sql => {
  const { tasks } = table(level);
  return sql`SELECT id FROM ${tasks}
    WHERE id IN (${tasksOf(level, processingId)}) AND ${formerStatus(level, processingId)} IS NOT NULL`;
};

export const restoreStatuses = (level: TaskLevel, processingId: number): Sql => {
  const { statuses, tasks } = table(level);
  return sql`UPDATE ${tasks}
    SET current_status_id = COALESCE(${formerStatus(level, processingId)}, current_status_id)
    WHERE current_status_id IN (SELECT id FROM ${statuses} WHERE processing_id = ${processingId})`;
};

export const markStatuses = (
  level: TaskLevel,
  processingId: number,
  isNotCurrent: boolean,
  isMultiple: boolean,
): Sql => {
  const flags = (isNotCurrent ? NOT_CURRENT : 0) | (isMultiple ? MULTIPLE : 0);
  return sql`UPDATE ${table(level).statuses} SET group_flags = COALESCE(group_flags, 0) | ${flags}
    WHERE processing_id = ${processingId}`;
};

/**
 * Moves the statuses of a processing to another one, where they replace older statuses of the same tasks, unless flags
 * prevent that.
 */
export const mergeStatuses = (level: TaskLevel, from: number, to: number): Sql[] => {
  const { statuses, tasks } = table(level);
  return [
    sql`DELETE FROM ${statuses} WHERE processing_id = ${to} AND NOT ${hasFlag(MULTIPLE)}
      AND task_id IN (${tasksOf(level, from)} AND NOT ${hasFlag(MULTIPLE, NOT_CURRENT)})
      AND id IS NOT (SELECT current_status_id FROM ${tasks} WHERE id = task_id)
      AND id < (SELECT MAX(id) FROM ${statuses} AS own
        WHERE own.processing_id = ${from} AND own.task_id = ${statuses}.task_id)`,
    sql`UPDATE ${statuses} SET processing_id = ${to} WHERE processing_id = ${from}`,
  ];
};

/**
 * Moves preliminary statuses to a new processing, unless their tasks also have a status in the given processing.
 * Statuses of deleted tasks are not moved, because nobody would confirm them later.
 */
export const movePreliminaryStatuses = (level: TaskLevel, processingId: number, followUpId: number): Sql =>
  sql`UPDATE ${table(level).statuses} SET processing_id = ${followUpId}
    WHERE processing_id IN (SELECT id FROM processing WHERE send_state = ${SendState.SEND_STATE_PRELIMINARY})
      AND task_id NOT IN (${tasksOf(level, processingId)})
      AND task_id NOT IN (SELECT id FROM ${table(level).tasks} WHERE to_time IS NOT NULL)`;

/**
 * Moves the statuses of one task to another. The first task keeps its plan and its technical statuses. It also keeps
 * its current status, which is a copy here: the update has stored it because the original is moved.
 */
export function moveStatuses(level: TaskLevel, fromRefId: string, toRefId: string): Sql {
  const { statuses, tasks } = table(level);
  const own = (column: string) =>
    sql`SELECT ${rawSql(column)} FROM ${tasks} WHERE task_ref_id = ${fromRefId}`;
  return sql`UPDATE ${statuses} SET task_id = (${findTask(level, toRefId)})
    WHERE task_id = (${own('id')}) AND NOT ${hasFlag(TECHNICAL)}
      AND id IS NOT (${own('target_status_id')}) AND id IS NOT (${own('current_status_id')})`;
}
