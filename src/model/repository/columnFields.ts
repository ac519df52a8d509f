import { moment } from '../../core/date';
import { getObjectValue } from '../../core/objectPath';
import type { ColumnValues } from './queryBuilder';
import type { BoundValue } from './sql';

/**
 * The field that each column holds as it is, a path in the record. One such table serves the mapping of rows and the
 * statements that write them.
 */
export type ColumnFields = Record<string, string>;

/** For the `setValues` of a mapping rule. */
export function toRecord(fields: ColumnFields, prefix = ''): Record<string, string> {
  const places: Record<string, string> = {};
  for (const [column, field] of Object.entries(fields)) places[prefix + column] = `root.${field}`;
  return places;
}

export function toColumns(fields: ColumnFields, record: object): Record<string, BoundValue> {
  const values: Record<string, BoundValue> = {};
  for (const [column, field] of Object.entries(fields)) {
    const value = getObjectValue(record, field);
    values[column] = moment.isMoment(value) ? value.toISOString() : value;
  }
  return values;
}
