import { type MaybeObservable, type Observable, observable, observableArray, unwrap } from 'knockout';
import { ListMeta } from './listMeta';

type Entry = Record<string, Observable>;
type EntriesByCode = Record<string, Entry>;

/** A row of the packing screen: the expected packing, and the one that the driver enters. */
export type PackingRow = [
  expected: unknown,
  entered: { differenceList: MaybeObservable<Entry[]>; statusList: MaybeObservable<Entry[]> } | undefined,
  ...unknown[],
];

const newDifference = (code: string): Entry => ({
  numberOfDifferences: observable(),
  reasonCode: observable(code),
  reasonText: observable(''),
});

const newStatus = (code: string): Entry => ({
  countOfStatus: observable(),
  statusCode: observable(code),
  statusText: observable(''),
});

const byCode = (codes: string[], make: (code: string) => Entry): EntriesByCode =>
  Object.assign({}, ...codes.map((code) => ({ [code]: make(code) })));

/** What the packing screens edit: the exchange of pallets and other packings at a stop. */
export class EditPacking {
  editPacking = observableArray<PackingRow>();
  activeEditPacking = observable<PackingRow | undefined>(undefined);
  /** By reason code. */
  editPackingDifferences = observable<EntriesByCode>({});
  /** By status code. */
  editPackingStatus = observable<EntriesByCode>({});
  presetPacking = observableArray<unknown>();
  pro = observable<unknown>(undefined);
  tra = observable<unknown>(undefined);
  job = observable<unknown>(undefined);
  data = observable<unknown>(undefined);

  /** Tells whether there is such a row. */
  activatePackingByIndex(index: number): boolean {
    const row = this.editPacking()[index];
    if (!row) return false;
    this.activeEditPacking(row);
    return true;
  }

  activatePacking(index: number): boolean {
    return this.activatePackingByIndex(index);
  }

  activateFirstPacking(): boolean {
    return this.activatePackingByIndex(0);
  }

  activateNextPacking(): boolean {
    const active = this.activeEditPacking();
    return active !== undefined && this.activatePackingByIndex(this.editPacking().indexOf(active) + 1);
  }

  initPackingDifferences(reasonCodes: string[]): boolean {
    this.editPackingDifferences(byCode(reasonCodes, newDifference));
    return true;
  }

  loadPackingDifferences(): boolean {
    return this.load(this.editPackingDifferences, 'differenceList', 'reasonCode');
  }

  initPackingStatus(statusCodes: string[]): boolean {
    this.editPackingStatus(byCode(statusCodes, newStatus));
    return true;
  }

  loadPackingStatus(): boolean {
    return this.load(this.editPackingStatus, 'statusList', 'statusCode');
  }

  /** The entries of the active row take the place of the fresh ones. */
  private load(
    target: Observable<EntriesByCode>,
    list: 'differenceList' | 'statusList',
    codeName: string,
  ): boolean {
    const active = this.activeEditPacking();
    if (!active) return false;
    const entries = { ...target() };
    for (const entry of unwrap(active[1]?.[list]) ?? []) entries[unwrap(entry[codeName])] = entry;
    target(entries);
    return true;
  }
}

/** Display state of one packing entry. */
export class EditPackingMeta extends ListMeta {
  checked = observable(false);
  /** The entry was chosen from the master data. */
  isFromList = observable(false);
  checkedValue = observable('');

  switchCheckedValue(value: string): void {
    this.checkedValue(value);
  }
}
