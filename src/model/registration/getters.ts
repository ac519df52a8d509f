/*
 * Reads single values out of a registration record through a table of small functions. They keep
 * no state and change nothing: the caller supplies the record, and objects and lists come back as
 * the record's own, not as copies. `Getters` is derived from the table, so a new entry appears
 * there with its exact return type. The record is optional in that type but required by the
 * functions here, so whatever implements `Getters` has to supply the present one.
 */
import type { Registration as RegistrationRecord } from '../data/registrationRecord';
import type { TachoArchiveLog } from '../data/tachoArchiveLog';
import { getFullName } from './driverName';

/**
 * The default `unknown` lets `satisfies` accept entries of every return type, while each entry
 * keeps its precise type for `Getters`.
 */
type Getter<T = unknown> = (record: RegistrationRecord) => T;

/**
 * Binds the name of the list once, when the table is built, and reads the record at each call. If
 * the log or the list is missing, each call returns a new empty array: callers can iterate without
 * a check, but must not compare results by identity.
 */
const archiveList =
  <List extends keyof TachoArchiveLog>(list: List): Getter<TachoArchiveLog[List]> =>
  ({ driver }) =>
    driver.tachoArchiveLog?.[list] ?? ([] as unknown as TachoArchiveLog[List]);

/** The values of a registration that screens and expressions of the settings read. */
export const getters = {
  getRegistrationId: ({ dbId }) => dbId,
  getDeviceId: ({ deviceId }) => deviceId,
  getTourNo: ({ tourNo }) => tourNo,
  getBranch: ({ branch }) => branch,
  getLabel: ({ label }) => label,
  getHubId: ({ hubId }) => hubId,
  getUserName: ({ user }) => user.userName,

  getVehicle: ({ vehicle }) => vehicle,
  getVehicleNo: ({ vehicle }) => vehicle.vehicleNo,
  getVehicleRegNo: ({ vehicle }) => vehicle.vehicleRegNo,
  getVehicleIdentNo: ({ vehicle }) => vehicle.vehicleIdentNo,
  getVehicleSymbolicName: ({ vehicle }) => vehicle.vehicleSymbolicName,
  getVehicleSubType: ({ vehicle }) => vehicle.vehicleSubType,
  getVehicleFleets: ({ vehicle }) => vehicle.fleets,
  /** Returns the registration type of the vehicle, whether or not the box has registered it. */
  getDravikType: ({ vehicle }) => vehicle.registrationType,

  getTrailer: ({ trailer }) => trailer,
  getTrailerList: ({ trailerList }) => trailerList,
  getTrailerNo: ({ trailer }) => trailer.vehicleNo,
  getTrailerRegNo: ({ trailer }) => trailer.vehicleRegNo,
  getTrailerSubType: ({ trailer }) => trailer.vehicleSubType,
  getTrailerFleets: ({ trailer }) => trailer.fleets,

  getDriver: ({ driver }) => driver,
  getDriverId: ({ driver }) => driver.driverNo,
  getDriverCardNo: ({ driver }) => driver.driverCardNo,
  getDriverName: ({ driver }) => getFullName(driver),
  getDriverType: ({ driver }) => driver.driverType,
  getDriverPreferredLanguage: ({ driver }) => driver.preferredLanguage,
  getDriverLicenseCheckAppointment: ({ driver }) => driver.driverLicenseCheck?.appointment ?? null,
  getDriverLicenseCheckSeverity: ({ driver }) => driver.driverLicenseCheck?.severity ?? null,
  // Comes from the additional information, not from the driver, so it can be filled while
  // `getDriverName` is empty.
  getAddInfoDriverName: ({ registrationAddInfo }) => registrationAddInfo.driver.name,
  getAddInfoDriverPhone: ({ registrationAddInfo }) => registrationAddInfo.driver.phone,
  getCoDriver: ({ coDriver }) => coDriver,
  getCoDriverId: ({ coDriver }) => coDriver.driverNo,
  getCoDriverCardNo: ({ coDriver }) => coDriver.driverCardNo,
  getCoDriverName: ({ coDriver }) => getFullName(coDriver),
  getCoDriverType: ({ coDriver }) => coDriver.driverType,

  getTachoArchiveLogInstructions: archiveList('instructionList'),
  getTachoArchiveLogViolations: archiveList('violationList'),
  getTachoArchiveLogOrganizerTasks: archiveList('organizerTaskList'),
  getTachoArchiveLogSpecialActivities: archiveList('specialActivitiesList'),
  getTachoArchiveLogComments: archiveList('commentList'),
  getTachoArchiveLogEvents: archiveList('eventList'),
  getTachoArchiveLogFaults: archiveList('faultList'),
  getTachoArchiveLogDriverEvents: archiveList('driverEventList'),

  // Returns the number, unlike `getVehicle` or `getDriver`, which return the whole object.
  getSubcontractor: ({ subcontractor }) => subcontractor.subcontractorNo,
  getSubcontractorName: ({ subcontractor }) => subcontractor.name,
  getSubcontractorAddress: ({ subcontractor }) => subcontractor.address,
  getSubcontractorPhone: ({ subcontractor }) => subcontractor.phone,
  getSubcontractorEmail: ({ subcontractor }) => subcontractor.email,
  getSubcontractorWebUrl: ({ subcontractor }) => subcontractor.web,
  getSubcontractorPostcode: ({ subcontractor }) => subcontractor.postcode,
  getSubcontractorCity: ({ subcontractor }) => subcontractor.city,

  getComObj: ({ comObj }) => comObj,
  getHubComObj: ({ hubComObj }) => hubComObj,
  getRerouteComObj: ({ rerouteComObj }) => rerouteComObj,
  // Falls back to the hub's object without looking at its `valid`, so the result may be invalid
  // too.
  getComObjOrHubComObj: ({ comObj, hubComObj }) => (comObj.valid ? comObj : hubComObj),
} satisfies Record<string, Getter>;

/** Each getter reads the present registration, unless the caller passes another record. */
export type Getters = {
  [Name in keyof typeof getters]: (record?: RegistrationRecord) => ReturnType<(typeof getters)[Name]>;
};
