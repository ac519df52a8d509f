import { type TaskLevel, taskLevels } from '../data/taskLevel';
import { getChildLevel, getParentLevel } from '../utils/groupage';
import { rawSql, type Sql, sql } from './sql';

/** Tasks that have to be marked as deleted. `select` returns their row ids as "task_id". */
export interface Deletion {
  level: TaskLevel;
  select: Sql;
  /** The time of the deletion, in ISO 8601. */
  toTime: string;
  withChildren: boolean;
}

const createList = sql`CREATE TEMP TABLE tmp_deletions (id INTEGER PRIMARY KEY, level TEXT, task_id INTEGER,
  to_time TEXT, with_children INTEGER, UNIQUE (level, task_id))`;

const listed = (level: TaskLevel) => sql`(SELECT task_id FROM tmp_deletions WHERE level = ${level})`;

const addToList = ({ level, select, toTime, withChildren }: Deletion) =>
  sql`INSERT OR IGNORE INTO tmp_deletions (level, task_id, to_time, with_children)
    SELECT ${level}, task_id, ${toTime}, ${withChildren} FROM (${select})`;

/**
 * Returns the statements for the children of deleted tasks. If a child also belongs to a task that is not deleted, it
 * is only removed from the deleted task. Otherwise the child is marked as deleted as well, if `withChildren` is set.
 */
function markChildrenDeleted(level: TaskLevel, childLevel: TaskLevel): Sql[] {
  const [relations, parents] = [rawSql(`rel_${level}_${childLevel}`), rawSql(`task_${level}`)];
  const [parentId, childId] = [rawSql(`task_${level}_id`), rawSql(`task_${childLevel}_id`)];
  const ofDeletion = sql`FROM tmp_deletions AS parent JOIN ${relations} AS relation ON relation.${parentId} = parent.task_id
    WHERE parent.level = ${level} AND parent.with_children`;
  return [
    sql`DELETE FROM ${relations} WHERE ${parentId} IN ${listed(level)} AND ${childId} NOT IN ${listed(childLevel)}
      AND EXISTS (SELECT 1 FROM ${relations} AS other JOIN ${parents} AS parent ON parent.id = other.${parentId}
        WHERE other.${childId} = ${relations}.${childId} AND parent.to_time IS NULL)`,
    sql`UPDATE tmp_deletions SET with_children = 1
      WHERE level = ${childLevel} AND task_id IN (SELECT relation.${childId} ${ofDeletion})`,
    sql`INSERT OR IGNORE INTO tmp_deletions (level, task_id, to_time, with_children)
      SELECT ${childLevel}, relation.${childId}, parent.to_time, 1 ${ofDeletion} ORDER BY parent.id`,
  ];
}

/**
 * Returns the statements that mark tasks as deleted, in the same way as the cache does.
 *
 * @param removeFromParents also removes the tasks from their parents
 */
export function markTasksDeleted(deletions: readonly Deletion[], removeFromParents: boolean): Sql[] {
  if (deletions.length === 0) return [];
  const statements = [createList, ...deletions.map(addToList)];
  // Begins with the tours, because the deleted tasks of one level determine which tasks of the next level are deleted.
  for (const level of taskLevels) {
    statements.push(
      sql`UPDATE ${rawSql(`task_${level}`)}
        SET to_time = (SELECT to_time FROM tmp_deletions WHERE level = ${level} AND task_id = ${rawSql(`task_${level}`)}.id)
        WHERE id IN ${listed(level)}`,
    );
    const childLevel = getChildLevel(level);
    if (childLevel) statements.push(...markChildrenDeleted(level, childLevel));
  }
  for (const level of removeFromParents ? taskLevels : []) {
    const parentLevel = getParentLevel(level);
    // New tasks keep their parents, because the back-end still has to add the tasks to these parents.
    if (parentLevel)
      statements.push(
        sql`DELETE FROM ${rawSql(`rel_${parentLevel}_${level}`)} WHERE ${rawSql(`task_${level}_id`)} IN (
          SELECT id FROM ${rawSql(`task_${level}`)} WHERE id IN ${listed(level)} AND host_task_ref_id <> '')`,
      );
  }
  return [...statements, sql`DROP TABLE tmp_deletions`];
}
