import { ignoreError } from '../../core/ignoreError';
import type { Vehicle } from '../../model/data/vehicle';
import type { VehicleCheckStatus } from '../../model/data/vehicleCheckStatus';
import type { VehicleType } from '../../model/data/vehicleType';
import { isSamePlate } from '../../model/registration/vehicleNames';
import { isRestored, isWorkedOn } from '../check/checkMarks';
import { nameDefect } from '../check/checkTree';
import { copyMissingDetails } from '../check/removedDefects';
import type { VehicleCheckVm } from '../vehicleCheckVm';
import type { WaitingVehicle } from './waitingVehicles';

/** A vehicle, a trailer or a loading unit whose number has changed since defects were found on it. */
export interface ChangedVehicle {
  vehicleType: string;
  from: string;
  to: string;
}

const isSamePair = (pair: ChangedVehicle, { vehicleType, from, to }: ChangedVehicle): boolean =>
  pair.vehicleType === vehicleType &&
  [pair.from, pair.to].every((number) => isSamePlate(number, from) || isSamePlate(number, to));

/**
 * From the check list, the driver can go back and enter other vehicles, or none. Defects belong to their vehicle: the
 * check contains the defects of the entered vehicles. The defects of the others wait until their vehicle is entered
 * again. The steps are:
 *
 * 1. `keepVehicles`: new entries are about to be applied. The check still has the defects of the former vehicles.
 * 2. `hasChangedVehicle`, `settleChangedVehicle`: the driver is asked whether a new number belongs to the same vehicle.
 * 3. `followVehicles`: the check gets the defects of the entered vehicles.
 * 4. `resumeUnfinished`: the defects that earlier, unfinished checks have found on these vehicles are added.
 */
export const changedVehicles = {
  /**
   * Returns the plates of the entered vehicles by type, with an empty text if there is no vehicle. Numbers are used
   * only for vehicles without a plate, because the back-end may replace a number later.
   */
  _enteredNumbers(): Record<string, string> {
    if (!this._isDepartureCheck()) return { loadingUnit: this.loadingUnitNumber() };
    const { truck, trailer } = this._vehicles();
    const read = (vehicle?: Vehicle) => vehicle?.vehicleRegNo || vehicle?.vehicleNo || '';
    return { truck: read(truck), trailer: read(trailer) };
  },

  /**
   * Notes the mileage and the operating hours of the entered lorry. Call this when the page of the vehicle opens, before
   * the driver changes anything.
   */
  keepReadings(): void {
    // Nothing is noted on the first visit, or if the driver returns before their last entries were applied.
    if (!this._isEntering && this._defectOwners.truck.number)
      this._meterReadings.keep(this._enteredNumbers().truck);
  },

  /**
   * Notes the present plates of the checked vehicles before the driver's entries are applied. They are still the same
   * vehicles, but the back-end may have changed how their plates are written.
   */
  keepVehicles(): void {
    if (this._isEntering) return;
    this._isEntering = true;
    for (const [vehicleType, number] of Object.entries(this._enteredNumbers())) {
      const held = this._defectOwners[vehicleType];
      if (!number || !held.number) continue;
      held.number = number;
      if (held.report) held.report.number = number;
    }
  },

  /**
   * Whether the driver has to be asked about a new number. The waiting vehicles are loaded first, because the app may
   * have been killed since the last entry.
   */
  async hasChangedVehicle(): Promise<boolean> {
    await this._waiting.load().catch(ignoreError);
    return !!this.findChangedVehicle();
  },

  /**
   * Finds a vehicle that has defects and a new number. Only the driver knows whether they have corrected the number or
   * entered another vehicle.
   */
  findChangedVehicle(): ChangedVehicle | undefined {
    for (const [vehicleType, to] of Object.entries(this._enteredNumbers())) {
      const last = this._waiting.getLast(vehicleType);
      const from = this._defectOwners[vehicleType].number || last[0]?.number;
      if (!from || !to || isSamePlate(from, to)) continue;
      const changed = { vehicleType, from, to };
      if (this._isDistinct(changed)) continue;
      const elements = [this.data().getVehicleType(vehicleType), ...last.map(({ element }) => element)];
      if (elements.some((element) => element?.status().some((status) => !isRestored(status)))) return changed;
    }
    return undefined;
  },

  _isDistinct(changed: ChangedVehicle): boolean {
    return this._distinctPairs.some((pair) => isSamePair(pair, changed));
  },

  /**
   * Applies the driver's answer: the defects get the new number if the vehicle is the same. Otherwise they wait under
   * the old one.
   */
  settleChangedVehicle(isSame: boolean): void {
    const changed = this.findChangedVehicle();
    if (!changed) return;
    if (!isSame) {
      this._distinctPairs.push(changed);
      return;
    }
    const { vehicleType, to } = changed;
    for (const last of this._waiting.getLast(vehicleType)) last.number = to;
    // If the check has no vehicle of this type yet, its number stays empty. The waiting defects are added later and
    // need a new signature.
    const held = this._defectOwners[vehicleType];
    if (held.number) held.number = to;
    this._saveUnfinished();
  },

  /** Replaces the defects in the check by the defects of the entered vehicles. */
  followVehicles(): void {
    this.lacksMileage = false;
    for (const [vehicleType, number] of Object.entries(this._enteredNumbers())) {
      const held = this._defectOwners[vehicleType];
      const before = held.number;
      if (!isSamePlate(before, number)) {
        // An existing signature was given for other vehicles.
        this.resetSignature();
        this.resetCoSignature();
        if (before) this._setAside(vehicleType);
      }
      if (held.report && !isSamePlate(held.report.number, number)) this._dropReported(vehicleType);
      this._resumeWaiting({ [vehicleType]: number });
      held.number = number;
      // The driver may have cleared the field of the trailer by mistake, so the next number is still compared with the
      // last one.
      if (!number) continue;
      if (vehicleType === 'truck' && this._isDistinct({ vehicleType, from: before, to: number }))
        this._changeMeters(number);
      this._waiting.markLast(vehicleType, number);
    }
    if (!this.checkVehicleVisible('trailer')) this.addOrRemoveVehicleType('trailer', false, true);
    this._isEntering = false;
    this._saveUnfinished();
  },

  _changeMeters(number: string): void {
    const typed = this.mileage();
    this._meterReadings.changeTo(number);
    this.lacksMileage = !!typed && !this.mileage();
  },

  /** Whether anything was recorded in this check, even for vehicles that the driver has replaced since. */
  hasFoundDefects(): boolean {
    return this.checkResultListVisible() || this._waiting.hasDefects();
  },

  _setAside(vehicleType: string): void {
    this._makeCurrent();
    const element = this.data().getVehicleType(vehicleType);
    if (element)
      this._waiting.add({
        ...this._defectOwners[vehicleType],
        element,
        vehicleInfos: this.vehicleInfos(),
        lastOperatingHours: this.lastOperatingHours(),
      });
    this._removeElement(vehicleType);
    this._dropReported(vehicleType);
  },

  /**
   * Adds the waiting defects of the entered vehicles to the check.
   *
   * @param resumes if true, defects from unfinished checks are included
   * @returns true if there were any
   */
  _resumeWaiting(numbers: Record<string, string>, resumes?: boolean): boolean {
    const waiting = this._waiting.take(numbers, resumes);
    if (!waiting.length) return false;
    for (const vehicle of waiting) {
      const { element, number, report } = vehicle;
      const { name, status } = element;
      if (report && isSamePlate(report.number, number)) {
        this._defectOwners[name].report = report;
        if (name === 'truck') this._showVehicleInfos(vehicle);
      } else status.remove(isRestored);
      const checked = this.data().getVehicleType(name);
      if (checked) this._join(checked, status());
      else this.data().vehicleTypeList.push(element);
    }
    this._showRecorded();
    return waiting.some(({ element }) => element.status().length > 0);
  },

  /** Merges waiting defects into the check. The driver may have marked some of them again under another number. */
  _join({ status }: VehicleType, waiting: readonly VehicleCheckStatus[]): void {
    const present = new Map(status().map((each) => [nameDefect(each), each]));
    for (const recorded of waiting) {
      const same = present.get(nameDefect(recorded));
      if (!same || !isWorkedOn(same)) {
        if (same) status.remove(same);
        status.push(recorded);
      } else if (isWorkedOn(recorded)) copyMissingDetails(same, recorded);
    }
  },

  /** Removes damages of earlier checks, because they belong to the former vehicle. */
  _dropReported(vehicleType: string): void {
    this._makeCurrent();
    this.data().getVehicleType(vehicleType)?.status.remove(isRestored);
    this._defectOwners[vehicleType].report = undefined;
    if (vehicleType === 'truck') this._showVehicleInfos();
    this._showRecorded();
  },

  _showVehicleInfos({ vehicleInfos, lastOperatingHours = '' }: Partial<WaitingVehicle> = {}): void {
    this.vehicleInfos(vehicleInfos);
    this.lastOperatingHours(lastOperatingHours);
  },

  /** Discards the tree. The next read builds a new one that marks the current defects. */
  _showRecorded(): void {
    this.status = null;
    this.damageReport(this._elements().some(({ status }) => status().some(isRestored)));
  },
} satisfies ThisType<VehicleCheckVm>;
