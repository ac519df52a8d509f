import { hasEntries } from '../../core/fields';
import { isMade } from '../data/late';
import type { BaseTaskStatus } from '../data/status/taskStatus';
import type { TransactionStatus } from '../data/status/transactionStatus';
import type { TaskLevel } from '../data/taskLevel';
import { toColumns } from './columnFields';
import { statusFields } from './mapping/status';
import type { ColumnValues } from './queryBuilder';

/** The columns of a status that say what it is. Those for the rest and for other rows are its writer's. */
export function toStatusColumns(level: TaskLevel, status: BaseTaskStatus): ColumnValues {
  const columns: ColumnValues = {
    ...toColumns(statusFields[level], status),
    reason_code: JSON.stringify(status.reasonCode),
    images: status.image.length > 0 ? JSON.stringify(status.image) : null,
    group_flags: isMade(status, 'groupFlags') ? status.getGroupFlagsIntegerValue() : 0,
    anonymous:
      isMade(status, 'anonymous') && hasEntries(status.anonymous) ? JSON.stringify(status.anonymous) : null,
  };
  if (level === 'tra') columns.geo_fence = JSON.stringify((status as TransactionStatus).geoFenceList);
  return columns;
}
