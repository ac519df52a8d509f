import type {
  MasterDataAnswer,
  MasterDataParameters,
  MasterDataRequests,
} from '../contracts/masterDataRequests';
import { getObjectValue } from '../core/objectPath';
import { MdContentManager } from './mdContentManager';

/** An entry as the back-end delivers it. */
export type MasterDataEntry = Record<string, unknown>;

/** The request for a list of master data, and the member by which the list is sorted by default. */
export interface ListSource {
  request(model: MasterDataRequests, parameters?: MasterDataParameters): Promise<MasterDataAnswer | null>;
  sortedBy?: string;
}

function compareValues(a: unknown, b: unknown): number {
  if (a == null || b == null) return Number(a == null) - Number(b == null);
  if (a === b) return 0;
  return (a as string) < (b as string) ? -1 : 1;
}

/** Whether two values are equal. A number equals its text, and null equals undefined. */
function looselyEqual(a: unknown, b: unknown): boolean {
  if (a == null || b == null) return a == null && b == null;
  const isMixed = typeof a !== typeof b && (typeof a === 'number' || typeof b === 'number');
  return isMixed ? Number(a) === Number(b) : a === b;
}

/** Master data that is a list. */
export abstract class MdArrayManager<T extends object = MasterDataEntry> extends MdContentManager<T[]> {
  protected override data: T[] = [];

  constructor(
    elementType: string,
    private readonly source: ListSource,
  ) {
    super(elementType);
  }

  /** Returns a sorted copy of the list. Entries without a value come last. */
  sorted(keyPath = this.source.sortedBy ?? ''): T[] {
    const keyed = this.data.map((entry) => ({ entry, value: getObjectValue(entry, keyPath) }));
    return keyed.sort((a, b) => compareValues(a.value, b.value)).map(({ entry }) => entry);
  }

  filterByKeyValue(key: string, value: unknown, loose = false): T[] {
    return this.data.filter((entry) => {
      const own = (entry as MasterDataEntry)[key];
      return loose ? looselyEqual(own, value) : own === value;
    });
  }

  protected requestUpdate(parameters?: MasterDataParameters): Promise<MasterDataAnswer | null> {
    return this.source.request(this.model, parameters);
  }
}
