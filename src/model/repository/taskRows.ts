import { writtenValue } from '../../core/defineProps';
import type { Address } from '../data/address';
import type { Task } from '../data/groupage/taskTypes';
import { isInitialized } from '../data/lazy';
import type { BaseTaskStatus } from '../data/status/taskStatus';
import type { Relation } from '../data/task/relation';
import { type TaskLevel, taskLevels } from '../data/taskLevel';
import { type ColumnFields, toColumns } from './columnFields';
import { type StatusPart, toStatusText } from './jsonObjects';
import { addressFields } from './mapping/addressColumns';
import { statusAddresses } from './mapping/statusColumns';
import type { ColumnValues } from './queryBuilder';
import type { Repository } from './repository';
import { noteRowId, rawSql, Sql, sql } from './sql';
import { toStatusColumns } from './statusRows';

const createIndex = (table: string, column: string) =>
  rawSql(`CREATE INDEX IF NOT EXISTS ${table}__${column} ON ${table} (${column})`);

/**
 * Statements that create indices for the columns by which tasks and add infos are found, because the schema has none.
 * Without them, the time for storing a depot grows with the square of its size.
 */
export const createIndices: readonly Sql[] = ([] as Sql[]).concat(
  ...taskLevels.map((level) => [
    createIndex(level, 'ref_id'),
    createIndex(`task_${level}`, 'task_ref_id'),
    createIndex(`task_${level}`, 'host_task_ref_id'),
    createIndex(`task_${level}`, 'task_group_id'),
    createIndex(`status_${level}`, 'add_info_id'),
  ]),
);

const taskFields: ColumnFields = {
  task_ref_id: 'taskRefId',
  host_task_ref_id: 'hostTaskRefId',
  ptask_ref_id: 'ptaskRefId',
  task_group_id: 'taskGroupId',
  checkpoint: 'checkpoint',
  layer_state: 'layerState',
  order_code: 'orderCode',
};

const isTask = (taskRefId: string): Sql => sql`task_ref_id = ${taskRefId}`;

export const findTask = (level: TaskLevel, taskRefId: string): Sql =>
  sql`SELECT id FROM ${rawSql(`task_${level}`)} WHERE ${isTask(taskRefId)}`;

export const updateTask = ({ qb }: Repository, task: Task, columns: ColumnValues): Sql =>
  qb.updateTable(`task_${task.getLevel()}`, columns, isTask(task.taskRefId));

/** Returns the statements that add the missing rows of a task. */
export function insertTask({ qb }: Repository, task: Task): Sql[] {
  const [level, { refId, taskRefId }] = [task.getLevel(), task];
  const isItem = sql`ref_id = ${refId}`;
  const columns: ColumnValues = {
    [`${level}_id`]: sql`SELECT id FROM ${rawSql(level)} WHERE ${isItem}`,
    ...toColumns(taskFields, task),
  };
  const { text, values } = qb.insertIfMissing(`task_${level}`, columns, isTask(taskRefId));
  return [
    qb.insertIfMissing(level, { ref_id: refId }, isItem),
    new Sql(text, values, ({ insertId }) => {
      if (insertId) for (const row of [task, task.target, task.currentStatus]) row.dbTaskId = insertId;
    }),
  ];
}

/**
 * Returns the statement that adds an address. Each status has an address row of its own, even if another status has the
 * same address.
 */
function insertAddress({ qb }: Repository, id: number, address: Address): Sql {
  const { geoFence, masterData } = address;
  address.dbId = id;
  return qb.insertIntoTable('addr', {
    id,
    ...toColumns(addressFields, address),
    latitude: writtenValue(address, 'latitude'),
    longitude: writtenValue(address, 'longitude'),
    geo_fence: geoFence && JSON.stringify(geoFence),
    master_data: masterData && JSON.stringify(masterData),
  });
}

/** Returns the statements that add the row of a status, which already has its id. */
export function insertStatus(
  repository: Repository,
  task: Task,
  status: BaseTaskStatus,
  part: StatusPart,
): Sql[] {
  const level = task.getLevel();
  const columns: ColumnValues = {
    id: status.dbId,
    task_id: findTask(level, task.taskRefId),
    processing_id: status.dbProcessingId || null,
    ...toStatusColumns(level, status),
    json_obj: toStatusText(level, status, part),
  };
  // The add info of a copied status already has a row.
  const addInfoId = isInitialized(status, 'addInfo') && status.addInfo.dbId;
  if (addInfoId) columns.add_info_id = sql`SELECT id FROM add_info WHERE id = ${addInfoId}`;

  const statements: Sql[] = [];
  for (const [name, field] of Object.entries(statusAddresses[level])) {
    const address = isInitialized(status, field)
      ? (status as unknown as Record<string, Address>)[field]
      : null;
    if (!address?.valid) continue;
    const id = repository.nextAutoId('addr');
    columns[`${name}_id`] = id;
    statements.push(insertAddress(repository, id, address));
  }
  statements.push(repository.qb.insertIntoTable(`status_${level}`, columns));
  return statements;
}

/** Returns the statement that adds a relation between two tasks, unless it exists. */
export function insertRelation(relation: Relation): Sql {
  const [parent, child] = [relation.parent!, relation.child!];
  const [parentLevel, childLevel] = [parent.getLevel(), child.getLevel()];
  const table = rawSql(`rel_${parentLevel}_${childLevel}`);
  const [parentId, childId] = [rawSql(`task_${parentLevel}_id`), rawSql(`task_${childLevel}_id`)];
  const { text, values } = sql`INSERT INTO ${table} (${parentId}, ${childId})
    SELECT parent.id, child.id FROM ${rawSql(`task_${parentLevel}`)} AS parent, ${rawSql(`task_${childLevel}`)} AS child
    WHERE parent.task_ref_id = ${parent.taskRefId} AND child.task_ref_id = ${child.taskRefId}
      AND NOT EXISTS (SELECT 1 FROM ${table} WHERE ${parentId} = parent.id AND ${childId} = child.id)`;
  return noteRowId(new Sql(text, values), relation);
}
