/*
 * Builds the list of packing rows for an exchange from the master data, lets the driver extend it,
 * and decides when the counts suffice to go on. `setPackingData` comes first: it loads the kinds
 * into `mdPackingList`, narrows them to the selected partner and makes the rows in `packingData`.
 * The selection list for further packing starts from the same narrowed kinds, so it has to be
 * built afterwards. The checks for editing and finishing read the counts in the second column of
 * each row.
 */
import type { ObservableArray } from 'knockout';
import { decrementValue, incrementValue } from '../../core/numbers';
import type { PackingEntry as PackingKind } from '../../masterData/mdPacking';
import type { PackingColumn, PackingRow } from '../../model/data/editPacking';
import type { LoadingEquipmentVm } from '../loadingEquipmentVm';
import { type NamedPacking, names } from '../packing/names';
import { makeNewRow } from '../packing/newRow';
import { findKindsOf, withoutZeros } from '../packing/partners';
import { countOrZero, readCount } from '../packing/row';

/**
 * A count of "0" is an entry, an empty field is not.
 */
const isNumber = (count: unknown) => !Number.isNaN(readCount(count));

/** The rows of the exchange: one for each kind of packing. */
export const rows = {
  ...names,

  // Replaces the member of the same name that the spread above brings in, and calls it with the
  // order from the module's settings.
  getPackingNameByOrder(packing: NamedPacking): string {
    const order: string = this.baseVm.settings()?.packingTextOrder ?? 'text';
    return names.getPackingNameByOrder.call(this, packing, order);
  },

  setPackingData(exchangeOnly = false): boolean {
    this.mdPackingList = this.baseVm.groupage.getPacking() as PackingKind[];
    this.filterPackingData();
    // This filter runs after the choice by partner. If a partner's own kinds are not exchanged,
    // the list is therefore empty and does not fall back to the general kinds.
    const kinds = this.mdPackingList.filter(
      ({ id, flags }) => id && (!exchangeOnly || flags?.exchange === true),
    );
    const list = kinds.map(({ id }) => {
      const first = this.mdPackingList.find((kind) => kind.id === id)!;
      return this.addNewPacking(first, true, true);
    });
    const sortIdOf = ([{ packingId }]: PackingRow) => this.getSortIdByPackingId(packingId);
    // Only the rows are sorted, by ascending number; `mdPackingList` keeps the order of the master
    // data.
    if (this.settings.sortByMasterData) list.sort((a, b) => sortIdOf(a) - sortIdOf(b));
    this.packingData(list);
    return true;
  },

  /**
   * Keeps only the kinds of packing that are reserved for the selected partner. If there are no such kinds, keeps the
   * kinds that are for everybody.
   */
  filterPackingData(): boolean {
    const { addrId, orderCode } = this.selectedAddress() ?? {};
    // Without a partner the list stays complete, including kinds that are reserved for others.
    if (!addrId) return true;
    const own = findKindsOf(this.mdPackingList, [withoutZeros(addrId)], orderCode);
    // An empty list of ids or the entry "default" means everybody. A kind without such a list is
    // left out once a partner is selected.
    const isForAll = ({ dispatcherAddrIds: ids }: PackingKind) =>
      !!ids && (ids.length === 0 || ids.includes('default'));
    this.mdPackingList = own.length > 0 ? own : this.mdPackingList.filter(isForAll);
    return true;
  },

  // The count starts as undefined, so a new row does not count as edited.
  addNewPacking(kind: PackingKind, isOptional = false, isPacking = true, isFromList = false): PackingRow {
    const text = kind.text || this.getPackingTranslation(kind.id ?? '');
    return makeNewRow(kind, { text, isOptional, isPacking, isFromList, count: undefined });
  },

  // Offers only kinds with the flag `useInPackingExchange`.
  setPackingListForView(): ObservableArray<PackingKind> {
    this.mdPackingListForView(
      this.mdPackingList.filter(
        ({ id = '', flags }) => flags?.useInPackingExchange && !this.isPackingIdInData(id),
      ),
    );
    return this.mdPackingListForView;
  },

  // Returns false without looking if the setting is off, so the same kind can then be added
  // several times.
  isPackingIdInData(id: string): boolean {
    if (!this.settings.addOnlyNewPackingFromList) return false;
    return this.packingData().some(([first]) => first.packingId === id);
  },

  /** Adds a row for each kind of packing that the driver has selected. */
  addPackingFromList(): void {
    for (const kind of this.mdPackingListForView()) {
      if (!kind.meta?.checked()) continue;
      this.packingData.push(this.addNewPacking(kind, true, true, true));
      // Clearing the mark keeps a second call from adding the same kind again.
      kind.meta.checked(false);
    }
  },

  // Only rows that the driver added can be removed. A missing index, or one outside the list,
  // gives false.
  removePackingFromList(index?: number): boolean {
    const row = index === undefined ? undefined : this.packingData()[index];
    if (!row?.[0].meta.isFromList()) return false;
    this.packingData.splice(index!, 1);
    return true;
  },

  // One row with a count is enough. The view determines which side is checked.
  isPackingEdited(): boolean {
    const name = this.useConverseView() ? 'deliver' : 'return';
    return this.packingData().some(([, current]) => isNumber(current[name]));
  },

  // Unless `noPackingDiff` is set, a returned count is needed, whatever the view.
  isPackingFinished(): boolean {
    if (this.settings.noPackingDiff) return this.isPackingEdited();
    return this.packingData().some(([, current]) => isNumber(current.return));
  },

  // The address and the vehicle number are required only if their settings are on.
  allowNext(element: Element): boolean {
    const { editAddress, editVehicleRegNo } = this.settings;
    return (
      this.baseVm.viewAllowNext(element) &&
      this.isPackingEdited() &&
      (!editAddress || !!this.selectedAddress()) &&
      (!editVehicleRegNo || !!this.vehicleRegNo())
    );
  },

  // Differences without a number add 0 to the sum.
  countActivePackingDifferences({ differenceList }: PackingColumn): number {
    return differenceList().reduce(
      (sum, { numberOfDifferences }) => sum + countOrZero(numberOfDifferences),
      0,
    );
  },

  // A step of 0 or null also becomes 1, which the default value alone would not do.
  incrementValue<T>(count: T, step = 1, notNegative = false) {
    return incrementValue(count, step || 1, notNegative);
  },

  decrementValue<T>(count: T, step = 1, notNegative = false) {
    return decrementValue(count, step || 1, notNegative);
  },
} satisfies ThisType<LoadingEquipmentVm>;
