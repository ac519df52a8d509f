import { ignoreError } from '../../core/ignoreError';
import type { CheckedElement } from '../checkVm';
import type { VehicleCheckVm } from '../vehicleCheckVm';
import type { RecordedVehicle } from './waitingVehicles';

/** A check that is not signed yet is on the device, beside what waits for other vehicles. */
export const unfinished = {
  /** Without delay: a phone can stop the app as soon as the camera opens. */
  _keepUnfinished(): void {
    this._waiting
      .storeWith(() => this._recordedVehicles(), this.useForUnregisteredVehicle())
      .catch(ignoreError);
  },

  _recordedVehicles(): RecordedVehicle[] {
    const entered = this._enteredNumbers();
    return this._wholeElements().map((element) => {
      const held = this._held[element.name];
      // While the driver enters others, the defects are still those of the vehicles before.
      const number = this._isEntering ? held?.number : entered[element.name];
      return { number, report: held?.report, element };
    });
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

  /** Takes over what was recorded for the same vehicles in earlier checks that were not signed. */
  async resumeUnfinished(): Promise<void> {
    this.isResumed = false;
    await this._waiting.load();
    this.isResumed = this._takeBack(this._enteredNumbers(), true);
  },

  /** The driver gives up what he has found on the vehicles of this check, and that he has entered others. */
  async forgetUnfinished(): Promise<void> {
    await this._waiting.storeGivenUp();
  },
} satisfies ThisType<VehicleCheckVm>;
