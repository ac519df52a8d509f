import { observable } from 'knockout';
import type { Status } from '../../application/checkCatalogue';
import type { ReasonCodeEntry } from '../../model/data/checkStatus';
import type { VehicleCheckStatus } from '../../model/data/vehicleCheckStatus';
import type { VehicleCheckVm } from '../vehicleCheckVm';
import { countDown, countUp, damageOf, followCounter, sumUpArea, sumUpItem } from './checkMarks';
import { codeOf, entryAt, fieldsOf, findEntry, metaOf, positionsOf } from './checkTree';
import { type DamageStatus, itemTransitions, positionTransitions, type Transition } from './damageCycle';
import { moveDamage } from './moveDamage';

/** Taps on items and positions become statuses, and the marks of the tree follow them. */
export const switching = {
  countDamageStatus(entry: Status, isItem?: boolean): void {
    if (isItem) sumUpItem(entry);
    else sumUpArea(findEntry(this._areas(), entry)?.area ?? entry);
  },

  incrementCounter(entry: Status, recounts?: boolean, isItem?: boolean): void {
    countUp(entry);
    if (recounts) this.countDamageStatus(entry, isItem);
  },

  decrementCounter(entry: Status, isItem?: boolean): void {
    countDown(entry);
    this.countDamageStatus(entry, isItem);
  },

  switchChecked(entry: Status): void {
    followCounter(entry);
  },

  /**
   * A tap on an item, or on its status in a list of results.
   *
   * @returns true when it is newly marked as damaged
   */
  switchStatus(item?: Status | null, status?: VehicleCheckStatus | null): boolean | undefined {
    const place = status ? this._select(status) : item && findEntry(this._areas(), item);
    if (!place) return false;
    const entry = entryAt(place);
    const { checked, damageStatus } = metaOf(entry);
    if (!status && !checked() && !damageStatus()) {
      this.parentData(place.item);
      return this.setNewStatus(true);
    }
    if (!status) this._makeCurrent(this._statusesAt(entry)[0]);
    const current = this.currentStatus();
    // Its own damage counts: the item may show that of its positions, or none.
    if (!current || !damageOf(current)()) return undefined;
    if (!this.switchDamageStatus(entry) && !damageOf(current)()) this._drop(current);
    return false;
  },

  /** Moves the damage of the current status on, see `moveDamage`. */
  switchDamageStatus(item: Status): DamageStatus | '' | false {
    return this._moveOn(item, itemTransitions);
  },

  _moveOn(entry: Status, transitions: readonly Transition[]): DamageStatus | '' | false {
    const status = this.currentStatus();
    const place = findEntry(this._areas(), entry);
    if (!status || !place) return '';
    const isCycling = this.toggleDamageStatus();
    return moveDamage(place, status, { transitions, allowed: this.damageStatusList, isCycling });
  },

  /**
   * A tap on a position, or on its status in a list of results.
   *
   * @returns true when it is newly marked as damaged
   */
  switchReasonCode(position?: Status | null, status?: VehicleCheckStatus | null): boolean | string {
    const place = status ? this._select(status) : position && findEntry(this._areas(), position);
    if (!place) return false;
    const entry = entryAt(place);
    this.parentData(place.item);
    if (!status && !metaOf(entry).checked()) {
      this.addReasonCode(this.getReasonCodeFromActiveData(entry));
      return true;
    }
    if (!status) this._makeCurrent(this._statusesAt(entry)[0]);
    const moved = this._moveOn(entry, positionTransitions);
    if (moved === false) this._drop(this.currentStatus()!);
    return moved || '';
  },

  /** The reason that a position stands for; without one, the first that is marked at the active entry. */
  getReasonCodeFromActiveData(position?: Status): ReasonCodeEntry {
    const active = this.activeData();
    const marked = () => active && positionsOf(active).find((entry) => metaOf(entry).checked());
    const codes = [active && fieldsOf(active)['.codeElement'], (position ?? marked())?.['.codeElement']];
    return { code: codes.filter(Boolean).join('.'), damageStatus: observable<string | undefined>('ADDED') };
  },

  getReasonCodeFromVehicleCheck({ code }: Pick<ReasonCodeEntry, 'code'>): VehicleCheckStatus | false {
    return (code && this.getLastStatus().find((status) => codeOf(status) === code)) || false;
  },

  getReasonCode(position: Status): VehicleCheckStatus | false {
    return this.getReasonCodeFromVehicleCheck(this.getReasonCodeFromActiveData(position));
  },

  addReasonCode(reason: ReasonCodeEntry): void {
    this.setNewStatus();
    const status = this.currentStatus()!;
    status.reasonCode.push(reason);
    this._record(status);
  },

  removeReasonCode(reason: Pick<ReasonCodeEntry, 'code'>): boolean {
    const status = this.getReasonCodeFromVehicleCheck(reason);
    if (status) this._drop(status);
    return !!status;
  },
} satisfies ThisType<VehicleCheckVm>;
