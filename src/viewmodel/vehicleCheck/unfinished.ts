import { toJSON } from 'knockout';
import { moment } from '../../core/date';
import { ignoreError } from '../../core/ignoreError';
import { fromJSONObject } from '../../core/json';
import { VehicleCheckResult } from '../../model/data/vehicleCheckResult';
import type { VehicleCheckVm } from '../vehicleCheckVm';
import { isRestored } from './checkMarks';

const UNFINISHED_CHECK = 'unfinishedVehicleCheck';

/** In milliseconds. Taps that follow each other closely are stored together. */
const SHORT_PAUSE = 300;

/** Who comes back later has another departure before him. */
const LONGEST_PAUSE_IN_HOURS = 12;

interface UnfinishedCheck {
  time: string;
  /** Of the checked vehicles, by vehicle type. */
  numbers: Record<string, string>;
  reportedNumbers: Record<string, string>;
  check: object;
}

/** The device may end the app at any moment, also while a driver walks round his vehicle. */
export const unfinished = {
  _keepUnfinished(): void {
    clearTimeout(this._keeping);
    this._keeping = setTimeout(() => this._storeUnfinished().catch(ignoreError), SHORT_PAUSE);
  },

  async _storeUnfinished(): Promise<void> {
    // What is being edited comes back with its remark or photos, and then everything is stored.
    if (!this.saved) return;
    if (!this.checkResultListVisible()) return this.model.deletePersistantData(UNFINISHED_CHECK);
    const stored = {
      time: moment().toISOString(),
      numbers: this._checkedNumbers(),
      reportedNumbers: this._reportedNumbers,
      check: this.data(),
    };
    await this.model.savePersistantData(UNFINISHED_CHECK, toJSON(stored));
  },

  /** Takes over what was recorded for the same vehicles before the app was ended. */
  async resumeUnfinished(): Promise<void> {
    if (this.checkResultListVisible()) return;
    const text = await this.model.loadPersistantData(UNFINISHED_CHECK);
    if (!text) return;
    const { time, numbers, reportedNumbers, check }: UnfinishedCheck = JSON.parse(text);
    if (moment().diff(time, 'hours') >= LONGEST_PAUSE_IN_HOURS) return;
    const current = this._checkedNumbers();
    for (const { name, status } of fromJSONObject(check, VehicleCheckResult).vehicleTypeList()) {
      if (!current[name] || current[name] !== numbers[name]) continue;
      if (reportedNumbers[name]) this._reportedNumbers[name] = reportedNumbers[name];
      for (const recorded of status())
        if (this._restore(name, recorded) && isRestored(recorded)) this.damageReport(true);
    }
  },

  async forgetUnfinished(): Promise<void> {
    clearTimeout(this._keeping);
    await this.model.deletePersistantData(UNFINISHED_CHECK);
  },
} satisfies ThisType<VehicleCheckVm>;
