import { Vehicle } from '../../model/data/vehicle';
import { isSamePlate, isSameVehicle } from '../../model/registration/vehicleNames';
import { mapVehicleMasterDataFleetData } from '../../model/webservice/task/registrationAnswer';
import { checkedVehicle, toEntry, type VehicleEntry } from '../check/checkedVehicle';
import type { CheckedElement } from '../checkVm';
import type { VehicleCheckVm } from '../vehicleCheckVm';

/**
 * Returns an entry for a typed plate. If it is the plate of the registered vehicle, the entry gets the number of this
 * vehicle. Otherwise, the plate is also used as the number.
 */
const byPlate = (plate: string, registered: Vehicle): VehicleEntry | undefined => {
  const isKnown = isSamePlate(plate, registered.vehicleRegNo);
  return plate ? { No: (isKnown && registered.vehicleNo) || plate, RegistrationNo: plate } : undefined;
};

/** The entered vehicles of a check. They need not be registered on the device. */
export const enteredVehicles = {
  async saveVehicleData(): Promise<void> {
    if (!this.useForUnregisteredVehicle()) return checkedVehicle.saveVehicleData.call(this);
    const { registration } = this.baseVm;
    const { vehicle: ownVehicle, trailer: ownTrailer } = this.registration.getRegistration();
    registration.dropOffers();
    const trailer = registration.selectedTrailer() ?? byPlate(registration.trailerRegNo(), ownTrailer);
    if (trailer) this._checkTrailer(toEntry(trailer));
    else this.unregisteredTrailer(undefined);
    const vehicle = registration.selectedVehicle() ?? byPlate(registration.vehicleRegNo(), ownVehicle);
    if (vehicle) this._checkVehicle(toEntry(vehicle));
  },

  /** Whether the registered vehicle is checked. The driver can enter it even in a check for unregistered vehicles. */
  _isOwnVehicle(): boolean {
    if (!this.useForUnregisteredVehicle()) return true;
    const [checked, own] = [this.unregisteredVehicle(), this.registration.getVehicle()];
    return !!checked && !!own.vehicleNo && isSameVehicle(checked, own);
  },

  _vehicles(): { truck?: Vehicle; trailer?: Vehicle } {
    const { truck, trailer } = this.useForUnregisteredVehicle()
      ? { truck: this.unregisteredVehicle(), trailer: this.unregisteredTrailer() }
      : { truck: this.registration.getVehicle(), trailer: this.registration.getTrailer() };
    // If only the trailer is checked, the defects of the lorry wait until the lorry is checked.
    return this.onlyForTrailer() ? { trailer } : { truck, trailer };
  },

  /**
   * Returns the plates of the entered vehicles by type, with an empty text if there is no vehicle. Numbers are used
   * only for vehicles without a plate, because the back-end may replace a number later.
   */
  _enteredNumbers(): Record<string, string> {
    if (!this._isDepartureCheck()) return { loadingUnit: this.loadingUnitNumber() };
    const { truck, trailer } = this._vehicles();
    const read = (vehicle?: Vehicle) => vehicle?.vehicleRegNo || vehicle?.vehicleNo || '';
    return { truck: read(truck), trailer: read(trailer) };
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

  /** A vehicle without a number gets its plate as number, because the back-end accepts no mileage without a number. */
  mapVehicleData({ No, RegistrationNo = '', Type = '', Fleets }: VehicleEntry): Vehicle {
    return Object.assign(new Vehicle(), {
      vehicleNo: No || RegistrationNo,
      vehicleRegNo: RegistrationNo,
      vehicleSubType: Type,
      fleets: mapVehicleMasterDataFleetData(Fleets),
    });
  },

  addTruckInfos(elements: readonly CheckedElement[], tourStart?: boolean): void {
    checkedVehicle.addTruckInfos.call(this, elements, tourStart);
    if (!this.editOperatingHours()) return;
    for (const element of elements)
      if (element.name === 'truck') element.operatingHours = this.operatingHours();
  },
} satisfies ThisType<VehicleCheckVm>;
