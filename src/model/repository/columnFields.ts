import { moment } from '../../core/date';
import type { FinalStep } from '../../core/objectMapper';
import { getObjectValue, setObjectValue } from '../../core/objectPath';
import type { BoundValue } from './sql';

/**
 * The field that each column holds as it is, a path in the record. One such table serves the mapping of rows and the
 * statements that write them.
 */
export type ColumnFields = Record<string, string>;

/** Rows that an earlier version wrote have nothing in the columns of today, where records hold an empty text. */
export const fillTexts =
  (fields: ColumnFields): FinalStep =>
  (target) => {
    for (const field of Object.values(fields))
      if (getObjectValue(target, field) === null) setObjectValue(target, field, '');
  };

/** Columns without a value leave their fields as a new record has them. */
export function readColumns(row: Record<string, unknown>, fields: ColumnFields, record: object): void {
  for (const column in fields)
    if (row[column] != null) (record as Record<string, unknown>)[fields[column]] = row[column];
}

/** For mappings: see `readColumns`. */
export const takeColumns =
  (fields: ColumnFields): FinalStep =>
  (target, _context, row) =>
    readColumns(row, fields, target);

/** @param missing stands for fields that hold nothing */
export function toColumns(
  fields: ColumnFields,
  record: object,
  missing: BoundValue = null,
): Record<string, BoundValue> {
  const values: Record<string, BoundValue> = {};
  for (const [column, field] of Object.entries(fields)) {
    const value = getObjectValue(record, field) ?? missing;
    values[column] = moment.isMoment(value) ? value.toISOString() : value;
  }
  return values;
}
