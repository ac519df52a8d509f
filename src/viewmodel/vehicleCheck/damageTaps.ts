import type { Status } from '../../masterData/checkCatalogue';
import type { CheckStatus, ReasonCodeEntry } from '../../model/data/checkStatus';
import {
  countDown,
  countUp,
  damageOf,
  showWorstDamageOfArea,
  showWorstDamageOfItem,
} from '../check/checkMarks';
import { type CheckPlace, entryAt, findEntry, metaOf } from '../check/checkTree';
import type { DamageStatus } from '../check/damage';
import type { VehicleCheckVm } from '../vehicleCheckVm';
import { advanceDamage } from './advanceDamage';
import { itemTransitions, positionTransitions, type Transition } from './damageCycle';

/** Taps on items and positions add, change or remove statuses and their marks. */
export const damageTaps = {
  countDamageStatus(entry: Status, isItem?: boolean): void {
    if (isItem) showWorstDamageOfItem(entry);
    else showWorstDamageOfArea(findEntry(this._areas(), entry)?.area ?? entry);
  },

  incrementCounter(entry: Status, recounts?: boolean, isItem?: boolean): void {
    countUp(entry);
    if (recounts) this.countDamageStatus(entry, isItem);
  },

  decrementCounter(entry: Status, isItem?: boolean): void {
    countDown(entry);
    this.countDamageStatus(entry, isItem);
  },

  /** Finds the place of the touched entry or status. A status without an item in the catalogue is removed. */
  _findTapped(entry?: Status | null, status?: CheckStatus | null): CheckPlace | undefined {
    if (!status) return entry ? findEntry(this._areas(), entry) : undefined;
    const place = this._select(status);
    if (!place && this._selectElement()?.status().includes(status)) this._drop(status);
    return place;
  },

  /**
   * Handles a tap on an item, or on its status in a result list.
   *
   * @returns true if the item is newly marked as damaged
   */
  switchStatus(item?: Status | null, status?: CheckStatus | null): boolean | undefined {
    const place = this._findTapped(item, status);
    if (!place) return false;
    const entry = entryAt(place);
    const { checked, damageStatus } = metaOf(entry);
    if (!status && !checked() && !damageStatus()) {
      this.parentData(place.item);
      return this.setNewStatus(true);
    }
    if (!status) this._current.change(this._statusesAt(entry)[0]);
    const current = this.currentStatus();
    // Reads the damage of the status, because the item may show the damage of its positions, or none.
    if (!current || !damageOf(current)()) return undefined;
    if (!this.switchDamageStatus(entry) && !damageOf(current)()) this._drop(current);
    return false;
  },

  /** Moves the damage of the current status to its next state. Returns the same as `advanceDamage`. */
  switchDamageStatus(item: Status): DamageStatus | '' | false {
    return this._advanceDamage(item, itemTransitions);
  },

  _advanceDamage(entry: Status, transitions: readonly Transition[]): DamageStatus | '' | false {
    const status = this.currentStatus();
    const place = findEntry(this._areas(), entry);
    if (!status || !place) return '';
    this._saveUnfinished();
    const isCycling = this.toggleDamageStatus();
    return advanceDamage(place, status, { transitions, allowed: this.damageStatusList, isCycling });
  },

  /**
   * Handles a tap on a position, or on its status in a result list.
   *
   * @returns true if the position is newly marked as damaged
   */
  switchReasonCode(position?: Status | null, status?: CheckStatus | null): boolean | string {
    const place = this._findTapped(position, status);
    if (!place) return false;
    const entry = entryAt(place);
    this.parentData(place.item);
    if (!status && !metaOf(entry).checked()) {
      this.addReasonCode(this.getReasonCodeFromActiveData(entry));
      return true;
    }
    if (!status) this._current.change(this._statusesAt(entry)[0]);
    const moved = this._advanceDamage(entry, positionTransitions);
    if (moved === false) this._drop(this.currentStatus()!);
    return moved || '';
  },

  getReasonCodeFromVehicleCheck(reason: Pick<ReasonCodeEntry, 'code'>): CheckStatus | false {
    return this._findByReason(reason);
  },
} satisfies ThisType<VehicleCheckVm>;
