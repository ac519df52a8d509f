import { moment } from '../../core/date';
import type { UnfinishedVehicle } from '../../model/data/unfinishedCheck';
import type { Vehicle } from '../../model/data/vehicle';
import type { VehicleType } from '../../model/data/vehicleType';
import { isSamePlate } from '../../model/registration/vehicleNames';
import { isRestored } from '../check/checkMarks';
import type { VehicleCheckVm } from '../vehicleCheckVm';
import type { VehicleInfos } from './restoring';

/** A vehicle, a trailer or a loading unit that has another number since defects were found on it. */
export interface ChangedVehicle {
  vehicleType: string;
  from: string;
  to: string;
}

/** What was recorded for a vehicle that is not checked at the moment. */
export interface WaitingVehicle extends UnfinishedVehicle<VehicleType> {
  /** In another check: the driver has not told it apart from those of this one. */
  isEarlier?: boolean;
  vehicleInfos?: VehicleInfos;
  lastOperatingHours?: string;
}

/** From the check list the driver can go back and enter another vehicle or trailer, or none. */
export const changedVehicles = {
  /**
   * Only the driver knows whether he has put a number right or goes on with another vehicle. Of vehicles whose defects
   * wait he has told it before.
   */
  findChangedVehicle(): ChangedVehicle | undefined {
    for (const [vehicleType, to] of Object.entries(this._checkedNumbers())) {
      const from = this._recordedNumbers[vehicleType];
      if (!from || !to || isSamePlate(from, to) || this._findWaiting(vehicleType, to)) continue;
      const element =
        this.data().getVehicleType(vehicleType) ?? this._findWaiting(vehicleType, from)?.element;
      if (element?.status().some((status) => !isRestored(status))) return { vehicleType, from, to };
    }
    return undefined;
  },

  /** The defects follow the number when the vehicle is the same, else they wait for it. */
  settleChangedVehicle(isSame: boolean): void {
    const changed = this.findChangedVehicle();
    if (!changed) return;
    const { vehicleType, from, to } = changed;
    const waiting = this._findWaiting(vehicleType, from);
    if (!isSame) {
      this._setAside(vehicleType);
      // Known as a vehicle of its own from now on, also when nothing is found on it.
      this._addElement(vehicleType);
    } else if (waiting) waiting.number = to;
    this._recordedNumbers[vehicleType] = to;
    this._keepUnfinished();
  },

  /** Has the check hold what was recorded for the vehicles that are entered now. */
  followVehicles(): void {
    for (const [vehicleType, number] of Object.entries(this._checkedNumbers())) {
      const recorded = this._recordedNumbers[vehicleType];
      const reported = this._reportedNumbers[vehicleType];
      if (recorded && !isSamePlate(recorded, number)) this._setAside(vehicleType);
      if (reported && !isSamePlate(reported, number)) this._dropReported(vehicleType);
      this._takeBack(vehicleType, number);
      // The field of a trailer may have been emptied by mistake: the next number is compared with the last one.
      if (number) this._recordedNumbers[vehicleType] = number;
    }
    if (!this.checkVehicleVisible('trailer')) this.addOrRemoveVehicleType('trailer', false, true);
    this._isFollowing = true;
  },

  /** Something was recorded in this check, also for vehicles that the driver has gone on from. */
  hasFoundDefects(): boolean {
    return (
      this.checkResultListVisible() ||
      this._waitingVehicles.some(({ isEarlier, element }) => !isEarlier && element.status().length > 0)
    );
  },

  /**
   * By vehicle type; empty where there is none. Vehicles go by their plates, which the driver enters: the back-end may
   * answer later with a number of its own.
   */
  _checkedNumbers(): Record<string, string> {
    if (!this._isDepartureCheck()) return { loadingUnit: this.loadingUnitNumber() };
    const { truck, trailer } = this._vehicles();
    const read = (vehicle?: Vehicle) => vehicle?.vehicleRegNo || vehicle?.vehicleNo || '';
    return { truck: read(truck), trailer: read(trailer) };
  },

  /**
   * To be called before the driver enters anything: since the check follows the vehicles they have been the same,
   * however the back-end writes their plates.
   */
  keepVehicles(): void {
    if (!this._isFollowing) return;
    this._isFollowing = false;
    for (const [vehicleType, number] of Object.entries(this._checkedNumbers())) {
      if (!number || !this._recordedNumbers[vehicleType]) continue;
      this._recordedNumbers[vehicleType] = number;
      if (this._reportedNumbers[vehicleType]) this._reportedNumbers[vehicleType] = number;
    }
  },

  /** The earlier damages of all that is checked are there. */
  isReported(): boolean {
    const numbers = Object.entries(this._checkedNumbers());
    return (
      this.damageReport() &&
      numbers.every(([type, number]) => !number || isSamePlate(number, this._reportedNumbers[type]))
    );
  },

  /** One that the driver has gone on from in this check. */
  _findWaiting(vehicleType: string, number: string): WaitingVehicle | undefined {
    return this._waitingVehicles.find(
      (waiting) =>
        !waiting.isEarlier && waiting.element.name === vehicleType && isSamePlate(waiting.number, number),
    );
  },

  _setAside(vehicleType: string): void {
    this._makeCurrent();
    const element = this.data().getVehicleType(vehicleType);
    if (!element) return;
    this._waitingVehicles.push({
      driver: this._registeredDriver(),
      time: moment().toISOString(),
      number: this._recordedNumbers[vehicleType],
      element,
      reportedNumber: this._reportedNumbers[vehicleType],
      vehicleInfos: this.vehicleInfos(),
      lastOperatingHours: this.lastOperatingHours(),
    });
    this._removeElement(vehicleType);
    this._showRecorded();
  },

  _takeBack(vehicleType: string, number: string): void {
    const waiting = this._findWaiting(vehicleType, number);
    if (!waiting) return;
    this._waitingVehicles = this._waitingVehicles.filter((other) => other !== waiting);
    this.data().vehicleTypeList.push(waiting.element);
    if (isSamePlate(waiting.reportedNumber, number)) {
      this._reportedNumbers[vehicleType] = number;
      if (vehicleType === 'truck') this._showVehicleInfos(waiting);
    } else waiting.element.status.remove(isRestored);
    this._showRecorded();
  },

  /** Damages of earlier checks stay with the vehicle that has them. */
  _dropReported(vehicleType: string): void {
    this._makeCurrent();
    this.data().getVehicleType(vehicleType)?.status.remove(isRestored);
    delete this._reportedNumbers[vehicleType];
    if (vehicleType === 'truck') this._showVehicleInfos();
    this._showRecorded();
  },

  _showVehicleInfos({ vehicleInfos, lastOperatingHours = '' }: Partial<WaitingVehicle> = {}): void {
    this.vehicleInfos(vehicleInfos);
    this.lastOperatingHours(lastOperatingHours);
  },

  /** The next reader of the lists gets new ones, with the marks of what the check holds now. */
  _showRecorded(): void {
    this.status = null;
    this.damageReport(this._elements().some(({ status }) => status().some(isRestored)));
    this._keepUnfinished();
  },
} satisfies ThisType<VehicleCheckVm>;
