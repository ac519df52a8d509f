import { type Observable, type ObservableArray, observable, observableArray } from 'knockout';
import type { Registration } from '../../model/data/registration';
import { getters } from '../../model/registration/getters';

/** What follows the registration while the module is open. */
const followed = {
  deviceId: getters.getDeviceId,
  tourNo: getters.getTourNo,
  branch: getters.getBranch,
  subcontractorNo: getters.getSubcontractor,
  userName: getters.getUserName,
  comObj: getters.getComObj,
  hubComObj: getters.getHubComObj,
  rerouteComObj: getters.getRerouteComObj,

  vehicleNo: getters.getVehicleNo,
  vehicleRegNo: getters.getVehicleRegNo,
  vehicleIdentNo: getters.getVehicleIdentNo,
  vehicleExternalNo: ({ vehicle }: Registration) => vehicle.vehicleExternalNo,
  vehicleSubType: getters.getVehicleSubType,
  vehicleFleets: getters.getVehicleFleets,
  trailerNo: getters.getTrailerNo,
  trailerRegNo: getters.getTrailerRegNo,
  trailerSubType: getters.getTrailerSubType,
  trailerFleets: getters.getTrailerFleets,

  driverId: getters.getDriverId,
  driverName: getters.getDriverName,
  driverType: getters.getDriverType,
  driverPreferredLanguage: getters.getDriverPreferredLanguage,
  driverLicenseCheckAppointment: getters.getDriverLicenseCheckAppointment,
  driverLicenseCheckSeverity: getters.getDriverLicenseCheckSeverity,
  addInfoDriverName: getters.getAddInfoDriverName,
  addInfoDriverPhone: getters.getAddInfoDriverPhone,
  coDriverId: getters.getCoDriverId,
  coDriverName: getters.getCoDriverName,
  coDriverType: getters.getCoDriverType,
};

/** What starts as it is when the module opens. */
const copied = {
  /** These are what the module has registered, whatever stands in the fields meanwhile. */
  registeredBranch: getters.getBranch,
  registeredVehicleNo: getters.getVehicleNo,
  registeredTrailerRegNo: getters.getTrailerRegNo,
  registeredDriverId: getters.getDriverId,
  registeredCoDriverId: getters.getCoDriverId,

  vehicleSymbolicName: getters.getVehicleSymbolicName,
  driverCardNo: getters.getDriverCardNo,
  coDriverCardNo: getters.getCoDriverCardNo,
  hubId: getters.getHubId,
  label: getters.getLabel,
};

const mirrored = { ...followed, ...copied };
type Mirrored = typeof mirrored;
type ValueObservable<Value> = [Value] extends [readonly (infer Entry)[]]
  ? ObservableArray<Entry>
  : Observable<Value>;

/** The registration as pages read and edit it. */
export type Mirror = { readonly [Name in keyof Mirrored]: ValueObservable<ReturnType<Mirrored[Name]>> };

export function createMirror(registration: Registration): Mirror {
  const mirror: Record<string, unknown> = {};
  for (const [name, read] of Object.entries(mirrored)) {
    const value: unknown = read(registration);
    mirror[name] = Array.isArray(value) ? observableArray(value) : observable(value);
  }
  return mirror as Mirror;
}

/** What of the registration was shown last. */
export type Shown = Record<string, unknown>;

/** Shows what has changed since the last look. What the driver is typing stays: only its own change replaces it. */
export function updateMirror(mirror: Mirror, registration: Registration, shown: Shown): void {
  for (const [name, read] of Object.entries(followed)) {
    const value: unknown = read(registration);
    const isObject = typeof value === 'object';
    // Objects may have changed within.
    if (!isObject && value === shown[name]) continue;
    shown[name] = value;
    (mirror[name as keyof Mirror] as Observable<unknown>)(value);
  }
}
