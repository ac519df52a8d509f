/*
 * Moves the active mark through a list of entries or of single rows. The steps to the first and
 * next element look it up by index and hand it to `setActiveEntry`, which keeps the observable and
 * the `active` flags in line. A step returns false if there is nothing to go to.
 */
import type { Observable, ObservableArray } from 'knockout';
import type { EditPackingMeta, PackingRow } from '../../model/data/editPacking';

/** An entry with several rows, or a single row. */
type Active = { meta: EditPackingMeta; activatePacking(index: number): boolean } | PackingRow;

type Steps = typeof steps;
interface Stepped extends Steps {
  readonly packingData: ObservableArray<Active>;
  readonly activePackingData: Observable<Active | undefined>;
}

const metaOf = (entry: Active): EditPackingMeta => (Array.isArray(entry) ? entry[0] : entry).meta;

/** Steps from one entry to another. */
export const steps = {
  setActiveEntry(entry?: Active): boolean {
    // The old flag is cleared before the new one is set, so activating the same entry again leaves
    // it active.
    const previous = this.activePackingData();
    if (previous) metaOf(previous).active(false);
    if (entry) metaOf(entry).active(true);
    this.activePackingData(entry);
    return true;
  },

  _activateEntryAt(index: number): boolean {
    const entry = this.packingData()[index];
    return !!entry && this.setActiveEntry(entry);
  },

  activateFirstEntry(): boolean {
    return this._activateEntryAt(0);
  },

  activateNextEntry(): boolean {
    const active = this.activePackingData();
    // After the last entry the index finds nothing, and the active entry stays.
    return !!active && this._activateEntryAt(this.packingData().indexOf(active) + 1);
  },

  activatePacking(index: number): boolean {
    const active = this.activePackingData();
    return !!active && !Array.isArray(active) && active.activatePacking(index);
  },
} satisfies ThisType<Stepped>;
