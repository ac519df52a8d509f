import type { HostRecord } from '../../core/objectSerializer';
import { ucFirst } from '../../core/text';

/** The member of a record by its name at the back-end. One such table serves answers and requests. */
export type HostFields<T = object> = Readonly<Record<string, keyof T & string>>;

/** The back-end names many members like the records do, with a capital first letter. */
export function namedAlike<T>(...members: (keyof T & string)[]): HostFields<T> {
  const fields: Record<string, keyof T & string> = {};
  for (const member of members) fields[ucFirst(member)] = member;
  return fields;
}

export function toHost<T extends object>(record: T, fields: HostFields<T>): HostRecord {
  const host: HostRecord = {};
  for (const [name, member] of Object.entries(fields)) host[name] = record[member];
  return host;
}
