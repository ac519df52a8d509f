import { moment } from '../../core/date';
import { fromJSONObject } from '../../core/json';
import type { UnfinishedVehicle } from '../../model/data/unfinishedCheck';
import { VehicleType } from '../../model/data/vehicleType';
import type { Model } from '../../model/model';
import { isSomebodyElse } from '../../model/registration/items';
import type { Registration } from '../../model/registration/registration';
import { isSamePlate } from '../../model/registration/vehicleNames';
import { isWorkedOn } from '../check/checkMarks';
import { nameDefect } from '../check/checkTree';
import type { VehicleInfos } from './restoring';
import { UnfinishedStore } from './unfinishedStore';

/** What was recorded for a vehicle that is not checked at the moment. */
export interface WaitingVehicle extends UnfinishedVehicle<VehicleType> {
  /** In another check: the driver has not told it apart from those of this one. */
  isEarlier?: boolean;
  vehicleInfos?: VehicleInfos;
  lastOperatingHours?: string;
}

/** The same, before it is known who has recorded it, and when. */
export type RecordedVehicle = Omit<WaitingVehicle, 'driver' | 'user' | 'time'>;

/** The driver has found something, or has changed or taken back what was reported. */
function hasWork({ element, report }: RecordedVehicle): boolean {
  const statuses = element.status();
  const names = statuses.map(nameDefect);
  return statuses.some(isWorkedOn) || !!report?.defects.some((name) => !names.includes(name));
}

/** What an earlier check has left. Former versions stored only one name, of a driver or of a user. */
const revive = (stored: UnfinishedVehicle): WaitingVehicle => ({
  user: stored.driver,
  ...stored,
  element: fromJSONObject(stored.element, VehicleType),
  isEarlier: true,
});

/** The rest only counts while the app runs. */
const toStored = ({ isEarlier, vehicleInfos, lastOperatingHours, ...stored }: WaitingVehicle) => stored;

/**
 * The device may end the app at any moment, also while a driver walks round his vehicle. What he has found stays on the
 * device until the vehicle that has it is checked, also while he or a colleague checks others.
 */
export class WaitingVehicles {
  private vehicles: WaitingVehicle[] = [];
  /** As they were stored when the check began. */
  private earlier: UnfinishedVehicle[] = [];
  private loading?: Promise<void>;
  /** How often there was something to store. */
  private changes = 0;
  private readonly store: UnfinishedStore;

  constructor(
    model: Model,
    private readonly registration: Registration,
  ) {
    this.store = new UnfinishedStore(model);
  }

  /** Adds those of earlier checks. What is stored before that replaces them. */
  load(): Promise<void> {
    this.loading ??= this.read().catch((error) => {
      this.loading = undefined;
      throw error;
    });
    return this.loading;
  }

  /** The driver has gone on to another vehicle. */
  add(vehicle: RecordedVehicle): void {
    this.vehicles.push({ ...this.stamp(vehicle), ...vehicle });
  }

  /**
   * Gives those that are checked now. They do not wait any more.
   *
   * @param numbers by vehicle type
   * @param resumes includes what the driver has found in earlier checks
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

  /** What waits for the last vehicle: the field of a trailer may be empty, or the app has ended. */
  getLast(vehicleType: string): WaitingVehicle[] {
    return this.vehicles.filter(
      (vehicle) => vehicle.isLast && vehicle.element.name === vehicleType && this.isOwn(vehicle),
    );
  }

  markLast(vehicleType: string, number: string): void {
    for (const vehicle of this.vehicles)
      if (vehicle.element.name === vehicleType) vehicle.isLast = isSamePlate(vehicle.number, number);
  }

  /** Something was recorded for them in this check. */
  hasDefects(): boolean {
    return this.vehicles.some(({ isEarlier, element }) => !isEarlier && element.status().length > 0);
  }

  /**
   * Stores them with what the check holds.
   *
   * @param keepsEntered see `UnfinishedStore`
   */
  async storeWith(readHeld: () => RecordedVehicle[], keepsEntered: boolean): Promise<void> {
    const change = ++this.changes;
    await this.load();
    // A tap can change several things. The last one stores them all.
    if (change !== this.changes) return;
    // After a kill there may be no network to ask what was reported of these.
    const held = readHeld().filter((vehicle) => vehicle.element.status().length > 0 || hasWork(vehicle));
    await this.store.save(
      [...held.map((vehicle) => this.stamp(vehicle)), ...this.getWorkedOn()],
      keepsEntered,
    );
  }

  /**
   * The driver gives up what the check holds. What another number has found goes on waiting as it was. Users are logged off
   * by the device: whoever goes on unnamed with what they have found is mostly the same one.
   */
  async storeGivenUp(): Promise<void> {
    await this.load();
    const isOfOther = (vehicle: WaitingVehicle) =>
      !!vehicle.driver && isSomebodyElse(vehicle, this.getPerson()) !== false;
    // Since the check began, or again since the driver has gone on to another vehicle.
    const isWaiting = ({ element, number, time }: WaitingVehicle) =>
      this.vehicles.some(
        (each) =>
          each.element.name === element.name &&
          isSamePlate(each.number, number) &&
          (!each.isEarlier || each.time === time),
      );
    const earlier = this.earlier.map(revive);
    this.vehicles.push(...earlier.filter((vehicle) => isOfOther(vehicle) && !isWaiting(vehicle)));
    await this.storeAlone();
  }

  /**
   * Stores them without what the check holds: that is signed, or given up.
   *
   * @param write see `UnfinishedStore`
   */
  storeAlone(write?: Parameters<UnfinishedStore['save']>[2]): Promise<void> {
    return this.store.save(this.getWorkedOn(), false, write);
  }

  /** What the back-end has reported of the others it tells again, and by then there may be more. */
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

  private isOwn(vehicle: WaitingVehicle): boolean {
    return !isSomebodyElse(vehicle, this.getPerson());
  }
}
