import { isTruthy, keep } from '../../core/fields';
import { ignoreError } from '../../core/ignoreError';
import { readMeter } from '../../core/numbers';
import type { MasterDataEntry } from '../../masterData/mdArrayManager';
import { LoadingUnit } from '../../model/data/loadingUnit';
import type { Vehicle } from '../../model/data/vehicle';
import { RegistrationType } from '../../model/utils/appConstants';
import type { mapVehicleMasterDataFleetData } from '../../model/webservice/task/registrationAnswer';
import type { CheckedElement, CheckVm } from '../checkVm';

const METRES_PER_KILOMETRE = 1000;

/** The default type of a loading unit. */
export const SWAP_BODY = 'SWAP_BODY';

/** The fields of a vehicle in the master data that a check reads. */
export interface VehicleEntry extends MasterDataEntry {
  No?: string;
  RegistrationNo?: string;
  /** The sub type, which names the vehicle's check list. */
  Type?: string;
  /** "TRUCK" or "TRAILER". */
  Group?: string;
  Fleets?: Parameters<typeof mapVehicleMasterDataFleetData>[0];
}

/** Returns the selected entry. If the driver has typed a number instead, it returns an entry with this number. */
export const toEntry = (selected: VehicleEntry | string): VehicleEntry =>
  typeof selected === 'string' ? { No: selected } : selected;

/** The checked vehicles or loading unit, and the mileage. */
export const checkedVehicle = {
  _isChecked(objectType: string): boolean {
    const { trailerNo, trailerRegNo } = this.baseVm.registration;
    if (objectType === 'truck') return this._isDepartureCheck();
    if (objectType === 'trailer') return this._isDepartureCheck() && !!(trailerNo() || trailerRegNo());
    if (objectType === 'loadingUnit')
      return this._checkType() === 'LOADING_CHECK' && !!this.loadingUnitNumber();
    return objectType === 'device' && this._checkType() === 'DEVICE';
  },

  setVehicleType(objectType: string): void {
    this._objectType(objectType);
  },

  getRegisteredVehicle(): Vehicle {
    return this.registration.getVehicle();
  },

  /** Stores the checked vehicle or loading unit in the current element. */
  setCurrentVehicleTypeObject(): void {
    this._setSubject(this._currentElement() as CheckedElement);
  },

  _setSubject(element: CheckedElement): void {
    if (element.name === 'truck' || element.name === 'trailer')
      element.vehicle = this._vehicles()[element.name] ?? null;
    else if (element.name === 'loadingUnit')
      element.loadingUnit = Object.assign(new LoadingUnit(), {
        equipmentId: this.loadingUnitNumber(),
        truckType: this.loadingUnitTruckType() || SWAP_BODY,
      });
  },

  /** Applies the vehicle and the trailer that the driver has entered. Resolves when the device has stored them. */
  async saveVehicleData(): Promise<void> {
    const { registration } = this.baseVm;
    registration.dropOffers();
    const selected = registration.selectedVehicle();
    const isTrailerChanged = await this._applyTrailer();
    const isVehicleChanged = !!selected && this._copySelectedVehicle(toEntry(selected));
    if (!isTrailerChanged && !isVehicleChanged) return;
    await registration.saveVehicleRegNo();
    const isCoupled = !!registration.trailerRegNo();
    this._followCoupling(isCoupled);
    if (isCoupled || registration.registeredTrailerRegNo())
      await registration.saveTrailerRegNo(RegistrationType.MANUALLY);
  },

  /**
   * Applies the entered trailer. Returns whether its plate still has to be saved. This is not necessary if the trailer
   * was coupled by a button or chosen from a list.
   */
  async _applyTrailer(): Promise<boolean> {
    const { registration } = this.baseVm;
    if (this._hasCoupleButtons()) return false;
    if (this.mdSettings.getSettings('core.registration.trailer.showMasterDataTrailerList')) {
      const isCoupled = !!registration.selectedTrailer() && !!registration.searchTextTrailer();
      await registration.setTrailer(isCoupled ? 'coupleTrailer' : 'decoupleTrailer');
      this._followCoupling(isCoupled);
      return false;
    }
    const plate = registration.trailerRegNo().toUpperCase();
    registration.trailerRegNo(plate);
    registration.trailerNo(this._findTrailerNo(plate));
    return true;
  },

  /** Copies the selected vehicle to the fields of the registration. Returns whether they have to be saved. */
  _copySelectedVehicle({ No, RegistrationNo }: VehicleEntry): boolean {
    const { registration } = this.baseVm;
    const isListed = this.mdSettings.getSettings('core.registration.vehicle.showMasterDataVehicleList');
    if (this._settings().registerVehicle || !isListed) return false;
    if (RegistrationNo) registration.vehicleRegNo(RegistrationNo);
    if (No) registration.vehicleNo(No);
    return true;
  },

  /** @param tourStart if true, the mileage is also stored as the mileage at the start of the tour */
  addTruckInfos(elements: readonly CheckedElement[], tourStart?: boolean): void {
    // The driver types kilometres, the box of the vehicle reports metres. The back-end understands both.
    const typed = this.editMileage();
    // The box and the driven distance belong to the registered vehicle, so they are not used if another vehicle is
    // checked.
    const isOwn = this._isOwnVehicle();
    const box = isOwn ? this.truckInfoModule : undefined;
    const known = (typed ? readMeter(this.mileage()) : box?.currentMileage()) || 0;
    const mileage = Math.max(known, 0);
    if (mileage) {
      if (isOwn) this.baseVm.saveInitialPositionDistance(typed ? mileage : mileage / METRES_PER_KILOMETRE);
      if (tourStart) this.model.savePersistantData('milageTourStart', String(mileage)).catch(ignoreError);
    }
    const values = keep(isTruthy, {
      mileage,
      fuelConsumption: box?.currentFuelConsumption(),
      gasConsumption: box?.currentGasConsumption(),
    });
    for (const element of elements) Object.assign(element, values);
  },
} satisfies ThisType<CheckVm>;
