import { deepEquals } from './deepEquals';

/** The change of one field. Changes of lists also contain the added and removed elements. */
export interface Change {
  old: unknown;
  new: unknown;
  added?: unknown[];
  removed?: unknown[];
}

/** Changes by field path, such as "dispatcher.city". */
export type ChangeMap = Record<string, Change>;

export interface Diffable {
  changesTo(other: unknown, prefix?: string): ChangeMap;
}

type FieldOf<T> = keyof T & string;

const isDiffable = (value: unknown): value is Diffable =>
  typeof value === 'object' && typeof (value as Partial<Diffable> | null)?.changesTo === 'function';

export function findChanges<T extends object>(
  before: T,
  after: T,
  fields: readonly FieldOf<T>[],
  prefix = '',
): ChangeMap {
  const changes: ChangeMap = {};
  for (const field of fields) {
    const [old, now] = [before[field], after[field]];
    if (!deepEquals(old, now)) changes[prefix + field] = { old, new: now };
  }
  return changes;
}

/**
 * Returns the changes of fields that contain a record. If the record has the method `changesTo`, the changes within it
 * are included. Otherwise, the field only changes if a record is added or removed.
 */
export function findNestedChanges<T extends object>(
  before: T,
  after: T,
  fields: readonly FieldOf<T>[],
  prefix = '',
): ChangeMap {
  const changes: ChangeMap = {};
  for (const field of fields) {
    const [old, now] = [before[field], after[field]];
    if (old === now || (!old && !now)) continue;
    if (old && now && typeof old === typeof now) {
      const nested = isDiffable(old) ? old.changesTo(now, `${prefix}${field}.`) : {};
      if (Object.keys(nested).length === 0) continue;
      Object.assign(changes, nested);
    }
    changes[prefix + field] = { old, new: now };
  }
  return changes;
}

/** Returns the changes of lists, even if only the order has changed. */
export function findArrayChanges<T extends object>(
  before: T,
  after: T,
  fields: readonly FieldOf<T>[],
  prefix = '',
): ChangeMap {
  const changes: ChangeMap = {};
  for (const field of fields) {
    const [old, now] = [(before[field] ?? []) as unknown[], (after[field] ?? []) as unknown[]];
    if (old === now) continue;
    const added = [...now];
    const removed: unknown[] = [];
    let reordered = false;
    for (const element of old) {
      const index = added.findIndex((candidate) => deepEquals(element, candidate));
      if (index < 0) {
        removed.push(element);
        continue;
      }
      // The elements that were found before have been taken out of `added`. So `index` is the number of other elements
      // before this one. If as many old elements were removed before it, it has kept its position.
      reordered = reordered || index !== removed.length;
      added.splice(index, 1);
    }
    if (reordered || added.length > 0 || removed.length > 0)
      changes[prefix + field] = { old, new: now, added, removed };
  }
  return changes;
}
