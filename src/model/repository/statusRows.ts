import { hasEntries } from '../../core/fields';
import { isInitialized } from '../data/lazy';
import type { BaseTaskStatus } from '../data/status/taskStatus';
import type { TransactionStatus } from '../data/status/transactionStatus';
import type { TaskLevel } from '../data/taskLevel';
import { toColumns } from './columnFields';
import { statusFields } from './mapping/statusColumns';
import type { ColumnValues } from './queryBuilder';
import { rawSql } from './sql';

const NULL = rawSql('NULL');
const EMPTY_TEXT = rawSql("''");
const EMPTY_LIST = rawSql("'[]'");
const ZERO = rawSql('0');

/**
 * Writes empty values into the statement itself. Most columns are empty, and for a whole depot it takes too long to
 * bind them one by one.
 */
export function writeOutEmptyValues(columns: ColumnValues): ColumnValues {
  for (const name in columns) {
    const value = columns[name];
    if (value == null) columns[name] = NULL;
    else if (value === '') columns[name] = EMPTY_TEXT;
    else if (value === '[]') columns[name] = EMPTY_LIST;
    else if (value === 0) columns[name] = ZERO;
  }
  return columns;
}

/** Returns the columns with the content of a status. The caller adds `json_obj` and the ids of other rows. */
export function toStatusColumns(level: TaskLevel, status: BaseTaskStatus): ColumnValues {
  const columns: ColumnValues = {
    ...toColumns(statusFields[level], status),
    reason_code: JSON.stringify(status.reasonCode),
    images: status.image.length > 0 ? JSON.stringify(status.image) : null,
    group_flags: isInitialized(status, 'groupFlags') ? status.getGroupFlagsIntegerValue() : 0,
    anonymous:
      isInitialized(status, 'anonymous') && hasEntries(status.anonymous)
        ? JSON.stringify(status.anonymous)
        : null,
  };
  if (level === 'tra') columns.geo_fence = JSON.stringify((status as TransactionStatus).geoFenceList);
  return writeOutEmptyValues(columns);
}
