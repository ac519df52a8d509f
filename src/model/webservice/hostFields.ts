import type { HostRecord } from '../../core/objectSerializer';
import { ucFirst } from '../../core/text';

/** Members of a record, by their names at the back-end. The same table is used for answers and requests. */
export type HostFields<T = object> = Readonly<Record<string, keyof T & string>>;

/**
 * Returns a table for members that have the same name at the back-end, but with a capital first letter, such as
 * `{ Length: 'length' }`.
 */
export function hostFields<T>(...members: (keyof T & string)[]): HostFields<T> {
  const fields: Record<string, keyof T & string> = {};
  for (const member of members) fields[ucFirst(member)] = member;
  return fields;
}

export function toHost<T extends object>(record: T, fields: HostFields<T>): HostRecord {
  const host: HostRecord = {};
  for (const [name, member] of Object.entries(fields)) host[name] = record[member];
  return host;
}
