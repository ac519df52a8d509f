import { listOf, type OneOrMore } from '../core/oneOrMore';

/** Records of master data in memory, by type and id. */
export class MdRecords<T> {
  private types = new Map<string, Map<string, T>>();

  /**
   * @param idOf returns the id of a record. Some ids are numbers in spite of their type, so they are compared as texts.
   */
  constructor(private readonly idOf: (record: T) => string) {}

  /** @param isComplete removes all other records of the type */
  put(type: string, records: readonly T[], isComplete = false): void {
    const known = (!isComplete && this.types.get(type)) || new Map<string, T>();
    for (const record of records) known.set(String(this.idOf(record)), record);
    this.types.set(type, known);
  }

  /**
   * @param types all types if it is missing
   * @param ids determine the order of the result; without ids, all records are found
   */
  find(types?: OneOrMore<string> | null, ids?: OneOrMore<string> | null): T[] {
    const found: T[] = [];
    const asked = listOf(ids ?? []);
    for (const type of types ? listOf(types) : this.types.keys()) {
      const known = this.types.get(type);
      if (asked.length === 0) found.push(...(known?.values() ?? []));
      for (const id of asked) {
        const record = known?.get(String(id));
        if (record) found.push(record);
      }
    }
    return found;
  }
}

/**
 * Returns a sorted copy. Records without a name come last. Records with the same name keep their order, even in old web
 * views, whose own sorting may change it.
 */
export function sortByName<T extends { name1: string }>(records: readonly T[]): T[] {
  const entries = records.map((record, index) => ({ record, index, name: record.name1 }));
  entries.sort(
    (a, b) =>
      Number(!a.name) - Number(!b.name) ||
      Number(a.name > b.name) - Number(a.name < b.name) ||
      a.index - b.index,
  );
  return entries.map(({ record }) => record);
}
