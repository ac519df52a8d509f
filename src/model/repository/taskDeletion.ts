/*
 * Builds the statements that delete tasks of several levels with everything that hangs on them.
 * `deleteTasks` collects row ids in one temporary table per level, adds the children if wanted,
 * marks the kept tasks and takes them off the lists, and only then deletes relations and rows.
 * Nothing is run here: the caller must run the statements in this order and on one connection,
 * because temporary tables are visible only there.
 */
import { moment } from '../../core/date';
import { type TaskLevel, taskLevels } from '../data/taskLevel';
import { getChildLevel } from '../utils/groupage';
import { statusAddresses } from './mapping/statusColumns';
import type { LevelFilter } from './queryBuilder';
import { rawSql, type Sql, sql } from './sql';

const listed = (level: TaskLevel) => `(SELECT task_id FROM tmp_${level})`;

/**
 * For `tra` and `job` this gives `rel_tra_job` with `task_tra_id` and `task_job_id`.
 */
const relationsTo = (level: TaskLevel, childLevel: TaskLevel) => ({
  table: `rel_${level}_${childLevel}`,
  parentId: `task_${level}_id`,
  childId: `task_${childLevel}_id`,
});

/**
 * Reads the list of its own level, so grandchildren are found only if the parent level comes
 * earlier in `taskLevels`. A child that is already listed, perhaps through another parent, is
 * ignored.
 */
function addChildren(level: TaskLevel): Sql[] {
  const childLevel = getChildLevel(level);
  if (!childLevel) return [];
  const { table, parentId, childId } = relationsTo(level, childLevel);
  return [
    rawSql(`INSERT OR IGNORE INTO tmp_${childLevel}
      SELECT ${childId} FROM ${table} WHERE ${parentId} IN ${listed(level)}`),
  ];
}

/**
 * Looks at both sides, so that a parent that stays keeps no relation to a deleted child, nor a
 * child to a deleted parent.
 */
function deleteRelations(level: TaskLevel): Sql[] {
  const childLevel = getChildLevel(level);
  if (!childLevel) return [];
  const { table, parentId, childId } = relationsTo(level, childLevel);
  return [
    rawSql(
      `DELETE FROM ${table} WHERE ${parentId} IN ${listed(level)} OR ${childId} IN ${listed(childLevel)}`,
    ),
  ];
}

/**
 * Returns the statements that delete the rows of tasks. A row of `pro`, `tra`, `job` or `uni` stays while another task
 * refers to it.
 */
const deleteRows = (level: TaskLevel): Sql[] => [
  rawSql(`DELETE FROM ${level}
    WHERE id IN (SELECT ${level}_id FROM task_${level} WHERE id IN ${listed(level)})
      AND id NOT IN (SELECT ${level}_id FROM task_${level} WHERE id NOT IN ${listed(level)})`),
  ...Object.keys(statusAddresses[level]).map((name) =>
    rawSql(`DELETE FROM addr
      WHERE id IN (SELECT ${name}_id FROM status_${level} WHERE task_id IN ${listed(level)})`),
  ),
  rawSql(`DELETE FROM status_${level} WHERE task_id IN ${listed(level)}`),
  rawSql(`DELETE FROM task_${level} WHERE id IN ${listed(level)}`),
];

/**
 * Keeps the order within a level. `deleteRows` needs this, as it finds shared rows and addresses
 * through the task and status rows, which therefore go last.
 */
const forAll = (make: (level: TaskLevel) => Sql[]): Sql[] => ([] as Sql[]).concat(...taskLevels.map(make));

/**
 * Returns the statements that delete tasks with their statuses and relations.
 *
 * @param kept tasks that are only marked as deleted
 * @param toTime the time of this mark, in ISO 8601
 */
export const deleteTasks = (
  tasks: readonly LevelFilter[],
  withChildren: boolean,
  kept: readonly LevelFilter[] = [],
  toTime = moment().toISOString(),
): Sql[] => [
  ...forAll((level) => [rawSql(`CREATE TEMP TABLE tmp_${level} (task_id INTEGER PRIMARY KEY)`)]),
  ...tasks.map(({ level, select }) => sql`INSERT OR IGNORE INTO ${rawSql(`tmp_${level}`)} ${select}`),
  ...(withChildren ? forAll(addChildren) : []),
  ...kept.map(
    ({ level, select }) => sql`UPDATE ${rawSql(`task_${level}`)} SET to_time = ${toTime}
      WHERE to_time IS NULL AND id IN ${rawSql(listed(level))} AND id IN (${select})`,
  ),
  ...kept.map(({ level, select }) => sql`DELETE FROM ${rawSql(`tmp_${level}`)} WHERE task_id IN (${select})`),
  ...forAll(deleteRelations),
  ...forAll(deleteRows),
  ...forAll((level) => [rawSql(`DROP TABLE tmp_${level}`)]),
];
