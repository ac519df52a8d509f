import type { MasterDataEntry } from '../../application/mdArrayManager';
import { isSet, keep } from '../../core/fields';
import { ignoreError } from '../../core/ignoreError';
import { Vehicle } from '../../model/data/vehicle';
import type { VehicleType } from '../../model/data/vehicleType';
import { RegistrationType } from '../../model/utils/appConstants';
import { mapVehicleMasterDataFleetData } from '../../model/webservice/task/registrationAnswer';
import type { VehicleCheckVm } from '../vehicleCheckVm';

const METRES_PER_KILOMETRE = 1000;

/** What a check reads of a vehicle of the master data. */
interface VehicleEntry extends MasterDataEntry {
  No?: string;
  RegistrationNo?: string;
  /** The sub type, which names the vehicle's check list. */
  Type?: string;
  /** "TRUCK" or "TRAILER". */
  Group?: string;
  Fleets?: Parameters<typeof mapVehicleMasterDataFleetData>[0];
}

/** Instead of an entry the driver may have typed a number. */
const toEntry = (selected: VehicleEntry | string): VehicleEntry =>
  typeof selected === 'string' ? { No: selected } : selected;

/** A vehicle that was typed has no other number. */
const byPlate = (plate: string): VehicleEntry | undefined =>
  plate ? { No: plate, RegistrationNo: plate } : undefined;

/** Which vehicle and trailer are checked, and how far the vehicle has come. */
export const vehicleData = {
  /** Takes over what the driver entered. Completes when the device has stored it. */
  async saveVehicleData(): Promise<void> {
    const { registration } = this.baseVm;
    const selected = registration.selectedVehicle();
    if (this.useForUnregisteredVehicle()) {
      const trailer = registration.selectedTrailer() ?? byPlate(registration.trailerRegNo());
      if (trailer) this._checkTrailer(toEntry(trailer));
      else this.unregisteredTrailer(undefined);
      const vehicle = selected ?? byPlate(registration.vehicleRegNo());
      if (vehicle) this._checkVehicle(toEntry(vehicle));
      return;
    }
    const isTrailerChanged = await this._takeTrailer();
    const isVehicleChanged = !!selected && this._takeVehicle(toEntry(selected));
    if (!isTrailerChanged && !isVehicleChanged) return;
    await registration.saveVehicleRegNo();
    if (registration.trailerRegNo() || registration.registeredTrailerRegNo())
      await registration.saveTrailerRegNo(RegistrationType.MANUALLY);
  },

  _checkTrailer(entry: VehicleEntry): void {
    const trailer = this.mapVehicleData(entry);
    this.unregisteredTrailer(trailer);
    const usesDefault = this.useTrailerDefaultList();
    this.listTypes.trailer = usesDefault ? this.defaultListTypes.trailer : trailer.vehicleSubType;
  },

  _checkVehicle(entry: VehicleEntry): void {
    const vehicle = this.mapVehicleData(entry);
    this.unregisteredVehicle(vehicle);
    const type = (this.useVehicleGroupForCheck() && entry.Group?.toLowerCase()) || 'truck';
    const usesDefault = this.useTruckDefaultList();
    this.listTypes[type] = usesDefault ? this.defaultListTypes.truck : vehicle.vehicleSubType;
  },

  /** Where buttons couple the trailer there is nothing left to do. */
  async _takeTrailer(): Promise<boolean> {
    const { registration } = this.baseVm;
    if (this._settings().vehicleData?.showButtonsCoupleDecoupleTrailer) return false;
    if (this.mdSettings.getSettings('core.registration.trailer.showMasterDataTrailerList')) {
      const isCoupled = registration.selectedTrailer() && registration.searchTextTrailer();
      await registration.setTrailer(isCoupled ? 'coupleTrailer' : 'decoupleTrailer');
      return false;
    }
    const plate = registration.trailerRegNo().toUpperCase();
    registration.trailerRegNo(plate);
    registration.trailerNo(registration.trailerNo().toUpperCase() || plate);
    return true;
  },

  _takeVehicle({ No, RegistrationNo }: VehicleEntry): boolean {
    const { registration } = this.baseVm;
    const isListed = this.mdSettings.getSettings('core.registration.vehicle.showMasterDataVehicleList');
    if (this._settings().registerVehicle || !isListed) return false;
    if (RegistrationNo) registration.vehicleRegNo(RegistrationNo);
    if (No) registration.vehicleNo(No);
    return true;
  },

  /** A vehicle without a number goes by its plate: the back-end takes no mileage of a vehicle without one. */
  mapVehicleData({ No, RegistrationNo = '', Type = '', Fleets }: VehicleEntry): Vehicle {
    return Object.assign(new Vehicle(), {
      vehicleNo: No || RegistrationNo,
      vehicleRegNo: RegistrationNo,
      vehicleSubType: Type,
      fleets: mapVehicleMasterDataFleetData(Fleets),
    });
  },

  /** @param tourStart the mileage is also kept as that of the start of the tour */
  addTruckInfos(elements: readonly VehicleType[], tourStart?: boolean): void {
    // The driver types kilometres, the box of the vehicle gives metres. The back-end knows both.
    const typed = this.editMileage();
    // The box and the distance are those of the device's own vehicle.
    const isOwn = !this.useForUnregisteredVehicle();
    const box = isOwn ? this.truckInfoModule : undefined;
    const known = Number(typed ? this.mileage() : box?.currentMileage()) || 0;
    const mileage = Math.max(known, 0);
    if (mileage) {
      if (isOwn) this.baseVm.saveInitialPositionDistance(typed ? mileage : mileage / METRES_PER_KILOMETRE);
      if (tourStart) this.model.savePersistantData('milageTourStart', String(mileage)).catch(ignoreError);
    }
    const values = keep(isSet, {
      mileage,
      fuelConsumption: box?.currentFuelConsumption(),
      gasConsumption: box?.currentGasConsumption(),
    });
    for (const element of elements) {
      Object.assign(element, values);
      if (element.name === 'truck' && this.editOperatingHours())
        element.operatingHours = this.operatingHours();
    }
  },
} satisfies ThisType<VehicleCheckVm>;
