import { moment } from '../../core/date';
import { ignoreError } from '../../core/ignoreError';
import { fromJSONObject } from '../../core/json';
import type { CheckStatus } from '../../model/data/checkStatus';
import { VehicleCheckResult } from '../../model/data/vehicleCheckResult';
import { VehicleType } from '../../model/data/vehicleType';
import { isRestored } from '../check/checkMarks';
import { codeOf } from '../check/checkTree';
import type { VehicleCheckVm } from '../vehicleCheckVm';
import type { WaitingVehicle } from './changedVehicles';
import type { UnfinishedCheck } from './unfinishedStore';

/** In milliseconds. Taps that follow each other closely are stored together. */
const SHORT_PAUSE = 300;

/** Who comes back later has another departure before him. */
const LONGEST_PAUSE_IN_HOURS = 12;

/** Those that were checked, and those that waited. */
function readVehicles({ check, numbers, reportedNumbers, waiting = [] }: UnfinishedCheck): WaitingVehicle[] {
  const checked = fromJSONObject(check, VehicleCheckResult).vehicleTypeList();
  return [
    ...checked.map((element) => ({
      number: numbers[element.name],
      reportedNumber: reportedNumbers[element.name],
      element,
    })),
    ...waiting.map((vehicle) => ({ ...vehicle, element: fromJSONObject(vehicle.element, VehicleType) })),
  ];
}

const nameDefect = (status: CheckStatus) => `${status.value} ${codeOf(status)}`;

const toStored = ({ number, reportedNumber, element }: WaitingVehicle) => ({
  number,
  reportedNumber,
  element,
});

/** The device may end the app at any moment, also while a driver walks round his vehicle. */
export const unfinished = {
  _keepUnfinished(): void {
    clearTimeout(this._keeping);
    // A moment later another vehicle or driver may be registered.
    const [driver, numbers] = [this._registeredDriver(), this._checkedNumbers()];
    const store = () => this._storeUnfinished(driver, numbers).catch(ignoreError);
    this._keeping = setTimeout(store, SHORT_PAUSE);
  },

  async _storeUnfinished(driver: string, numbers: Record<string, string>): Promise<void> {
    // What is being edited comes back with its remark or photos, and then everything is stored.
    if (!this.saved) return;
    if (!this.hasFoundDefects()) return this._storeEarlier(driver);
    await this._unfinishedStore.save({
      time: moment().toISOString(),
      driver,
      numbers,
      reportedNumbers: this._reportedNumbers,
      check: this.data(),
      waiting: [...this._waitingVehicles, ...(this._earlierVehicles ?? [])].map(toStored),
    });
  },

  /** The driver may still come back to a vehicle whose check was broken off before this one. */
  async _storeEarlier(driver: string): Promise<void> {
    if (!this._earlierVehicles?.length) return this._unfinishedStore.delete();
    await this._unfinishedStore.save({
      time: moment().toISOString(),
      driver,
      numbers: {},
      reportedNumbers: {},
      check: new VehicleCheckResult(),
      waiting: this._earlierVehicles.map(toStored),
    });
  },

  _registeredDriver(): string {
    const { driver, user } = this.registration.getRegistration();
    return driver.driverNo || user.userName || driver.driverName1;
  },

  /** What the same driver recorded before the app was ended. */
  async _loadEarlier(): Promise<WaitingVehicle[]> {
    if (this.hasFoundDefects()) return [];
    const unfinished = await this._unfinishedStore.load();
    if (!unfinished) return [];
    const { time, driver = '' } = unfinished;
    const pause = moment().diff(time, 'hours', true);
    // The clock of the device may have been set back.
    const isPast = pause < 0 || pause >= LONGEST_PAUSE_IN_HOURS;
    return isPast || driver !== this._registeredDriver() ? [] : readVehicles(unfinished);
  },

  /** Takes over what was recorded for the same vehicles before the app was ended. */
  async resumeUnfinished(): Promise<void> {
    this.isResumed = false;
    const earlier = this._earlierVehicles ?? (await this._loadEarlier());
    this._earlierVehicles = earlier;
    const current = this._checkedNumbers();
    const isEntered = ({ number, element }: WaitingVehicle) => !!number && number === current[element.name];
    if (!earlier.some(isEntered)) return;
    this._earlierVehicles = [];
    this._waitingVehicles.push(...earlier.filter((vehicle) => !isEntered(vehicle)));
    for (const { element, reportedNumber } of earlier.filter(isEntered)) {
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

  async forgetUnfinished(): Promise<void> {
    clearTimeout(this._keeping);
    await this._storeEarlier(this._registeredDriver());
  },
} satisfies ThisType<VehicleCheckVm>;
