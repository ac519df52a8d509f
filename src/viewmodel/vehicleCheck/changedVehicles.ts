import { ignoreError } from '../../core/ignoreError';
import type { VehicleCheckVm } from '../vehicleCheckVm';
import type { ChangedVehicle } from './vehicleDefects';

/**
 * From the check list, the driver can go back and enter other vehicles, or none. The steps are:
 *
 * 1. `keepReadings`: the page of the vehicle opens.
 * 2. `keepVehicles`: new entries are about to be applied. The check still has the defects of the former vehicles.
 * 3. `hasChangedVehicle`, `settleChangedVehicle`: the driver is asked whether a new number belongs to the same vehicle.
 * 4. `followVehicles`: the check gets the defects of the entered vehicles.
 * 5. `resumeUnfinished`: the defects that earlier, unfinished checks have found on these vehicles are added.
 */
export const changedVehicles = {
  /** Remembers the mileage and the operating hours of the entered lorry. */
  keepReadings(): void {
    // On the first visit, there is no lorry yet. If the driver returns before their last entries were applied, nothing
    // has to be remembered again.
    if (this._defects.hasVehicle('truck')) this._meterReadings.keep(this._enteredNumbers().truck);
  },

  keepVehicles(): void {
    this._defects.keepVehicles();
  },

  /**
   * Whether the driver has to be asked about a new number. The waiting vehicles are loaded first, because the app may
   * have been killed since the last entry.
   */
  async hasChangedVehicle(): Promise<boolean> {
    await this._waiting.load().catch(ignoreError);
    return !!this.findChangedVehicle();
  },

  findChangedVehicle(): ChangedVehicle | undefined {
    return this._defects.findChangedVehicle();
  },

  settleChangedVehicle(isSame: boolean): void {
    this._defects.settleChangedVehicle(isSame);
  },

  followVehicles(): void {
    const changed = this._defects.followVehicles();
    if (changed.length) {
      // An existing signature was given for other vehicles.
      this.resetSignature();
      this.resetCoSignature();
    }
    const typed = this.mileage();
    for (const vehicle of changed)
      if (vehicle.vehicleType === 'truck' && this._defects.isDistinct(vehicle))
        this._meterReadings.changeTo(vehicle.to);
    this.lacksMileage = !!typed && !this.mileage();
    if (!this.checkVehicleVisible('trailer')) this.addOrRemoveVehicleType('trailer', false, true);
  },

  async resumeUnfinished(): Promise<void> {
    this.isResumed = false;
    this.isResumed = await this._defects.resumeUnfinished();
  },

  /**
   * Deletes what is stored of this check, because the driver has cancelled it: its defects and the plates of the
   * entered vehicles. If they cancel it on its first page, the data of an earlier, unfinished check stay as they are.
   */
  async forgetUnfinished(): Promise<void> {
    if (this._waiting.hasStored() || this.hasFoundDefects() || this.useForUnregisteredVehicle())
      await this._waiting.storeAfterCancel();
  },

  /** Whether anything was recorded in this check, even for vehicles that the driver has replaced since. */
  hasFoundDefects(): boolean {
    return this.checkResultListVisible() || this._waiting.hasDefects();
  },
} satisfies ThisType<VehicleCheckVm>;
