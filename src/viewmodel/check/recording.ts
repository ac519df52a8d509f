import { type Observable, observable } from 'knockout';
import { moment } from '../../core/date';
import type { Status } from '../../masterData/checkCatalogue';
import type { CheckCatalogueEntry, CheckStatus, ReasonCodeEntry } from '../../model/data/checkStatus';
import type { CheckedElement, CheckVm } from '../checkVm';
import { markStatus, unmarkStatus, updateCheckedState } from './checkMarks';
import { type CheckPlace, codeOf, entryAt, fieldsOf, findPlace, metaOf, positionsOf } from './checkTree';
import { findObject, findObjectWithObject } from './findObjects';

/** The recorded statuses of the checked object, and the current one among them. */
export const recording = {
  switchChecked: updateCheckedState,
  findObject,
  findObjectWithObject,

  createStatus(): Observable<CheckStatus> {
    return observable(new this._Status());
  },

  /** Creates the status of a vehicle, a loading unit or a device without any defect. */
  _createStatusInOrder(): CheckStatus {
    return new this._Status(moment(), this.isLoadingCheck() ? 'KB' : 'OK');
  },

  /**
   * Returns the element of the checked vehicle, loading unit or device, and makes it the current element. Returns
   * undefined if nothing was recorded yet.
   */
  _selectElement(): CheckedElement | undefined {
    const element = this._elements().find(({ name }) => name === this._objectType());
    if (element) this._currentElement(element);
    return element;
  },

  _createElement(): CheckedElement {
    const element = this._addElement(this._objectType());
    this._currentElement(element);
    if (!element.vehicle) this.setCurrentVehicleTypeObject();
    return element;
  },

  _placeOf(status: CheckStatus): CheckPlace | undefined {
    return findPlace(this._areas(), status);
  },

  /** Returns the item or position at which a status is marked. */
  _entryOf(status: CheckStatus): Status | undefined {
    const place = this._placeOf(status);
    return place && entryAt(place);
  },

  /** Returns the statuses at an item or a position, the current one first. */
  _statusesAt(entry: Status): CheckStatus[] {
    const found = (this._selectElement()?.status() ?? []).filter((status) => this._entryOf(status) === entry);
    const current = this.currentStatus();
    return current && found.includes(current)
      ? [current, ...found.filter((status) => status !== current)]
      : found;
  },

  _activate({ area, item }: CheckPlace): void {
    this.parentData(item);
    this.setActiveEntry(area);
  },

  /** Makes a status of a result list current, and selects its place in the check list. */
  _select(status: CheckStatus): CheckPlace | undefined {
    if (this._selectElement()?.status().includes(status)) this._current.change(status);
    else if (!this.setCurrentStatus(status.value, codeOf(status))) return undefined;
    const place = this._placeOf(status);
    if (place) this._activate(place);
    return place;
  },

  /** Adds a status to the check, and shows it at its item or position in the check list. */
  _record(status: CheckStatus): void {
    const element = this._createElement();
    element.status.push(status);
    this._saveUnfinished();
    const place = this._placeOf(status);
    if (!place) return;
    this._removedDefects.restoreDetails(
      element,
      status,
      (removed) => this._entryOf(removed) === entryAt(place),
    );
    markStatus(place, status);
  },

  /** Removes a status and its marks from the check, even if it is being edited. */
  _drop(status: CheckStatus): void {
    const place = this._placeOf(status);
    const element = this._selectElement();
    element?.status.remove(status);
    if (element) this._removedDefects.add(element, status);
    if (status === this.currentStatus()) this._current.discard();
    if (place) unmarkStatus(place, this._statusesAt(entryAt(place))[0], this.isLoadingCheck());
    this._saveUnfinished();
  },

  /** Finds the item or position with this value and code, and selects it in the check list. */
  getStatusData(value: string, code?: string, vehicleType?: string): Status | undefined {
    const master = this.currentStatus()?.master ?? {};
    const reasonCode = code ? [{ code, damageStatus: observable() }] : [];
    const place = findPlace(this._areas(vehicleType), { value, master, reasonCode });
    if (!place) return undefined;
    this._activate(place);
    return entryAt(place);
  },

  /**
   * Creates a status for the selected item and makes it the current one. With `records`, the status is also added to
   * the check. With `isFallback`, the check gets a status without a defect instead.
   */
  setNewStatus(records?: boolean, isFallback?: boolean): true {
    if (isFallback) {
      this._createElement().status.push(this._createStatusInOrder());
      return true;
    }
    const fields = fieldsOf(this.parentData()!) as CheckCatalogueEntry;
    const status = new this._Status(moment(), String(fields['.status']), '', fields, this._newDamage);
    status.flags = fields['.flags'];
    status.calcEditState();
    this._current.change(status);
    if (records) this._record(status);
    return true;
  },

  /**
   * Removes the current status if it has this value and code. Otherwise it removes the first status that has them.
   *
   * @param found if given, the first status of this list is removed instead
   */
  removeStatus(value?: string | null, code?: string | null, found?: CheckStatus[] | null): true {
    const current = this.currentStatus();
    const isCurrent = current && value === current.value && (!code || code === codeOf(current));
    const [status] = found ?? (isCurrent ? [current] : this.getLastStatus(value, code));
    if (status) this._drop(status);
    return true;
  },

  /**
   * Returns the statuses of the checked object with this value and reason code. Without a value, it returns the
   * statuses of the selected item.
   */
  getLastStatus(value?: string | null, code?: string | null): CheckStatus[] {
    const statuses = this._selectElement()?.status() ?? [];
    if (value && code) return findObjectWithObject(statuses, 'value', value, 'reasonCode', 'code', code);
    if (value) return findObject(statuses, 'value', value);
    const selected = this.parentData();
    return statuses.filter((status) => selected && this._placeOf(status)?.item === selected);
  },

  setCurrentStatus(value?: string, code?: string): CheckStatus[] | false {
    const found = this.getLastStatus(value, code);
    if (!found.length) return false;
    this._current.change(found[0]);
    return found;
  },

  getStatus(): CheckStatus[] | false {
    return this._selectElement() ? this.getLastStatus() : false;
  },

  /** Returns the reason code of a position. By default, this is the first marked position in the active entry. */
  getReasonCodeFromActiveData(position?: Status): ReasonCodeEntry {
    const active = this.activeData();
    const marked = () => active && positionsOf(active).find((entry) => metaOf(entry).checked());
    const codes = [active && fieldsOf(active)['.codeElement'], (position ?? marked())?.['.codeElement']];
    return {
      code: codes.filter(Boolean).join('.'),
      damageStatus: observable<string | undefined>(this._newDamage),
    };
  },

  /** Returns the status of the selected item with this reason code. */
  _findByReason({ code }: Pick<ReasonCodeEntry, 'code'>): CheckStatus | false {
    return (code && this.getLastStatus().find((status) => codeOf(status) === code)) || false;
  },

  getReasonCode(position: Status): CheckStatus | false {
    return this._findByReason(this.getReasonCodeFromActiveData(position));
  },

  addReasonCode(reason: ReasonCodeEntry): void {
    this.setNewStatus();
    const status = this.currentStatus()!;
    status.reasonCode.push(reason);
    this._record(status);
  },

  removeReasonCode(reason: Pick<ReasonCodeEntry, 'code'>): boolean {
    const status = this._findByReason(reason);
    if (status) this._drop(status);
    return !!status;
  },
} satisfies ThisType<CheckVm>;
