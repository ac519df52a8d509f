import { moment } from '../../core/date';
import { ignoreError } from '../../core/ignoreError';
import { fromJSONObject } from '../../core/json';
import { VehicleCheckResult } from '../../model/data/vehicleCheckResult';
import { isRestored } from '../check/checkMarks';
import type { VehicleCheckVm } from '../vehicleCheckVm';

/** In milliseconds. Taps that follow each other closely are stored together. */
const SHORT_PAUSE = 300;

/** Who comes back later has another departure before him. */
const LONGEST_PAUSE_IN_HOURS = 12;

/** The device may end the app at any moment, also while a driver walks round his vehicle. */
export const unfinished = {
  _keepUnfinished(): void {
    clearTimeout(this._keeping);
    this._keeping = setTimeout(() => this._storeUnfinished().catch(ignoreError), SHORT_PAUSE);
  },

  async _storeUnfinished(): Promise<void> {
    // What is being edited comes back with its remark or photos, and then everything is stored.
    if (!this.saved) return;
    if (!this.checkResultListVisible()) return this._unfinishedStore.delete();
    await this._unfinishedStore.save({
      time: moment().toISOString(),
      driver: this._registeredDriver(),
      numbers: this._checkedNumbers(),
      reportedNumbers: this._reportedNumbers,
      check: this.data(),
    });
  },

  _registeredDriver(): string {
    const { driver, user } = this.registration.getRegistration();
    return driver.driverNo || user.userName || driver.driverName1;
  },

  /** Takes over what the same driver recorded for the same vehicles before the app was ended. */
  async resumeUnfinished(): Promise<void> {
    this.isResumed = false;
    if (this.checkResultListVisible()) return;
    const unfinished = await this._unfinishedStore.load();
    if (!unfinished) return;
    const { time, driver = '', numbers, reportedNumbers, check } = unfinished;
    if (moment().diff(time, 'hours') >= LONGEST_PAUSE_IN_HOURS || driver !== this._registeredDriver()) return;
    const current = this._checkedNumbers();
    for (const { name, status } of fromJSONObject(check, VehicleCheckResult).vehicleTypeList()) {
      if (!current[name] || current[name] !== numbers[name]) continue;
      if (reportedNumbers[name]) this._reportedNumbers[name] = reportedNumbers[name];
      for (const recorded of status())
        if (this._restore(name, recorded)) {
          this.isResumed = true;
          if (isRestored(recorded)) this.damageReport(true);
        }
    }
  },

  async forgetUnfinished(): Promise<void> {
    clearTimeout(this._keeping);
    await this._unfinishedStore.delete();
  },
} satisfies ThisType<VehicleCheckVm>;
