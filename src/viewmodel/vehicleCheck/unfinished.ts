import { moment } from '../../core/date';
import { ignoreError } from '../../core/ignoreError';
import { fromJSONObject } from '../../core/json';
import type { UnfinishedVehicle } from '../../model/data/unfinishedCheck';
import { VehicleType } from '../../model/data/vehicleType';
import { isSamePlate } from '../../model/registration/vehicleNames';
import { isWorkedOn } from '../check/checkMarks';
import { nameDefect } from '../check/checkTree';
import type { CheckedElement } from '../checkVm';
import type { VehicleCheckVm } from '../vehicleCheckVm';

/** The driver has found something, or has changed or taken back what was reported. */
function hasWork({ element, report }: Pick<UnfinishedVehicle<VehicleType>, 'element' | 'report'>): boolean {
  const statuses = element.status();
  const names = statuses.map(nameDefect);
  return statuses.some(isWorkedOn) || !!report?.defects.some((name) => !names.includes(name));
}

/**
 * The device may end the app at any moment, also while a driver walks round his vehicle. What he has found stays on the
 * device until the vehicle that has it is checked, also while he or a colleague checks others.
 */
export const unfinished = {
  /** Without delay: a phone can stop the app as soon as the camera opens. */
  _keepUnfinished(): void {
    this._storeUnfinished().catch(ignoreError);
  },

  async _storeUnfinished(): Promise<void> {
    const change = ++this._changes;
    // A tap can change several things. The last one stores them all.
    await this._loadWaiting();
    if (change !== this._changes) return;
    const [driver, time] = [this._registeredDriver(), moment().toISOString()];
    // While the driver enters others, the defects are still those of the vehicles before.
    const numbers = this._isFollowing ? this._checkedNumbers() : this._recordedNumbers;
    const checked = this._wholeElements().map((element) => ({
      driver,
      time,
      number: numbers[element.name],
      report: this._reports[element.name],
      isLast: true,
      element,
    }));
    const found = checked.filter((vehicle) => vehicle.element.status().length > 0 || hasWork(vehicle));
    await this._unfinishedStore.save([...found, ...this._whatWaits()]);
  },

  /** A status that is being edited is among the others, as it was before. */
  _wholeElements(): CheckedElement[] {
    return this._elements().map((element) => {
      if (element !== this._takenFrom) return element;
      const whole = element.clone();
      whole.status.push(this.currentStatus());
      return whole;
    });
  },

  /** What the back-end has reported of other vehicles it tells again, and by then there may be more. */
  _whatWaits(): UnfinishedVehicle<VehicleType>[] {
    return this._waitingVehicles.filter(hasWork).map(({ driver, time, number, report, isLast, element }) => ({
      driver,
      time,
      number,
      report,
      isLast,
      element,
    }));
  },

  _registeredDriver(): string {
    const { driver, user } = this.registration.getRegistration();
    return driver.driverNo || user.userName || driver.driverName1;
  },

  /** Whoever stores something has to know first what waits on the device. */
  _loadWaiting(): Promise<void> {
    this._loading ??= this._readWaiting().catch((error) => {
      this._loading = undefined;
      throw error;
    });
    return this._loading;
  },

  async _readWaiting(): Promise<void> {
    for (const vehicle of await this._unfinishedStore.load()) {
      const element = fromJSONObject(vehicle.element, VehicleType);
      this._waitingVehicles.push({ ...vehicle, element, isEarlier: true });
    }
  },

  /** What was marked while nobody was registered may be anybody's. */
  _isOwn({ driver }: UnfinishedVehicle): boolean {
    return !driver || driver === this._registeredDriver();
  },

  /** Takes over what was recorded for the same vehicles in earlier checks that were not signed. */
  async resumeUnfinished(): Promise<void> {
    this.isResumed = false;
    await this._loadWaiting();
    const current = this._checkedNumbers();
    this.isResumed = this._takeBack(
      (waiting) =>
        !!waiting.number &&
        isSamePlate(waiting.number, current[waiting.element.name]) &&
        this._isOwn(waiting),
    );
  },

  /** The driver gives up what he has found on the vehicles of this check. */
  async forgetUnfinished(): Promise<void> {
    await this._loadWaiting();
    await this._unfinishedStore.save(this._whatWaits());
  },
} satisfies ThisType<VehicleCheckVm>;
