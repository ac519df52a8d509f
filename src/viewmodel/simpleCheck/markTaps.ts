import type { Status } from '../../masterData/checkCatalogue';
import type { CheckStatus, ReasonCodeEntry } from '../../model/data/checkStatus';
import { countDown, countUp, updateCheckedState } from '../check/checkMarks';
import { findEntry, findItem, metaOf } from '../check/checkTree';
import type { CheckListVm } from '../checkListVm';

/** Records taps. The page has already switched the mark of the entry. */
export const markTaps = {
  /** @returns whether the item is marked now */
  switchStatus(item?: Status | null): boolean {
    return this._recordMark(item);
  },

  /** Does the same as `switchStatus` for a position. */
  switchReasonCode(position?: Status | null): boolean {
    return this._recordMark(position);
  },

  _recordMark(entry?: Status | null): boolean {
    const place = entry && findEntry(this._areas(), entry);
    if (!place) return false;
    this.parentData(place.item);
    if (metaOf(entry).checked()) {
      if (place.position) this.addReasonCode(this.getReasonCodeFromActiveData(entry));
      else this.setNewStatus(true);
      return true;
    }
    const [status] = this._statusesAt(entry);
    if (status) this._drop(status);
    // An item stays marked as long as one of its positions is.
    updateCheckedState(entry);
    return false;
  },

  getReasonCodeFromCheckList(reason: Pick<ReasonCodeEntry, 'code'>): CheckStatus | false {
    return this._findByReason(reason);
  },

  getStatusObject(areas: readonly Status[], field: string, value: unknown): Status | null {
    return findItem(areas, field, value);
  },

  incrementCounter: countUp,
  decrementCounter: countDown,
} satisfies ThisType<CheckListVm>;
