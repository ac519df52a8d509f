import type { Observable } from 'knockout';
import type { Registration } from '../../model/data/registrationRecord';
import { getters } from '../../model/registration/getters';
import type { ObservablesOf } from '../base/observables';

/** Values that the driver enters before a check. */
const ofVehicles = {
  vehicleNo: getters.getVehicleNo,
  vehicleRegNo: getters.getVehicleRegNo,
  vehicleSubType: getters.getVehicleSubType,
  trailerNo: getters.getTrailerNo,
  trailerRegNo: getters.getTrailerRegNo,
  trailerSubType: getters.getTrailerSubType,
};

/** Values that are updated when the registration changes while the module is open. */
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

/** Values that are copied only once, when the module is opened. */
const copied = {
  /** The values that the module has registered. Since then, the driver may have typed other values into the fields. */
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

export const fieldGetters = { ...followed, ...copied };

/** The registration as pages read and edit it. */
export type RegistrationFields = ObservablesOf<typeof fieldGetters>;

/**
 * Updates the fields whose registered value has changed. The others keep the text that the driver is typing. During a
 * check, typed vehicles are kept even if their registered value has changed, because this may be the late answer for
 * the former vehicle.
 *
 * @param known the values of the fields when they last matched the registration
 */
export function updateFields(
  fields: RegistrationFields,
  registration: Registration,
  known: Record<string, unknown>,
  isChecking: boolean,
): void {
  for (const [name, read] of Object.entries(followed)) {
    const value: unknown = read(registration);
    // Objects are always copied to their fields, because they may have been changed in place.
    if (typeof value !== 'object' && value === known[name]) continue;
    const field = fields[name as keyof RegistrationFields] as Observable<unknown>;
    const isEntered = isChecking && name in ofVehicles && field.peek() !== known[name];
    known[name] = value;
    if (!isEntered) field(value);
  }
}
