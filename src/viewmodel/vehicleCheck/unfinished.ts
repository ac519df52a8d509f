import { ignoreError } from '../../core/ignoreError';
import type { CheckedElement } from '../checkVm';
import type { VehicleCheckVm } from '../vehicleCheckVm';
import type { RecordedVehicle } from './waitingVehicles';

/** An unfinished check is stored on the device, together with the waiting defects of other vehicles. */
export const unfinished = {
  /** Stores the check without delay, because a phone can kill the app as soon as the camera opens. */
  _saveUnfinished(): void {
    this._waiting
      .storeWith(() => this._recordedVehicles(), this.useForUnregisteredVehicle())
      .catch(ignoreError);
  },

  _recordedVehicles(): RecordedVehicle[] {
    const entered = this._enteredNumbers();
    return this._wholeElements().map((element) => {
      const held = this._defectOwners[element.name];
      // While the driver enters other vehicles, the defects still belong to the former ones.
      const number = this._isEntering ? held?.number : entered[element.name];
      return { number, report: held?.report, element };
    });
  },

  /** Returns all elements, including the status that was removed for editing. */
  _wholeElements(): CheckedElement[] {
    return this._elements().map((element) => {
      if (element !== this._editedElement) return element;
      const whole = element.clone();
      whole.status.push(this.currentStatus());
      return whole;
    });
  },

  /** Adds the defects that were found on the same vehicles in earlier, unfinished checks. */
  async resumeUnfinished(): Promise<void> {
    this.isResumed = false;
    await this._waiting.load();
    this.isResumed = this._resumeWaiting(this._enteredNumbers(), true);
  },

  /**
   * Deletes the defects of this check and the entered vehicles from the device, because the driver has cancelled the
   * check.
   */
  async forgetUnfinished(): Promise<void> {
    await this._waiting.storeGivenUp();
  },
} satisfies ThisType<VehicleCheckVm>;
