/*
 * Builds the settings of the tachograph archive: its icon, the period shown, the tables of icons
 * and the types to request from the back-end. The keys of the icon tables serve as request lists
 * too, so a new key changes both what is shown and what is asked for. The icon appears only if the
 * archive is enabled and has instructions. The offset in days is half the leap, rounded up and
 * returned as text: a leap of 7 gives '4', one of 30 gives '15'.
 */
import { on } from '../builders/values';
import { tachoArchiveFooters } from './tachoArchiveFooters';

/**
 * Puts the common prefix before each name, so 'collision' becomes 'mox_icons_collision'. The type
 * parameter keeps the exact keys, so a mistyped key is noticed where the table is used by name.
 */
const icons = <Type extends string>(names: Record<Type, string>) => {
  // A copy, so that the table passed in keeps its short names.
  const classes = { ...names };
  // Overwrites existing keys only, which leaves their order as written. That matters because
  // `Object.keys` turns the tables into request lists.
  for (const type in classes) classes[type] = `mox_icons_${names[type]}`;
  return classes;
};

/** The icons of violations. The app asks the back-end for the types of violations in this order. */
const violationIcons = () =>
  icons({
    ACTIVITY_COLLISION: 'collision',
    VEHCILE_CHECK_AS_WORK: 'vehicle_check',
    COUNTRY_CODE_FOR_WORK_BEGIN: 'tacho_corrections',
    COUNTRY_CODE_FOR_WORK_END: 'tacho_corrections',
    GAPS_ON_DRIVER_CARD: 'driver_card_missing_data',
    DRIVING_WITHOUT_DRIVER_CAR: 'driver_card_problem',
    FOREIGN_VEHICLES: 'truck_problem',
    STEERING_SECTION_VIOLATION: 'time_period',
    DAILY_DRIVING_TIME_VIOLATION: 'calendar_day',
    SHIFT_TIME_VIOLATION: 'drive_work_time',
    SHIFT_TIME_MULTI_DRIVER_OPERATION_VIOLATION: 'driver',
    BIWEEKLY_DRIVING_TIME_VIOLATION_90: 'drive_work_time',
    WEEKLY_REST_PERIOD: 'resttime',
    WORKING_TIME_VIOLATION: 'work',
    WORKING_TIME_TO_16_WEEKS_VIOLATION: 'work',
    SPEEDING_MASS_STORAGE_EVENT: 'speeding',
    GENERIC: 'tacho_errors',
    WORKING_BREAK_NOT_OBSERVED_30M_BY_UPTOINCLUDE_9H: 'resttime',
    WORKING_BREAK_NOT_OBSERVED_45M_BY_OVER_9H: 'resttime',
    WORKED_MORE_THAN_6H_AT_A_TIME: 'resttime',
    WORKED_MORE_THAN_10H: 'resttime',
    WORKED_MORE_THAN_60H_A_CALENDARWEEK: 'resttime',
    WEEKLY_DRIVING_TIME_VIOLATION_56: 'drivetime',
    WEEKLY_REST_NOT_COMPENSATED_VIOLATION: 'resttime',
    TO_MANY_REDUCTION_OF_WEEKLY_REST_PERIOD_VIOLATION: 'resttime',
    MORE_THAN_SIX_SHIFTS_BEFORE_WEEKLY_REST_VIOLATION: 'drive_work_time',
    TO_MANY_REDUCTION_OF_DAILY_REST_PERIOD_VIOLATION: 'resttime',
    DAILY_REST_PERIOD: 'resttime',
  });

/**
 * COMPANY_CARD_EXPIRY has an icon but is filtered out of the request in `webservice`. The other
 * keys are requested in this order.
 */
const appointmentIcons = () =>
  icons({
    DRIVER_CARD_DOWNLOAD: 'driver_card_download',
    CHECK_DRIVING_LICENCE: 'driver_card',
    DRIVING_LICENCE_EXPIRY: 'driver_card_problem',
    DRIVER_CARD_EXPIRY: 'driver_card_problem',
    TACHO_CALIBRATION: 'tacho_corrections',
    MASS_STORAGE_DOWNLOAD: 'tacho_download',
    COMPANY_CARD_EXPIRY: 'driver_card_problem',
    BKRFQG_MODUL_1: 'appointment',
    BKRFQG_MODUL_2: 'appointment',
    BKRFQG_MODUL_3: 'appointment',
    BKRFQG_MODUL_4: 'appointment',
    BKRFQG_MODUL_5: 'appointment',
  });

/**
 * All types have the same icon, yet each key is needed, since it also makes the app request that
 * type.
 */
const specialActivityIcons = () =>
  icons({
    SICK_LEAVE: 'document',
    VACATION: 'document',
    VACATION_OR_BREAK: 'document',
    STEERING: 'document',
    OTHER_ACTIVITY: 'document',
    AVAILABLE: 'document',
  });

/**
 * Returns the types of events and faults that a tachograph records, by the device to which they belong. Some are
 * misspelt, as at the back-end.
 */
const recordedTypes = () => {
  // The names of one device are separated by exactly one blank. A second blank would create an
  // empty name and so a type that ends in an underscore. NO_FURTHER_INFORMATION occurs under every
  // device, which is why a name means nothing without its device.
  const types: Record<string, string> = {
    GENERAL_EVENTS:
      'NO_FURTHER_INFORMATION INSERTING_AN_INVALID_CARD CARD_CONFLICT TIME_OVERLAP STEERING_WITHOUT_A_SUITABLE_CARD INSERTING_THE_CARD_WHILE_DRIVING LAST_OPERATION_NOT_COMPLETED_CORRECTLY SPEEDING POWER_INTERRUPTION DATA_ERROR_PATH_AND_SPEED DATA_ERROR_VEHICLE_MOVEMENT TIME_MISSMATCH',
    SECURITY_BREACH_VEHICLE_UNIT:
      'NO_FURTHER_INFORMATION FAILED_AUTHENTICATION_OF_MOTION_SENSOR_AND_OR_SPEED_SENSOR TACHOGRAPH_CARD_AUTHENTICATION_ERROR UNAUTHORISED_MODIFICATION_OF_THE_MOTION_SENSOR_AND_OR_SPEED_SENSOR INTEGRITY_ERROR_OF_CARD_DATA_INPUT_DATA INTEGRITY_ERROR_OF_STORED_USER_DATA INTERNAL_DATA_TRANSMISSION_ERROR UNAUTHORIZED_OPENING_OF_THE_HOUSING HARDWARE_MANIPULATION',
    SECURITY_BREACHING_SENSOR:
      'NO_FURTHER_INFORMATION FAILED_AUTHENTICATION INTEGRITY_ERROR_OF_THE_MEMORY_DATA INTERNAL_DATA_TRANSMISSION_ERROR UNAUTHORIZED_OPENING_OF_THE_HOUSING HARDWARE_MANIPULATION',
    MALFUNCTIONS_CONTROL_UNIT:
      'NO_FURTHER_INFORMATION FE_INTERNAL_FAULT PRINTER_FAULT DISPLAY_FAULT DOWNLOAD_FAILURE SENSOR_FAULT',
    CARD_GLITCHES: 'NO_FURTHER_INFORMATION',
    GNSS_ERROR:
      'NO_FURTHER_INFORMATION INTERNAL_RECEIVER EXTERNAl_RECEIVER COMMUNICATION_EXTERNAL_GNSS MISSIBG_POSITION_DATA MANIPULATION ISSUED_CERTIFICAT',
    REMOTE_COMMUNICATION_MODULE: 'NO_FURTHER_INFORMATION ERROR COMMUNICATION_ERROR',
    ITS: 'NO_FURTHER_INFORMATION',
  };
  // Joins device and name, so CARD_GLITCHES yields CARD_GLITCHES_NO_FURTHER_INFORMATION. Spreading
  // the lists into `concat` flattens them by one level, and the typed empty array makes the result
  // a string[].
  return ([] as string[]).concat(
    ...Object.keys(types).map((device) => types[device].split(' ').map((type) => `${device}_${type}`)),
  );
};

/**
 * Describes which data are requested and how often. The age of 43200 minutes is 30 days (43200 /
 * 60 / 24), the same span as `maxLeap`, but in another unit, so change them with care. Events and
 * faults request the same list, because `recordedTypes` does not tell the two apart. An icon added
 * to the table of violations is requested without a further change here.
 */
const webservice = () => ({
  ageOfInstructions: 43200, // minutes
  instructionReqTypes: ['DRIVER_LETTER'],
  violationReqTypes: Object.keys(violationIcons()),
  organizerReqTypes: Object.keys(appointmentIcons()).filter((type) => type !== 'COMPANY_CARD_EXPIRY'),
  specialActivityReqTypes: Object.keys(specialActivityIcons()),
  eventReqTypes: recordedTypes(),
  faultReqTypes: recordedTypes(),
  driverEventReqTypes: [] as string[],
  dataTypeIncludes: {
    ...on('instructions', 'violations', 'organizerTasks', 'specialActivities'),
    ...on('comments', 'events', 'faults', 'driverEvents'),
  },
  timestampTypesForInitialReq: ['NEW', 'SEND', 'RECEIVED', 'READ', 'PROCESSED'],
  timestampTypesForUpdate: ['NEW'],
  commentReqDelay: 4, // seconds
  driverEventReqDelay: 4,
});

/**
 * Used for both the colour and the animation, so the icon turns red and pulses under the same
 * condition. It needs no brackets before the ? of the animation, because the comparison binds more
 * tightly.
 */
const hasUnread = '$root.tachoArchiveLog.tachoArchiveUnreadInstructionList().length > 0';

/**
 * Settings for the tachograph archive, which contains instructions of the office for the driver, and data of the
 * tachograph.
 */
export const tachoArchiveLog = () => ({
  enabled: false,
  iconVisible:
    'function(){if(self.enabled && self.tachoArchiveInstructionList().length > 0){return true;}return false;}()',
  iconCss: `{'mox_icons_inspections': true, 'mox-red': ${hasUnread}}`,
  iconStyle: `{'animation': ${hasUnread} ? 'pulse 2s linear infinite' : ''}`,
  oldestEntryFirst: false,
  maxLeap: '30', // days
  minLeap: '7', // days
  offsetDays: 'function(){return String(Math.ceil(self.leap() / 2));}()',
  closeOnRegChg: "function(){return(changedItems.driverNo === 'unregistered');}()",
  commentTextPhotoOnly: 'photo',
  ...on('noFutureEntries', 'singleCommentForInstruction', 'presetLastComment'),
  ...on('showAutoCloseHint', 'popupInstructions'),
  violationIcons: violationIcons(),
  appointmentIcons: appointmentIcons(),
  appointmentColor: {
    doneAppointments: 'mox-green',
    severityDeadline: 'mox-red',
    severityWarning: 'mox-orange',
    severityOK: 'mox-text',
  },
  specialActivityIcons: specialActivityIcons(),
  webservice: webservice(),
  ...tachoArchiveFooters(),
});
