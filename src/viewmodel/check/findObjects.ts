import { listOf, type OneOrMore } from '../../core/oneOrMore';

const hasValue = (entry: object, key: string, value: unknown): boolean =>
  (entry as Record<string, unknown>)[key] === value;

/**
 * Returns the entries whose member `key` has this value. Each of them also gets a member `arrayIndex`, its index in the
 * list.
 */
export function findObject<T extends object>(list: readonly T[], key: string, value: unknown): T[] {
  return list.filter((entry, arrayIndex) => {
    const isFound = hasValue(entry, key, value);
    if (isFound) Object.assign(entry, { arrayIndex });
    return isFound;
  });
}

/**
 * Like `findObject`, but the entry must also contain a matching record. The entry's member `recordKey` is a record or a
 * list of records. A record matches if its member `field` has the value `fieldValue`.
 */
export function findObjectWithObject<T extends object>(
  list: readonly T[],
  key: string,
  value: unknown,
  recordKey: string,
  field: string,
  fieldValue: unknown,
): T[] {
  return findObject(list, key, value).filter((entry) => {
    const records = (entry as Record<string, unknown>)[recordKey] as OneOrMore<object> | undefined;
    return listOf(records).some((record) => hasValue(record, field, fieldValue));
  });
}
