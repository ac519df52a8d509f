import { moment } from '../../core/date';
import { fromJSONObject } from '../../core/json';
import type { UnfinishedVehicle } from '../../model/data/unfinishedCheck';
import { VehicleType } from '../../model/data/vehicleType';
import type { Model } from '../../model/model';
import type { Registration } from '../../model/registration/registration';
import { isSomebodyElse } from '../../model/registration/registrationItems';
import { isSamePlate } from '../../model/registration/vehicleNames';
import { isWorkedOn } from '../check/checkMarks';
import { nameDefect } from '../check/checkTree';
import type { VehicleInfos } from './earlierDamages';
import { UnfinishedStore } from './unfinishedStore';

/** A vehicle that is not being checked at the moment. Its defects wait until it is checked again. */
export interface WaitingVehicle extends UnfinishedVehicle<VehicleType> {
  /** True if the defects are from an earlier, unfinished check. Only `resumeUnfinished` adds them to this one. */
  isEarlier?: boolean;
  vehicleInfos?: VehicleInfos;
  lastOperatingHours?: string;
}

/** A vehicle with its defects, before the driver and the time are added. */
export type RecordedVehicle = Omit<WaitingVehicle, 'driver' | 'user' | 'time'>;

/** Whether the driver has found a defect, or has changed or removed a reported one. */
function hasWork({ element, report }: RecordedVehicle): boolean {
  const statuses = element.status();
  const names = statuses.map(nameDefect);
  return statuses.some(isWorkedOn) || !!report?.defects.some((name) => !names.includes(name));
}

/**
 * Restores a vehicle from an unfinished check. Former versions stored only one name, as `driver`: the number of the
 * driver or the name of the user.
 */
const revive = (stored: UnfinishedVehicle): WaitingVehicle => ({
  user: stored.driver,
  ...stored,
  element: fromJSONObject(stored.element, VehicleType),
  isEarlier: true,
});

/** Removes the fields that are needed only while the app runs. */
const toStored = ({ isEarlier, vehicleInfos, lastOperatingHours, ...stored }: WaitingVehicle) => stored;

/**
 * Vehicles with defects that wait until the vehicle is checked again. They are stored on the device, because the app
 * can be killed at any moment, and because the driver or a colleague can check other vehicles first.
 */
export class WaitingVehicles {
  private vehicles: WaitingVehicle[] = [];
  /** The vehicles as they were stored when the check began. */
  private earlier: UnfinishedVehicle[] = [];
  private loading?: Promise<void>;
  private changeCount = 0;
  private readonly store: UnfinishedStore;

  constructor(
    model: Model,
    private readonly registration: Registration,
  ) {
    this.store = new UnfinishedStore(model);
  }

  /** Loads the vehicles of unfinished checks. Call this before anything is stored, because storing replaces them. */
  load(): Promise<void> {
    this.loading ??= this.read().catch((error) => {
      this.loading = undefined;
      throw error;
    });
    return this.loading;
  }

  /** Adds a vehicle that the driver has replaced by another one in this check. */
  add(vehicle: RecordedVehicle): void {
    this.vehicles.push({ ...this.stamp(vehicle), ...vehicle });
  }

  /**
   * Removes and returns the vehicles that are checked now.
   *
   * @param numbers the entered numbers by vehicle type
   * @param resumes if true, vehicles from unfinished checks are included, unless somebody else has checked them
   */
  take(numbers: Record<string, string>, resumes = false): WaitingVehicle[] {
    const taken = this.vehicles.filter(
      (vehicle) =>
        vehicle.element.name in numbers &&
        vehicle.number &&
        isSamePlate(vehicle.number, numbers[vehicle.element.name]) &&
        (!vehicle.isEarlier || (resumes && this.isOwn(vehicle))),
    );
    this.vehicles = this.vehicles.filter((vehicle) => !taken.includes(vehicle));
    return taken;
  }

  /**
   * Returns the waiting defects of the vehicle that was entered last. Its number is compared with the next entered one,
   * even if the driver has cleared the field of the trailer in between, or if the app was killed.
   *
   * Defects that a colleague may have found in an earlier check are left out: the driver would be asked about a vehicle
   * that they do not know.
   */
  getLast(vehicleType: string): WaitingVehicle[] {
    return this.vehicles.filter(
      (vehicle) =>
        vehicle.isLast &&
        vehicle.element.name === vehicleType &&
        (vehicle.isEarlier ? !this.mayBeOfOther(vehicle) : this.isOwn(vehicle)),
    );
  }

  markLast(vehicleType: string, number: string): void {
    for (const vehicle of this.vehicles)
      if (vehicle.element.name === vehicleType) vehicle.isLast = isSamePlate(vehicle.number, number);
  }

  /** Whether the driver has replaced a vehicle in this check on which they had found defects. */
  hasDefects(): boolean {
    return this.vehicles.some(({ isEarlier, element }) => !isEarlier && element.status().length > 0);
  }

  /** Whether anything was stored since the check began. */
  hasStored(): boolean {
    return this.changeCount > 0;
  }

  /**
   * Stores the waiting vehicles and the vehicles in the check.
   *
   * @param keepsEntered see `UnfinishedStore`
   */
  async storeWithCheck(readHeld: () => RecordedVehicle[], keepsEntered: boolean): Promise<void> {
    const change = ++this.changeCount;
    await this.load();
    // One tap can cause several changes. Only the last one is stored, because it includes the others.
    if (change !== this.changeCount) return;
    // Reported damages are stored, too, because there may be no network after a restart.
    const held = readHeld().filter((vehicle) => vehicle.element.status().length > 0 || hasWork(vehicle));
    await this.store.save(
      [...held.map((vehicle) => this.stamp(vehicle)), ...this.getWorkedOn()],
      keepsEntered,
    );
  }

  /**
   * Deletes the defects in the check, because the driver has cancelled it. If somebody else may have found some of them
   * in an earlier, unfinished check, these defects wait again as before.
   *
   * If a user has found them, they only wait for this user. The device logs users off. So a person without a name who
   * continues is mostly this user, and does not want to see the cancelled defects again.
   */
  async storeAfterCancel(): Promise<void> {
    await this.load();
    // Whether the vehicle is already waiting: since the check began, or because the driver has replaced it by another
    // one.
    const isWaiting = ({ element, number, time }: WaitingVehicle) =>
      this.vehicles.some(
        (each) =>
          each.element.name === element.name &&
          isSamePlate(each.number, number) &&
          (!each.isEarlier || each.time === time),
      );
    for (const vehicle of this.earlier.map(revive))
      if (this.mayBeOfOther(vehicle) && !isWaiting(vehicle))
        this.vehicles.push(vehicle.driver ? vehicle : { ...vehicle, isOnlyForFinder: true });
    await this.storeWithoutCheck();
  }

  /**
   * Stores only the waiting vehicles, because the check is signed or cancelled.
   *
   * @param write see `UnfinishedStore`
   */
  storeWithoutCheck(write?: Parameters<UnfinishedStore['save']>[2]): Promise<void> {
    return this.store.save(this.getWorkedOn(), false, write);
  }

  /**
   * Returns the vehicles with changes by the driver. Other vehicles need not be stored, because the back-end will
   * report their damages again, and perhaps new ones.
   */
  private getWorkedOn(): UnfinishedVehicle<VehicleType>[] {
    return this.vehicles.filter(hasWork).map(toStored);
  }

  private async read(): Promise<void> {
    this.earlier = await this.store.load();
    this.vehicles.push(...this.earlier.map(revive));
  }

  private stamp({ number, report, element }: RecordedVehicle): UnfinishedVehicle<VehicleType> {
    return { ...this.getPerson(), time: moment().toISOString(), number, report, isLast: true, element };
  }

  private getPerson() {
    const { driver, user } = this.registration.getRegistration();
    return { driver: driver.driverNo, user: user.userName };
  }

  /** Whether the driver may continue with the defects. If nobody can tell who found them, they are shown to be safe. */
  private isOwn(vehicle: WaitingVehicle): boolean {
    return vehicle.isOnlyForFinder ? !this.mayBeOfOther(vehicle) : !isSomebodyElse(vehicle, this.getPerson());
  }

  /**
   * Whether the defects may have been found by somebody who is not registered now. False if nobody was registered then.
   */
  private mayBeOfOther(vehicle: WaitingVehicle): boolean {
    return !!(vehicle.driver || vehicle.user) && isSomebodyElse(vehicle, this.getPerson()) !== false;
  }
}
