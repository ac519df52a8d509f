import { moment } from '../../core/date';
import type { FinalStep } from '../../core/objectMapper';
import { getObjectValue, setObjectValue } from '../../core/objectPath';
import type { BoundValue } from './sql';

/** For each column, the path of the field in the record whose plain value it stores. Used to read and to write rows. */
export type ColumnFields = Record<string, string>;

/**
 * Returns a `final` function for a mapping rule. It replaces missing texts by empty ones. Rows of earlier versions have
 * no values in newer columns.
 */
export const fillTexts =
  (fields: ColumnFields): FinalStep =>
  (target) => {
    for (const field of Object.values(fields))
      if (getObjectValue(target, field) === null) setObjectValue(target, field, '');
  };

/** Copies the columns of a row to a new record. Fields whose column is empty keep their default. */
export function readColumns(row: Record<string, unknown>, fields: ColumnFields, record: object): void {
  for (const column in fields)
    if (row[column] != null) (record as Record<string, unknown>)[fields[column]] = row[column];
}

/** Returns a `final` function for a mapping rule, which calls `readColumns`. */
export const readColumnsStep =
  (fields: ColumnFields): FinalStep =>
  (target, _context, row) =>
    readColumns(row, fields, target);

/** @param missing the value for empty fields */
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
