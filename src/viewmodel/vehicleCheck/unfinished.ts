import { moment } from '../../core/date';
import { ignoreError } from '../../core/ignoreError';
import { fromJSONObject } from '../../core/json';
import type { CheckStatus } from '../../model/data/checkStatus';
import type { UnfinishedVehicle } from '../../model/data/unfinishedCheck';
import { VehicleType } from '../../model/data/vehicleType';
import { isSamePlate } from '../../model/registration/vehicleNames';
import { damageOf, isRestored } from '../check/checkMarks';
import { codeOf } from '../check/checkTree';
import type { VehicleCheckVm } from '../vehicleCheckVm';
import type { WaitingVehicle } from './changedVehicles';

/** In milliseconds. Taps that follow each other closely are stored together. */
const SHORT_PAUSE = 300;

const nameDefect = (status: CheckStatus) => `${status.value} ${codeOf(status)}`;

/** The driver has found the defect, or something has become of a reported one. */
const isWorkedOn = (status: CheckStatus): boolean =>
  !isRestored(status) || damageOf(status)() !== status.targetDamageStatus.damageStatus;

/**
 * The device may end the app at any moment, also while a driver walks round his vehicle. What he has found stays on the
 * device until the vehicle that has it is checked, also while he or a colleague checks others.
 */
export const unfinished = {
  _keepUnfinished(): void {
    clearTimeout(this._keeping);
    // A moment later another vehicle or driver may be registered.
    const [driver, numbers] = [this._registeredDriver(), this._checkedNumbers()];
    const store = () => this._storeUnfinished(driver, numbers).catch(ignoreError);
    this._keeping = setTimeout(store, SHORT_PAUSE);
  },

  async _storeUnfinished(driver: string, numbers: Record<string, string>): Promise<void> {
    await this._loadWaiting();
    // What is being edited comes back with its remark or photos, and then everything is stored.
    if (!this.saved) return;
    const time = moment().toISOString();
    const found = this._elements().filter(({ status }) => status().length > 0);
    const checked = found.map((element) => ({
      driver,
      time,
      number: numbers[element.name],
      reportedNumber: this._reportedNumbers[element.name],
      element,
    }));
    await this._unfinishedStore.save([...checked, ...this._whatWaits()]);
  },

  /** What the back-end has reported of other vehicles it tells again, and by then there may be more. */
  _whatWaits(): UnfinishedVehicle<VehicleType>[] {
    return this._waitingVehicles
      .filter(({ element }) => element.status().some(isWorkedOn))
      .map(({ driver, time, number, reportedNumber, element }) => ({
        driver,
        time,
        number,
        reportedNumber,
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
    for (const vehicle of await this._unfinishedStore.load())
      this._waitingVehicles.push({
        ...vehicle,
        element: fromJSONObject(vehicle.element, VehicleType),
        isEarlier: true,
      });
  },

  /** Takes over what was recorded for the same vehicles in earlier checks that were not signed. */
  async resumeUnfinished(): Promise<void> {
    this.isResumed = false;
    await this._loadWaiting();
    const current = this._checkedNumbers();
    // What was marked while nobody was registered may be anybody's.
    const drivers = ['', this._registeredDriver()];
    const isEntered = ({ isEarlier, driver, number, element }: WaitingVehicle) =>
      isEarlier && drivers.includes(driver) && !!number && isSamePlate(number, current[element.name]);
    const entered = this._waitingVehicles.filter(isEntered);
    this._waitingVehicles = this._waitingVehicles.filter((vehicle) => !isEntered(vehicle));
    for (const { element, reportedNumber } of entered) {
      const { name, status } = element;
      if (reportedNumber) this._reportedNumbers[name] = reportedNumber;
      // The driver may have marked some of it again before he put the number right.
      const marked = (this.data().getVehicleType(name)?.status() ?? []).map(nameDefect);
      for (const recorded of status())
        if (!marked.includes(nameDefect(recorded)) && this._restore(name, recorded)) {
          this.isResumed = true;
          if (isRestored(recorded)) this.damageReport(true);
        }
    }
  },

  /** The driver gives up what he has found on the vehicles of this check. */
  async forgetUnfinished(): Promise<void> {
    clearTimeout(this._keeping);
    await this._loadWaiting();
    await this._unfinishedStore.save(this._whatWaits());
  },
} satisfies ThisType<VehicleCheckVm>;
