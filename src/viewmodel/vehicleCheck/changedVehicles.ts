import { moment } from '../../core/date';
import { ignoreError } from '../../core/ignoreError';
import type { UnfinishedVehicle } from '../../model/data/unfinishedCheck';
import type { Vehicle } from '../../model/data/vehicle';
import type { VehicleCheckStatus } from '../../model/data/vehicleCheckStatus';
import type { VehicleType } from '../../model/data/vehicleType';
import { isSamePlate } from '../../model/registration/vehicleNames';
import { isRestored, isWorkedOn } from '../check/checkMarks';
import { nameDefect } from '../check/checkTree';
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

const isSamePair = (told: ChangedVehicle, { vehicleType, from, to }: ChangedVehicle): boolean =>
  told.vehicleType === vehicleType &&
  [told.from, told.to].every((number) => isSamePlate(number, from) || isSamePlate(number, to));

/** From the check list the driver can go back and enter another vehicle or trailer, or none. */
export const changedVehicles = {
  /** Only the driver knows whether he has put a number right or goes on with another vehicle. */
  findChangedVehicle(): ChangedVehicle | undefined {
    for (const [vehicleType, to] of Object.entries(this._checkedNumbers())) {
      const last = this._findLast(vehicleType);
      const from = this._recordedNumbers[vehicleType] || last[0]?.number;
      if (!from || !to || isSamePlate(from, to)) continue;
      const changed = { vehicleType, from, to };
      if (this._isToldApart(changed)) continue;
      const elements = [this.data().getVehicleType(vehicleType), ...last.map(({ element }) => element)];
      if (elements.some((element) => element?.status().some((status) => !isRestored(status)))) return changed;
    }
    return undefined;
  },

  _isToldApart(changed: ChangedVehicle): boolean {
    return this._toldApart.some((told) => isSamePair(told, changed));
  },

  /** Also when the app has ended since the last vehicle was entered. */
  async hasChangedVehicle(): Promise<boolean> {
    await this._loadWaiting().catch(ignoreError);
    return !!this.findChangedVehicle();
  },

  /** What waits for the last vehicle: the field of a trailer may be empty, or the app has ended. */
  _findLast(vehicleType: string): WaitingVehicle[] {
    return this._waitingVehicles.filter(
      (waiting) => waiting.isLast && waiting.element.name === vehicleType && this._isOwn(waiting),
    );
  },

  /** The defects follow the number when the vehicle is the same, else they wait for it. */
  settleChangedVehicle(isSame: boolean): void {
    const changed = this.findChangedVehicle();
    if (!changed) return;
    if (!isSame) {
      this._toldApart.push(changed);
      return;
    }
    const { vehicleType, to } = changed;
    for (const last of this._findLast(vehicleType)) last.number = to;
    // What waits joins the check later, and is signed for then.
    if (this._recordedNumbers[vehicleType]) this._recordedNumbers[vehicleType] = to;
    this._keepUnfinished();
  },

  /** Has the check hold what was recorded for the vehicles that are entered now. */
  followVehicles(): void {
    this.lacksMileage = false;
    for (const [vehicleType, number] of Object.entries(this._checkedNumbers())) {
      const recorded = this._recordedNumbers[vehicleType] ?? '';
      const report = this._reports[vehicleType];
      if (!isSamePlate(recorded, number)) {
        // Who has signed already has signed for others.
        this.resetSignature();
        this.resetCoSignature();
      }
      if (recorded && !isSamePlate(recorded, number)) this._setAside(vehicleType);
      else if (report && !isSamePlate(report.number, number)) this._dropReported(vehicleType);
      this._takeBack(
        ({ isEarlier, element, number: left }) =>
          !isEarlier && element.name === vehicleType && isSamePlate(left, number),
      );
      this._recordedNumbers[vehicleType] = number;
      // The field of a trailer may have been emptied by mistake: the next number is compared with the last one.
      if (!number) continue;
      if (vehicleType === 'truck' && this._isToldApart({ vehicleType, from: recorded, to: number }))
        this._changeMeters(number);
      for (const waiting of this._waitingVehicles)
        if (waiting.element.name === vehicleType) waiting.isLast = isSamePlate(waiting.number, number);
    }
    if (!this.checkVehicleVisible('trailer')) this.addOrRemoveVehicleType('trailer', false, true);
    this._isFollowing = true;
    this._keepUnfinished();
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
      const report = this._reports[vehicleType];
      if (report) report.number = number;
    }
  },

  /** The earlier damages of all that is checked are there. */
  isReported(): boolean {
    const numbers = Object.entries(this._checkedNumbers());
    return (
      this.damageReport() && numbers.every(([type, number]) => !number || this._isUpToDate(type, number))
    );
  },

  _setAside(vehicleType: string): void {
    this._makeCurrent();
    const element = this.data().getVehicleType(vehicleType);
    if (element)
      this._waitingVehicles.push({
        driver: this._registeredDriver(),
        time: moment().toISOString(),
        number: this._recordedNumbers[vehicleType],
        element,
        report: this._reports[vehicleType],
        isLast: true,
        vehicleInfos: this.vehicleInfos(),
        lastOperatingHours: this.lastOperatingHours(),
      });
    this._removeElement(vehicleType);
    this._dropReported(vehicleType);
  },

  /**
   * What waited for the vehicles that are entered now goes on.
   *
   * @returns true when something was recorded for them
   */
  _takeBack(isWanted: (waiting: WaitingVehicle) => boolean): boolean {
    const wanted = this._waitingVehicles.filter(isWanted);
    if (!wanted.length) return false;
    this._waitingVehicles = this._waitingVehicles.filter((waiting) => !wanted.includes(waiting));
    for (const waiting of wanted) {
      const { element, number, report } = waiting;
      const { name, status } = element;
      if (report && isSamePlate(report.number, number)) {
        this._reports[name] = report;
        if (name === 'truck') this._showVehicleInfos(waiting);
      } else status.remove(isRestored);
      const checked = this.data().getVehicleType(name);
      if (checked) this._join(checked, status());
      else this.data().vehicleTypeList.push(element);
    }
    this._showRecorded();
    return wanted.some(({ element }) => element.status().length > 0);
  },

  /** The driver may have marked some of it again under another number. */
  _join({ status }: VehicleType, waiting: readonly VehicleCheckStatus[]): void {
    const present = new Map(status().map((each) => [nameDefect(each), each]));
    for (const recorded of waiting) {
      const same = present.get(nameDefect(recorded));
      if (!same || !isWorkedOn(same)) {
        if (same) status.remove(same);
        status.push(recorded);
      } else if (isWorkedOn(recorded)) this._describe(same, recorded);
    }
  },

  /** Damages of earlier checks stay with the vehicle that has them. */
  _dropReported(vehicleType: string): void {
    this._makeCurrent();
    this.data().getVehicleType(vehicleType)?.status.remove(isRestored);
    delete this._reports[vehicleType];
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
  },
} satisfies ThisType<VehicleCheckVm>;
