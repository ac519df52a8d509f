import { ignoreError } from '../../core/ignoreError';
import type { UnfinishedVehicle } from '../../model/data/unfinishedCheck';
import type { VehicleCheckStatus } from '../../model/data/vehicleCheckStatus';
import type { VehicleType } from '../../model/data/vehicleType';
import { isSamePlate } from '../../model/registration/vehicleNames';
import { isRestored, isWorkedOn, markStatus } from '../check/checkMarks';
import { findPlace, nameDefect } from '../check/checkTree';
import { copyMissingDetails } from '../check/removedDefects';
import type { VehicleCheckVm } from '../vehicleCheckVm';
import type { RecordedVehicle, WaitingVehicle, WaitingVehicles } from './waitingVehicles';

/** A vehicle, a trailer or a loading unit whose number has changed since defects were found on it. */
export interface ChangedVehicle {
  vehicleType: string;
  from: string;
  to: string;
}

/** The members of `VehicleCheckVm` that `VehicleDefects` uses. */
type Check = Pick<
  VehicleCheckVm,
  | 'data'
  | 'vehicleInfos'
  | 'lastOperatingHours'
  | 'useForUnregisteredVehicle'
  | '_enteredNumbers'
  | '_areas'
  | '_current'
  | '_showRecorded'
>;

const isSamePair = (pair: ChangedVehicle, { vehicleType, from, to }: ChangedVehicle): boolean =>
  pair.vehicleType === vehicleType &&
  [pair.from, pair.to].every((number) => isSamePlate(number, from) || isSamePlate(number, to));

/** Merges waiting defects into the check. The driver may have marked some of them again under another number. */
function merge({ status }: VehicleType, waiting: readonly VehicleCheckStatus[]): void {
  const present = new Map(status().map((each) => [nameDefect(each), each]));
  for (const recorded of waiting) {
    const same = present.get(nameDefect(recorded));
    if (!same || !isWorkedOn(same)) {
      if (same) status.remove(same);
      status.push(recorded);
    } else if (isWorkedOn(recorded)) copyMissingDetails(same, recorded);
  }
}

/**
 * Keeps defects with their vehicles. The check contains the defects of the entered vehicles. If the driver enters other
 * vehicles, the defects of the former ones wait until their vehicle is entered again.
 */
export class VehicleDefects {
  /** The vehicles whose defects are in the check, by vehicle type. The number is empty if there is no vehicle. */
  private readonly owners: Record<string, Pick<UnfinishedVehicle, 'number' | 'report'>> = {
    truck: { number: '' },
    trailer: { number: '' },
    loadingUnit: { number: '' },
  };
  /** True from `keepVehicles` to `followVehicles`. Meanwhile, the check has the defects of the former vehicles. */
  private isEntering = false;
  /** Pairs of numbers that the driver has confirmed to be two different vehicles. */
  private readonly distinctPairs: ChangedVehicle[] = [];

  constructor(
    private readonly check: Check,
    private readonly waiting: WaitingVehicles,
  ) {}

  /** Stores the defects without delay, because a phone can kill the app as soon as the camera opens. */
  save(): void {
    this.waiting
      .storeWithCheck(() => this.getRecorded(), this.check.useForUnregisteredVehicle())
      .catch(ignoreError);
  }

  /** Whether the driver has entered a vehicle of this type, and the check has its defects. */
  hasVehicle(vehicleType: string): boolean {
    return !this.isEntering && !!this.owners[vehicleType].number;
  }

  /**
   * Updates the numbers of the vehicles in the check before the driver's new entries are applied. The back-end may have
   * changed how the plates of these vehicles are written.
   */
  keepVehicles(): void {
    if (this.isEntering) return;
    this.isEntering = true;
    for (const [vehicleType, number] of this.getEntered()) {
      const owner = this.owners[vehicleType];
      if (!number || !owner.number) continue;
      owner.number = number;
      if (owner.report) owner.report.number = number;
    }
  }

  /**
   * Finds a vehicle that has defects and a new number. Only the driver knows whether they have corrected the number or
   * entered another vehicle.
   */
  findChangedVehicle(): ChangedVehicle | undefined {
    for (const [vehicleType, to] of this.getEntered()) {
      const last = this.waiting.getLast(vehicleType);
      const from = this.owners[vehicleType].number || last[0]?.number;
      if (!from || !to || isSamePlate(from, to)) continue;
      const changed = { vehicleType, from, to };
      if (this.isDistinct(changed)) continue;
      const elements = [this.getElement(vehicleType), ...last.map(({ element }) => element)];
      if (elements.some((element) => element?.status().some((status) => !isRestored(status)))) return changed;
    }
    return undefined;
  }

  /** Whether the driver has confirmed that these are two vehicles. False if the new number is empty. */
  isDistinct(changed: ChangedVehicle): boolean {
    return !!changed.to && this.distinctPairs.some((pair) => isSamePair(pair, changed));
  }

  /**
   * Applies the driver's answer: the defects get the new number if the vehicle is the same. Otherwise they wait under
   * the old one.
   */
  settleChangedVehicle(isSame: boolean): void {
    const changed = this.findChangedVehicle();
    if (!changed) return;
    if (!isSame) {
      this.distinctPairs.push(changed);
      return;
    }
    const { vehicleType, to } = changed;
    for (const last of this.waiting.getLast(vehicleType)) last.number = to;
    // If the check has no vehicle of this type yet, `owner.number` stays empty. So `followVehicles` treats the vehicle
    // as a new one: it adds the waiting defects, and the driver has to sign again.
    const owner = this.owners[vehicleType];
    if (owner.number) owner.number = to;
    this.save();
  }

  /**
   * Replaces the defects in the check by the defects of the entered vehicles.
   *
   * @returns the vehicles that have changed
   */
  followVehicles(): ChangedVehicle[] {
    const changed: ChangedVehicle[] = [];
    for (const [vehicleType, number] of this.getEntered()) {
      const owner = this.owners[vehicleType];
      if (!isSamePlate(owner.number, number)) {
        changed.push({ vehicleType, from: owner.number, to: number });
        if (owner.number) this.setAside(vehicleType);
      }
      if (owner.report && !isSamePlate(owner.report.number, number)) this.dropReported(vehicleType);
      this.resumeWaiting({ [vehicleType]: number });
      owner.number = number;
      // The driver may have cleared the field of the trailer by mistake, so the next number is still compared with the
      // last one.
      if (number) this.waiting.markLast(vehicleType, number);
    }
    this.isEntering = false;
    this.save();
    return changed;
  }

  /**
   * Adds the defects that were found on the same vehicles in earlier, unfinished checks.
   *
   * @returns true if there were any
   */
  async resumeUnfinished(): Promise<boolean> {
    await this.waiting.load();
    return this.resumeWaiting(this.check._enteredNumbers(), true);
  }

  /** Whether the check has the latest reports of all entered vehicles. */
  isReported(): boolean {
    return this.getEntered().every(([type, number]) => !number || this.isUpToDate(type, number));
  }

  /**
   * Applies the latest report, except for damages that the driver has changed or removed.
   *
   * @returns true if damages were added to the check
   */
  applyReport(vehicleType: string, number: string, damages: readonly VehicleCheckStatus[]): boolean {
    if (this.isUpToDate(vehicleType, number)) return false;
    const owner = this.owners[vehicleType];
    const known = owner.report && isSamePlate(owner.report.number, number) ? owner.report.defects : [];
    // Damages without an item in the check list are left out. They would look as if the driver had removed them.
    const listed = damages.filter((damage) => findPlace(this.check._areas(vehicleType), damage));
    owner.report = { number, defects: listed.map(nameDefect) };
    this.check._current.clear();
    const element = this.getElement(vehicleType);
    const marked = element?.status().map(nameDefect) ?? [];
    const takenBack = known.filter((name) => !marked.includes(name));
    if (element?.status.remove((status) => !isWorkedOn(status)).length) this.check._showRecorded();
    return this.addMissing(
      vehicleType,
      listed.filter((damage) => !takenBack.includes(nameDefect(damage))),
    );
  }

  /** Marks the entered vehicles as reported, because their damages were restored from the last check of this device. */
  markReported(): void {
    for (const [vehicleType, number] of this.getEntered())
      this.owners[vehicleType].report = { number, defects: [] };
  }

  forgetReports(): void {
    for (const owner of Object.values(this.owners)) owner.report = undefined;
  }

  /**
   * Adds the statuses that the check does not have yet, if the check list of the vehicle type has their items.
   *
   * @returns true if any were added
   */
  addMissing(vehicleType: string, statuses: readonly VehicleCheckStatus[]): boolean {
    const marked = this.getElement(vehicleType)?.status().map(nameDefect);
    const missing = statuses.filter((status) => !marked?.includes(nameDefect(status)));
    return missing.filter((status) => this.add(vehicleType, status)).length > 0;
  }

  private add(vehicleType: string, status: VehicleCheckStatus): boolean {
    const place = findPlace(this.check._areas(vehicleType), status);
    if (!place) return false;
    this.check.data().createNewVehicleType(vehicleType).status.push(status);
    markStatus(place, status);
    this.check._current.change(status);
    this.save();
    return true;
  }

  private getEntered(): [vehicleType: string, number: string][] {
    return Object.entries(this.check._enteredNumbers());
  }

  private getElement(vehicleType: string): VehicleType | undefined {
    return this.check.data().getVehicleType(vehicleType);
  }

  private isUpToDate(vehicleType: string, number: string): boolean {
    const { report } = this.owners[vehicleType];
    return !!report && !report.isOutdated && isSamePlate(report.number, number);
  }

  private getRecorded(): RecordedVehicle[] {
    const entered = this.check._enteredNumbers();
    return this.check._current.completeElements(this.check.data().vehicleTypeList()).map((element) => {
      const owner = this.owners[element.name];
      // While the driver enters other vehicles, the defects still belong to the former ones.
      const number = this.isEntering ? owner?.number : entered[element.name];
      return { number, report: owner?.report, element };
    });
  }

  private setAside(vehicleType: string): void {
    this.check._current.clear();
    const element = this.getElement(vehicleType);
    if (element)
      this.waiting.add({
        ...this.owners[vehicleType],
        element,
        vehicleInfos: this.check.vehicleInfos(),
        lastOperatingHours: this.check.lastOperatingHours(),
      });
    this.check.data().removeVehicleType(vehicleType);
    this.dropReported(vehicleType);
  }

  /**
   * Adds the waiting defects of the entered vehicles to the check.
   *
   * @param resumes if true, defects from unfinished checks are included
   * @returns true if there were any
   */
  private resumeWaiting(numbers: Record<string, string>, resumes?: boolean): boolean {
    const waiting = this.waiting.take(numbers, resumes);
    if (!waiting.length) return false;
    for (const vehicle of waiting) {
      const { element, number, report } = vehicle;
      const { name, status } = element;
      if (report && isSamePlate(report.number, number)) {
        this.owners[name].report = report;
        if (name === 'truck') this.showVehicleInfos(vehicle);
      } else status.remove(isRestored);
      const checked = this.getElement(name);
      if (checked) merge(checked, status());
      else this.check.data().vehicleTypeList.push(element);
    }
    this.check._showRecorded();
    return waiting.some(({ element }) => element.status().length > 0);
  }

  /** Removes damages of earlier checks, because they belong to the former vehicle. */
  private dropReported(vehicleType: string): void {
    this.check._current.clear();
    this.getElement(vehicleType)?.status.remove(isRestored);
    this.owners[vehicleType].report = undefined;
    if (vehicleType === 'truck') this.showVehicleInfos();
    this.check._showRecorded();
  }

  private showVehicleInfos({ vehicleInfos, lastOperatingHours = '' }: Partial<WaitingVehicle> = {}): void {
    this.check.vehicleInfos(vehicleInfos);
    this.check.lastOperatingHours(lastOperatingHours);
  }
}
