import { type Observable, type ObservableArray, observable, observableArray } from 'knockout';
import { ListMeta } from './listMeta';
import type { PositionInfo } from './positionInfo';

/** A count in an input field: typed, computed or empty. */
export type Count = number | string | undefined;

export type DifferenceEntry = {
  numberOfDifferences: Observable<Count>;
  reasonCode: Observable<string>;
  reasonText: Observable<string>;
};
export type StatusEntry = {
  countOfStatus: Observable<Count>;
  statusCode: Observable<string>;
  statusText: Observable<string>;
};

/** One side of a row: either the planned counts, or the counts that the driver enters. */
export interface PackingColumn {
  /** Whether the driver may leave the row empty. */
  optional?: boolean;
  exchange: boolean;
  packing?: boolean;
  packingId: string;
  sortId?: number;
  targetDeliver: Observable<Count>;
  targetReturn: Observable<Count>;
  deliver: Observable<Count>;
  return: Observable<Count>;
  deliverWithGoods: Observable<Count>;
  returnWithGoods: Observable<Count>;
  /** The counts that the row had at first. If the present counts differ, the driver has changed them. */
  prevDeliver: Count;
  prevReturn: Count;
  text: string;
  differenceList: ObservableArray<DifferenceEntry>;
  statusList: ObservableArray<StatusEntry>;
  meta: EditPackingMeta;
  externalId?: string;
  valueOfPacking?: number;
  valueOfPackingCurrency?: string;
  maxQuantityOfPacking?: number;
  posInfo?: PositionInfo | null;
  autoFilled: boolean;
}

/** One kind of packing, with the planned counts and the counts that the driver enters. */
export type PackingRow = [target: PackingColumn, current: PackingColumn];

const newDifference = (code: string): DifferenceEntry => ({
  numberOfDifferences: observable(),
  reasonCode: observable(code),
  reasonText: observable(''),
});

const newStatus = (code: string): StatusEntry => ({
  countOfStatus: observable(),
  statusCode: observable(code),
  statusText: observable(''),
});

const byCode = <Entry>(codes: string[], make: (code: string) => Entry): Record<string, Entry> =>
  Object.assign({}, ...codes.map((code) => ({ [code]: make(code) })));

/** The exchange of pallets and other packing at a stop, as the packing screens edit it. */
export class EditPacking {
  editPacking = observableArray<PackingRow>();
  activeEditPacking = observable<PackingRow | undefined>(undefined);
  /** The differences that the driver enters, by reason code. */
  editPackingDifferences = observable<Record<string, DifferenceEntry>>({});
  /** The statuses that the driver enters, by status code. */
  editPackingStatus = observable<Record<string, StatusEntry>>({});
  presetPacking = observableArray<PackingRow>();
  pro = observable<unknown>(undefined);
  tra = observable<unknown>(undefined);
  job = observable<unknown>(undefined);
  data: Observable = observable(undefined);

  /** Activates a row. Returns whether it exists. */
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

  /**
   * Loads the differences of the active row. They replace the empty entries that `initPackingDifferences` has made for
   * the same reason codes.
   */
  loadPackingDifferences(): boolean {
    const active = this.activeEditPacking();
    if (!active) return false;
    const entries = { ...this.editPackingDifferences() };
    for (const entry of active[1].differenceList()) entries[entry.reasonCode()] = entry;
    this.editPackingDifferences(entries);
    return true;
  }

  initPackingStatus(statusCodes: string[]): boolean {
    this.editPackingStatus(byCode(statusCodes, newStatus));
    return true;
  }

  loadPackingStatus(): boolean {
    const active = this.activeEditPacking();
    if (!active) return false;
    const entries = { ...this.editPackingStatus() };
    for (const entry of active[1].statusList()) entries[entry.statusCode()] = entry;
    this.editPackingStatus(entries);
    return true;
  }
}

/** Display state of one packing entry. */
export class EditPackingMeta extends ListMeta {
  checked = observable(false);
  /** Whether the entry was chosen from the master data. */
  isFromList = observable(false);
  checkedValue = observable('');

  switchCheckedValue(value: string): void {
    this.checkedValue(value);
  }
}
