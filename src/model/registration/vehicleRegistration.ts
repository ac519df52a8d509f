import { isPresent, keep } from '../../core/fields';
import { ignoreError } from '../../core/ignoreError';
import type { CoupleState } from '../data/coupleState';
import type { Driver } from '../data/driver';
import { type Fleet, Vehicle } from '../data/vehicle';
import type { Trailer } from '../repository/vehicleQueries';
import { RegistrationType } from '../utils/appConstants';
import type { RegistrationAnswer } from '../webservice/task/registrationAnswer';
import type { Controls } from './changeRegistration';
import type { Registration } from './registration';
import { toText, trimmed } from './registrationItems';
import { getLogonRule } from './vehicleLogon';

type Text = string | null;

/** Name of the stored couple state. */
export const COUPLE_STATE = 'currentCoupleState';

export interface VehicleCoupleChange {
  event: 'coupleTrailer' | 'decoupleTrailer';
  /** How the trailer is identified: "No" stands for its number. */
  dataType: string;
}

/**
 * Returns the number and card to register if the box reports another card, with empty texts if the card was taken out.
 * Returns undefined if nothing has changed.
 */
function findCardChange(
  registered: Driver,
  inBox?: Driver,
): Pick<Driver, 'driverNo' | 'driverCardNo'> | undefined {
  if (!inBox || inBox.driverCardNo === registered.driverCardNo) return undefined;
  const { driverNo, driverCardNo, toTime } = inBox;
  if (!toTime) return { driverNo, driverCardNo };
  return registered.driverCardNo ? { driverNo: '', driverCardNo: '' } : undefined;
}

interface VehicleEntry {
  vehicleNo: Text;
  vehicleRegNo: Text;
  vehicleSubType?: string;
  vehicleSymbolicName?: string;
  fleets?: Fleet[] | null;
  /** Empty to unregister the vehicle. If it is missing, the present type stays. */
  registrationType?: string | null;
  /** Whether the driver has chosen the vehicle, although the box would register one. */
  isByDriver?: boolean;
}

/** Registers the device with its vehicle, trailer, tour and branch. */
export const vehicles = {
  /**
   * Whether the device keeps its vehicle even if another one is entered. That is the case after a smart login, and if
   * the settings do not allow this registration type.
   *
   * @param registrationType the type of the next vehicle; if it is missing, the type of the present one
   */
  keepsVehicle(registrationType?: string): boolean {
    const { vehicleNo } = getLogonRule(this.logonMode, registrationType ?? this.getDravikType());
    return this.app.type === 'SMART' || vehicleNo === 'kept';
  },

  setDeviceId(deviceId: Text, blocking?: boolean): Promise<void> {
    return this.change({ items: { deviceId } }, { blocking });
  },

  /** Sends every tour to the back-end, even if it is the same one again. */
  setTourNo(tourNo: Text, blocking?: boolean): Promise<void> {
    return this.change({ items: { tourNo }, force: true }, { blocking });
  },

  setBranch(branch: Text, blocking?: boolean): Promise<void> {
    return this.change({ items: { branch } }, { blocking });
  },

  setLabel(label: Text, blocking?: boolean): Promise<void> {
    return this.change({ items: { label } }, { blocking });
  },

  /** Items that are null or missing stay as they are. For `force` see `Entry`. */
  setDefinedValue(
    deviceId?: Text,
    tourNo?: Text,
    driverNo?: Text,
    addInfoDriverName?: Text,
    addInfoDriverPhone?: Text,
    vehicleNo?: Text,
    vehicleRegNo?: Text,
    branch?: Text,
    subcontractor?: Text,
    user?: Text,
    blocking?: boolean,
    coDriverNo?: Text,
    force?: unknown,
    registrationType?: string | null,
  ): Promise<void> {
    const drivers = { driverNo, addInfoDriverName, addInfoDriverPhone, coDriverNo };
    const others = { deviceId, tourNo, vehicleNo, vehicleRegNo, branch, subcontractor, user };
    const items = keep(isPresent, { ...drivers, ...others });
    const vehicle = registrationType ? { registrationType } : undefined;
    return this.change({ items, force, vehicle }, { blocking });
  },

  /** Registers a vehicle, if the settings allow its registration type (`getLogonRule`). */
  registerVehicle(entry: VehicleEntry, controls?: Controls): Promise<void> {
    const { vehicleNo, vehicleRegNo, registrationType } = entry;
    const vehicle: Partial<Vehicle> = {
      vehicleSubType: entry.vehicleSubType ?? '',
      fleets: entry.fleets ?? [],
    };
    if (registrationType != null) {
      const isFromBox = registrationType === RegistrationType.DRAVIK;
      Object.assign(vehicle, {
        registrationType,
        vehicleSymbolicName: isFromBox ? toText(entry.vehicleSymbolicName) : '',
      });
      if (isFromBox) vehicle.vehicleIdentNo = trimmed(vehicleNo);
    } else if (entry.isByDriver) vehicle.registrationType = RegistrationType.DRIVER;
    return this.change({ items: { vehicleNo, vehicleRegNo }, vehicle }, controls);
  },

  /** Does the same as `registerVehicle`, for other apps of the family, which pass the values in this order. */
  setVehicleNo(
    vehicleNo: Text,
    vehicleRegNo: Text,
    vehicleSubType?: string,
    vehicleSymbolicName?: string,
    registrationType?: string | null,
    isByDriver?: boolean,
    blocking?: boolean,
    discardOnFailure?: boolean,
    fleets?: Fleet[] | null,
  ): Promise<void> {
    const details = { vehicleSubType, vehicleSymbolicName, fleets, registrationType, isByDriver };
    return this.registerVehicle({ vehicleNo, vehicleRegNo, ...details }, { blocking, discardOnFailure });
  },

  /** Changes the plate on the device, without sending it to the back-end. */
  async setVehicleRegNo(vehicleRegNo?: Text): Promise<void> {
    const { vehicle } = this.record;
    Object.assign(vehicle, { vehicleRegNo: trimmed(vehicleRegNo), vehicleType: 'truck' });
    // `storeVehicle` ignores empty texts, so an empty plate needs a new registration.
    await (vehicle.vehicleRegNo ? this.storeVehicle(vehicle, 'truck') : this.saveAsNew());
  },

  /**
   * Couples a trailer. Uncouples the present one if its plate was deleted, or if plate and number are both empty. Only
   * the device stores the trailer: the back-end gets it with the couple state.
   */
  async setTrailer(
    plate: string,
    number: string,
    registrationType?: string | null,
    subType?: string | null,
    fleets?: Fleet[] | null,
  ): Promise<void> {
    const { trailer } = this.record;
    const vehicleRegNo = plate.trim().toUpperCase();
    const vehicleNo = number.trim();
    const isSameNo = vehicleNo === trailer.vehicleNo;
    if (!vehicleRegNo && (!vehicleNo || (isSameNo && trailer.vehicleRegNo))) {
      if (trailer.vehicleNo || trailer.vehicleRegNo) await this.replaceTrailer();
    } else if (!trailer.dbId || !isSameNo || vehicleRegNo !== trailer.vehicleRegNo) {
      const details = {
        registrationType: registrationType ?? '',
        vehicleSubType: subType ?? '',
        fleets: fleets ?? [],
      };
      const coupled = { vehicleNo, vehicleRegNo, vehicleType: 'trailer', ...details };
      await this.replaceTrailer(Object.assign(new Vehicle(), coupled));
    } else if (subType && subType !== trailer.vehicleSubType) {
      trailer.vehicleSubType = subType;
      await this.storeVehicle(trailer, 'trailer');
      this.signalTrailer();
    }
  },

  /** Replaces the coupled trailer. The former one is deleted, because the next start would couple it again. */
  async replaceTrailer(trailer?: Vehicle): Promise<void> {
    const { record, repository } = this;
    record.trailer = trailer ?? new Vehicle();
    if (trailer) trailer.dbId = await this.storeVehicle(trailer, 'trailer');
    const stored = trailer ? [...record.trailerList, trailer] : record.trailerList;
    // Meanwhile, another trailer may have been coupled, or this one uncoupled.
    const { trailer: coupled } = record;
    record.trailerList = stored.filter((vehicle) => vehicle === coupled);
    for (const vehicle of stored) if (vehicle !== coupled) await repository.deleteTrailerData(vehicle.dbId);
    this.signalTrailer();
  },

  signalTrailer(): void {
    this._signalRegistrationChange({ trailerNo: 'changed', trailerRegNo: 'changed' });
  },

  initializeTrailer(stored: Trailer[]): void {
    const { record } = this;
    record.trailerList = stored.map((trailer) => Object.assign(new Vehicle(), trailer));
    record.trailer = record.trailerList[0] ?? new Vehicle();
  },

  /**
   * Stores a vehicle, or changes the stored one.
   *
   * @param vehicleType must be "truck" for a truck, because all other stored vehicles count as trailers
   */
  storeVehicle(vehicle: Vehicle, vehicleType: 'truck' | 'trailer'): Promise<number> {
    return this.repository.storeVehicle({ ...vehicle, vehicleType });
  },

  /**
   * Registers drivers who have put their card into the box of the vehicle, and unregisters those who have taken it out.
   */
  synchronizeSecondDeviceRegistration({
    driver,
    coDriver,
  }: NonNullable<RegistrationAnswer['secondDeviceRegistration']>): Promise<void> | undefined {
    const { record } = this;
    const person = findCardChange(record.driver, driver);
    const coPerson = findCardChange(record.coDriver, coDriver);
    if (!person && !coPerson) return undefined;
    return this.registerDrivers(person ?? {}, coPerson ?? {}, RegistrationType.DRAVIK_GPS);
  },

  coupleStateChanged(state: CoupleState): void {
    this.setCurrentCouple(state, true);
    this.coupleStateChangedEvent.dispatch([state]);
  },

  setCurrentCouple(state: CoupleState, isStored: boolean): void {
    this.coupleState = state;
    if (isStored) this.repository.savePersistantData(COUPLE_STATE, JSON.stringify(state)).catch(ignoreError);
  },

  getCurrentCouple(): CoupleState {
    return this.coupleState;
  },

  getLoadingUnitNo1(): string {
    return this.coupleState.loadingUnit1?.loadingUnitNo ?? '';
  },

  getLoadingUnitNo2(): string {
    return this.coupleState.loadingUnit2?.loadingUnitNo ?? '';
  },

  vehicleCoupleChanged(change: VehicleCoupleChange): void {
    this.vehicleCoupleChangedEvent.dispatch(change);
  },
} satisfies ThisType<Registration>;
