import type { Observable } from 'knockout';
import type { Registration } from '../../model/data/registration';
import { getters } from '../../model/registration/getters';
import type { Shown } from '../base/facts';

/** What the driver enters before a check. */
const ofVehicles = {
  vehicleNo: getters.getVehicleNo,
  vehicleRegNo: getters.getVehicleRegNo,
  vehicleSubType: getters.getVehicleSubType,
  trailerNo: getters.getTrailerNo,
  trailerRegNo: getters.getTrailerRegNo,
  trailerSubType: getters.getTrailerSubType,
};

/** What follows the registration while the module is open. */
const followed = {
  ...ofVehicles,
  vehicleIdentNo: getters.getVehicleIdentNo,
  vehicleExternalNo: ({ vehicle }: Registration) => vehicle.vehicleExternalNo,

  deviceId: getters.getDeviceId,
  tourNo: getters.getTourNo,
  branch: getters.getBranch,
  subcontractorNo: getters.getSubcontractor,
  userName: getters.getUserName,
  comObj: getters.getComObj,
  hubComObj: getters.getHubComObj,
  rerouteComObj: getters.getRerouteComObj,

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

export const mirrored = { ...followed, ...copied };

/** The registration as pages read and edit it. */
export type Mirror = Shown<typeof mirrored>;

/**
 * Shows what has changed. What the driver is typing stays: only a change of its own replaces it, and during a check not
 * even that, since the answer to the vehicle before may come late.
 *
 * @param known what the fields held when they last agreed with the registration
 */
export function updateMirror(
  mirror: Mirror,
  registration: Registration,
  known: Record<string, unknown>,
  isChecking: boolean,
): void {
  for (const [name, read] of Object.entries(followed)) {
    const value: unknown = read(registration);
    // Objects may have changed within.
    if (typeof value !== 'object' && value === known[name]) continue;
    const field = mirror[name as keyof Mirror] as Observable<unknown>;
    const isEntered = isChecking && name in ofVehicles && field.peek() !== known[name];
    known[name] = value;
    if (!isEntered) field(value);
  }
}
