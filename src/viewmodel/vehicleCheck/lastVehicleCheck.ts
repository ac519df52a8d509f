/*
 * The last check is written to the storage of the device as JSON and is later merged into a new
 * check. Loading first compares the digests of the check lists, and only a check that passes goes
 * on to restoreVehicleCheckFromDb. There the vehicle numbers decide what is taken over. The result
 * is true only if at least one damage was added, so false can also mean that a valid check had
 * nothing to add.
 */
import { toJSON } from 'knockout';
import { fromJSONObject } from '../../core/json';
import { ReportingLevel } from '../../device/reporting';
import { VehicleCheckResult } from '../../model/data/vehicleCheckResult';
import type { VehicleCheckVm } from '../vehicleCheckVm';
import { readStoredStatus } from './damageReport';
import type { VehicleInfos } from './earlierDamages';

const LAST_CHECK = 'lastVehicleCheck';

/** The data that is stored with a check in addition to its result. */
interface StoredCheck {
  settingsHashVehicle?: string;
  settingsHashTrailer?: string;
  vehicleInfo?: VehicleInfos;
}

/** Stores the last check of the device, and restores its damages. */
export const lastVehicleCheck = {
  /** Stores the check on the device. The digests later show whether the check lists have changed. */
  saveVehicleCheck(): Promise<void> {
    const { settingsHashVehicle, settingsHashTrailer } = this;
    const stored = {
      ...this.data(),
      vehicleInfo: this.vehicleInfos(),
      settingsHashVehicle,
      settingsHashTrailer,
    };
    // toJSON of Knockout unwraps the observables, which JSON.stringify alone would not do.
    return this.model.savePersistantData(LAST_CHECK, toJSON(stored));
  },

  /** Restores the last check of this device, unless the check lists have changed since. */
  async getLastVehicleCheckFromDb(): Promise<boolean> {
    const text = await this.model.loadPersistantData(LAST_CHECK);
    if (!text) return false;
    const stored: StoredCheck = JSON.parse(text);
    const [lists] = this.status;
    // A digest counts only if its vehicle type belongs to this check and has a list. A stored
    // check without that digest then counts as changed.
    const hasChanged = (vehicleType: string, before: string | undefined, now: string) =>
      this.vehicleTypeList().includes(vehicleType) &&
      lists?.entries.some(({ name }) => name === vehicleType) &&
      before !== now;
    if (
      hasChanged('truck', stored.settingsHashVehicle, this.settingsHashVehicle) ||
      hasChanged('trailer', stored.settingsHashTrailer, this.settingsHashTrailer)
    ) {
      this.reporting.report(
        ReportingLevel.NORMAL,
        'application',
        'viewmodel/vehicleCheckVm',
        'getLastVehicleCheckFromDb',
        'Last check vom DB could not be loaded: statusVehicleCheck was changed!',
      );
      // The stored check is removed, so the next start does not compare and report it again.
      await this.model.deletePersistantData(LAST_CHECK);
      return false;
    }
    return this.restoreVehicleCheckFromDb(stored);
  },

  restoreVehicleCheckFromDb(stored: StoredCheck): boolean {
    const { vehicleInfo } = stored;
    // The parsed text holds plain values, but the loop below calls vehicleTypeList and status as
    // functions.
    const check = fromJSONObject(stored, VehicleCheckResult);
    const vehicleNo = this.registration.getVehicleNo();
    // Operating hours are taken over only for the same lorry, and not if they are 0 or missing.
    if (vehicleNo && vehicleInfo?.vehicleNo === vehicleNo && vehicleInfo.operatingHours) {
      this.vehicleInfos(vehicleInfo);
      this.lastOperatingHours(String(vehicleInfo.operatingHours));
    }
    let isRestored = false;
    // An empty number is skipped below, or it would match a stored vehicle without a number.
    for (const number of [vehicleNo, this.registration.getTrailerNo()])
      for (const { name, vehicle, status } of check.vehicleTypeList())
        if (number && vehicle?.vehicleNo === number)
          if (this._defects.addMissing(name, status().map(readStoredStatus))) isRestored = true;
    if (isRestored) {
      this._defects.markReported();
      this.damageReport(true);
      this.restoredFromDb(true);
    }
    return isRestored;
  },
} satisfies ThisType<VehicleCheckVm>;
