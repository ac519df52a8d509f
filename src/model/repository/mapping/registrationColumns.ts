/*
 * Builds a registration together with its driver, co-driver and vehicle from one joined row.
 * Columns with a prefix go through the `driver` and `vehicle` mappings into separate objects,
 * which a final step attaches to the registration only if they have a key. Further details, such
 * as the tachograph archive, come from stored JSON. The column tables and `readDeviceId` are
 * exported so that other code treats the same columns alike.
 */
import { type FinalStep, type MappingTable, toRecord } from '../../../core/objectMapper';
import type { Driver } from '../../data/driver';
import type { Registration } from '../../data/registrationRecord';
import { TachoArchiveLog } from '../../data/tachoArchiveLog';
import type { Vehicle } from '../../data/vehicle';
import { type ColumnFields, fillTexts } from '../columnFields';
import {
  asDateTime,
  asRecord,
  asRecords,
  readJsonColumns,
  readJsonObject,
  type StoredFields,
} from './storedJson';

/**
 * Dotted names write into records within the registration: `user_name` goes to `userName` of its
 * `user`.
 */
export const registrationFields: ColumnFields = {
  tour_no: 'tourNo',
  last_tour_no: 'lastTourNo',
  branch: 'branch',
  subcontractor: 'subcontractor.subcontractorNo',
  hub_id: 'hubId',
  label: 'label',
  user_name: 'user.userName',
};

export const driverFields: ColumnFields = {
  driver_no: 'driverNo',
  driver_card_no: 'driverCardNo',
  driver_name_1: 'driverName1',
  driver_name_2: 'driverName2',
  driver_name_3: 'driverName3',
  driver_type: 'driverType',
  registration_type: 'registrationType',
};

export const vehicleFields: ColumnFields = {
  vehicle_no: 'vehicleNo',
  vehicle_registration_no: 'vehicleRegNo',
  vehicle_identification_no: 'vehicleIdentNo',
  vehicle_type: 'vehicleType',
  registration_type: 'registrationType',
  vehicle_sub_type: 'vehicleSubType',
};

/** The lists of the driver's tachograph archive by the names under which they are stored. */
export const archiveLists: Record<string, [list: keyof TachoArchiveLog, className: string]> = {
  tachoArchiveInstructionList: ['instructionList', 'TachoArchiveInstruction'],
  tachoArchiveViolationList: ['violationList', 'TachoArchiveViolation'],
  tachoArchiveOrganizerTaskList: ['organizerTaskList', 'TachoArchiveOrganizerTask'],
  tachoArchiveSpecialActivitiesList: ['specialActivitiesList', 'TachoArchiveSpecialActivity'],
  tachoArchiveCommentList: ['commentList', 'TachoArchiveComment'],
  tachoArchiveEventList: ['eventList', 'TachoArchiveEvent'],
  tachoArchiveFaultList: ['faultList', 'TachoArchiveFault'],
  tachoArchiveDriverEventList: ['driverEventList', 'TachoArchiveDriverEvent'],
};

const storedArchiveLists: StoredFields = {};
// The entry for `tachoArchiveEventList`, for example, becomes the path `tachoArchiveLog.eventList`
// with a reader for `TachoArchiveEvent`. The loop must run before `registrationMappings` is
// defined, because the spread there copies what the object holds at that moment.
for (const [name, [list, className]] of Object.entries(archiveLists))
  storedArchiveLists[name] = [`tachoArchiveLog.${list}`, asRecords(className)];

/** Returns the number of a device. Older rows have 0 if there is none. */
export const readDeviceId = (stored: unknown): string =>
  stored && String(stored) !== '0' ? String(stored) : '';

/**
 * Adds driver, co-driver and vehicle to a registration. If the row lacks one of them, the registration keeps its empty
 * record.
 */
const readJoinedRecords: FinalStep = (registration: Registration, context) => {
  // The names are those under `getObjects` below. The cast isn't checked, so a name changed in one
  // place has to be changed in the other.
  const { driver, coDriver, vehicle } = context as { driver: Driver; coDriver: Driver; vehicle: Vehicle };
  // `dbId` comes from the key of the joined row, here `driver__id`, and so tells whether there was
  // a driver at all. A key of 0 counts as none.
  if (driver.dbId) registration.driver = driver;
  if (coDriver.dbId) registration.coDriver = coDriver;
  if (vehicle.dbId) registration.vehicle = vehicle;
};

/**
 * Driver and co-driver use the same map and differ only by prefix: `driver__driver_no` and
 * `co_driver__driver_no` both end as `driverNo`, but in different objects. Each `dest` has to be a
 * name from `getObjects`.
 */
export const registrationMappings: MappingTable = {
  registration: {
    getObjects: [
      { name: 'driver', objectName: 'Driver' },
      { name: 'coDriver', objectName: 'Driver' },
      { name: 'vehicle', objectName: 'Vehicle' },
    ],
    setValues: { id: 'root.dbId', ...toRecord(registrationFields) },
    subMapping: [
      { sourcePropPrefix: 'driver__', dest: 'driver', map: 'driver' },
      { sourcePropPrefix: 'co_driver__', dest: 'coDriver', map: 'driver' },
      { sourcePropPrefix: 'vehicle__', dest: 'vehicle', map: 'vehicle' },
    ],
    final: [
      fillTexts(registrationFields),
      (registration: Registration, _context, row) => {
        // `deviceid` isn't in `registrationFields`, so this is the step that sets it; null, an
        // empty text and 0 all give an empty text.
        registration.deviceId = readDeviceId(row.deviceid);
      },
      readJoinedRecords,
      readJsonColumns({
        com_obj: ['comObj', asRecord('ComObject')],
        hub_com_obj: ['hubComObj', asRecord('ComObject')],
        reroute_com_obj: ['rerouteComObj', asRecord('ComObject')],
        add_info: ['registrationAddInfo', asRecord('RegistrationAddInfo')],
      }),
    ],
  },
  driver: {
    setValues: { id: 'root.dbId', ...toRecord(driverFields) },
    final: [
      fillTexts(driverFields),
      readJsonObject('json_obj', {
        signature: 'signature',
        preferredLanguage: 'preferredLanguage',
        driverLicenseCheckAppointment: ['driverLicenseCheck.appointment', asDateTime],
        driverLicenseCheckSeverity: 'driverLicenseCheck.severity',
        ...storedArchiveLists,
      }),
      (driver: Driver) => {
        // Gives the archive its class, so that it has the class's methods, and lists that weren't
        // stored get the values of a new `TachoArchiveLog`. This has to follow `readJsonObject`,
        // which fills the archive through its paths. Without an archive, nothing is created.
        if (driver.tachoArchiveLog)
          driver.tachoArchiveLog = Object.assign(new TachoArchiveLog(), driver.tachoArchiveLog);
      },
    ],
  },
  vehicle: {
    setValues: { id: 'root.dbId', ...toRecord(vehicleFields) },
    final: [
      fillTexts(vehicleFields),
      readJsonObject('json_obj', { vehicleExternalNo: 'vehicleExternalNo', fleets: 'fleets' }),
    ],
  },
};
