import { ignoreError } from '../../core/ignoreError';
import type { Vehicle } from '../../model/data/vehicle';
import type { VehicleCheckStatus } from '../../model/data/vehicleCheckStatus';
import type { VehicleType } from '../../model/data/vehicleType';
import { isSamePlate } from '../../model/registration/vehicleNames';
import { isRestored, isWorkedOn } from '../check/checkMarks';
import { nameDefect } from '../check/checkTree';
import type { VehicleCheckVm } from '../vehicleCheckVm';
import type { WaitingVehicle } from './waitingVehicles';

/** A vehicle, a trailer or a loading unit that has another number since defects were found on it. */
export interface ChangedVehicle {
  vehicleType: string;
  from: string;
  to: string;
}

const isSamePair = (told: ChangedVehicle, { vehicleType, from, to }: ChangedVehicle): boolean =>
  told.vehicleType === vehicleType &&
  [told.from, told.to].every((number) => isSamePlate(number, from) || isSamePlate(number, to));

/**
 * From the check list the driver can go back and enter another vehicle or trailer, or none. Defects stay with the
 * vehicle that has them: the check holds those of the vehicles that are entered, and the others wait. In this order:
 *
 * 1. `keepVehicles`: he is about to enter vehicles, and the check still holds the defects of those before.
 * 2. `hasChangedVehicle`, `settleChangedVehicle`: another number may be that of the same vehicle.
 * 3. `followVehicles`: the check holds the defects of the vehicles that are entered now,
 * 4. `resumeUnfinished`: also those of earlier checks that were not signed.
 */
export const changedVehicles = {
  /**
   * What is entered, by vehicle type; empty where there is none. Vehicles go by their plates: the back-end may answer
   * later with a number of its own.
   */
  _enteredNumbers(): Record<string, string> {
    if (!this._isDepartureCheck()) return { loadingUnit: this.loadingUnitNumber() };
    const { truck, trailer } = this._vehicles();
    const read = (vehicle?: Vehicle) => vehicle?.vehicleRegNo || vehicle?.vehicleNo || '';
    return { truck: read(truck), trailer: read(trailer) };
  },

  /** Since the check follows the vehicles they have been the same, however the back-end writes their plates. */
  keepVehicles(): void {
    if (this._isEntering) return;
    this._isEntering = true;
    for (const [vehicleType, number] of Object.entries(this._enteredNumbers())) {
      const held = this._held[vehicleType];
      if (!number || !held.number) continue;
      held.number = number;
      if (held.report) held.report.number = number;
    }
  },

  /** Also when the app has ended since the last vehicle was entered. */
  async hasChangedVehicle(): Promise<boolean> {
    await this._waiting.load().catch(ignoreError);
    return !!this.findChangedVehicle();
  },

  /** Only the driver knows whether he has put a number right or goes on with another vehicle. */
  findChangedVehicle(): ChangedVehicle | undefined {
    for (const [vehicleType, to] of Object.entries(this._enteredNumbers())) {
      const last = this._waiting.getLast(vehicleType);
      const from = this._held[vehicleType].number || last[0]?.number;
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

  /** The defects follow the number when the vehicle is the same, else they wait for it. */
  settleChangedVehicle(isSame: boolean): void {
    const changed = this.findChangedVehicle();
    if (!changed) return;
    if (!isSame) {
      this._toldApart.push(changed);
      return;
    }
    const { vehicleType, to } = changed;
    for (const last of this._waiting.getLast(vehicleType)) last.number = to;
    // What waits joins the check later, and is signed for then.
    const held = this._held[vehicleType];
    if (held.number) held.number = to;
    this._keepUnfinished();
  },

  /** Has the check hold what was recorded for the vehicles that are entered now. */
  followVehicles(): void {
    this.lacksMileage = false;
    for (const [vehicleType, number] of Object.entries(this._enteredNumbers())) {
      const held = this._held[vehicleType];
      const before = held.number;
      if (!isSamePlate(before, number)) {
        // Who has signed already has signed for others.
        this.resetSignature();
        this.resetCoSignature();
        if (before) this._setAside(vehicleType);
      }
      if (held.report && !isSamePlate(held.report.number, number)) this._dropReported(vehicleType);
      this._takeBack({ [vehicleType]: number });
      held.number = number;
      // The field of a trailer may have been emptied by mistake: the next number is compared with the last one.
      if (!number) continue;
      if (vehicleType === 'truck' && this._isToldApart({ vehicleType, from: before, to: number }))
        this._changeMeters(number);
      this._waiting.markLast(vehicleType, number);
    }
    if (!this.checkVehicleVisible('trailer')) this.addOrRemoveVehicleType('trailer', false, true);
    this._isEntering = false;
    this._keepUnfinished();
  },

  /** Something was recorded in this check, also for vehicles that the driver has gone on from. */
  hasFoundDefects(): boolean {
    return this.checkResultListVisible() || this._waiting.hasDefects();
  },

  _setAside(vehicleType: string): void {
    this._makeCurrent();
    const element = this.data().getVehicleType(vehicleType);
    if (element)
      this._waiting.add({
        ...this._held[vehicleType],
        element,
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
  _takeBack(numbers: Record<string, string>, resumes?: boolean): boolean {
    const waiting = this._waiting.take(numbers, resumes);
    if (!waiting.length) return false;
    for (const vehicle of waiting) {
      const { element, number, report } = vehicle;
      const { name, status } = element;
      if (report && isSamePlate(report.number, number)) {
        this._held[name].report = report;
        if (name === 'truck') this._showVehicleInfos(vehicle);
      } else status.remove(isRestored);
      const checked = this.data().getVehicleType(name);
      if (checked) this._join(checked, status());
      else this.data().vehicleTypeList.push(element);
    }
    this._showRecorded();
    return waiting.some(({ element }) => element.status().length > 0);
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
    this._held[vehicleType].report = undefined;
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
