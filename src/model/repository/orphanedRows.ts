import { taskLevels } from '../data/taskLevel';
import { rawSql, type Sql, sql } from './sql';

const noStatus = (condition: string): string =>
  taskLevels.map((level) => `NOT EXISTS (SELECT 1 FROM status_${level} WHERE ${condition})`).join(' AND ');

export const isEmptyProcessing = rawSql(noStatus('processing_id = processing.id'));

export const deleteEmptyProcessings = (condition: Sql): Sql =>
  sql`DELETE FROM processing WHERE ${condition} AND ${isEmptyProcessing}`;

const findOwners = taskLevels.map(
  (level) => `(SELECT MAX(processing_id) FROM status_${level} WHERE add_info_id = add_info.id)`,
);

/**
 * Statements for transactions that delete statuses or processings, or move statuses. They delete each add info that no
 * status uses any more. Each remaining add info is assigned to a processing of one of its statuses. References to
 * deleted parent processings are removed.
 */
export const cleanUpReferences: readonly Sql[] = [
  rawSql(`DELETE FROM add_info WHERE ${noStatus('add_info_id = add_info.id')}`),
  rawSql(`UPDATE add_info SET processing_id = COALESCE(${findOwners.join(', ')})
    WHERE processing_id IS NOT NULL
      AND ${noStatus('add_info_id = add_info.id AND processing_id = add_info.processing_id')}`),
  rawSql(`UPDATE processing SET parent_id = NULL WHERE parent_id NOT IN (SELECT id FROM processing)`),
];
