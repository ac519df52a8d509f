/*
 * Builds the table of rules by which the object mapper turns tachograph archive elements and
 * driving style ratings into records. Most rules are plain copies: copyFields merges small maps
 * whose keys are the back-end's names and whose values are the record's members, so field groups
 * can be shared between rules. Nested parts go through subMapping, whose map text must match
 * another key of this table: an organizer task leads to its appointments, and each of those to its
 * timestamps. The driving style rule also has a final step, because its period needs parsing.
 */
import { parseDateTime } from '../../../core/date';
import { type MappingRule, type MappingTable, toRecord } from '../../../core/objectMapper';
import type { DrivingStyle } from '../../data/drivingStyle';
import type { TachoArchiveComment, TachoArchiveCommentDocument } from '../../data/tachoArchiveComment';
import type { TachoArchiveDriverEvent } from '../../data/tachoArchiveDriverEvent';
import type { TachoArchiveEvent } from '../../data/tachoArchiveEvent';
import type { TachoArchiveInstruction } from '../../data/tachoArchiveInstruction';
import type {
  TachoArchiveAppointment,
  TachoArchiveAppointmentTimestamps,
  TachoArchiveOrganizerTask,
} from '../../data/tachoArchiveOrganizerTask';
import type { TachoArchiveEntry, TachoArchiveRecording } from '../../data/tachoArchiveRecord';
import type {
  TachoArchiveSpecialActivity,
  TachoArchiveSpecialActivitySigner,
} from '../../data/tachoArchiveSpecialActivity';
import type { TachoArchiveViolation } from '../../data/tachoArchiveViolation';
import { hostFields } from '../hostFields';

/** Returns a rule that copies these fields. The records themselves convert texts to times, and ignore missing texts. */
const copyFields = (...fields: Readonly<Record<string, string>>[]): MappingRule => ({
  setValues: toRecord(Object.assign({}, ...fields)),
});

/**
 * Fields shared by the instructions, violations, organizer tasks, special activities and driver
 * events, and through recording by the events and faults. Comments do not use it, as they copy a
 * hash but neither a type nor commentHashes. A name added here is therefore read for all of those
 * kinds at once.
 */
const entry = hostFields<TachoArchiveEntry>('type', 'hash', 'commentHashes');

/**
 * The events and faults use this group, since they cover a span from beginTime to endTime. Driver
 * events have a single timestamp instead, so they start from entry and list their own fields.
 * Spreading entry keeps the map flat, which copyFields needs because it merges only the top level.
 */
const recording = {
  ...entry,
  ...hostFields<TachoArchiveRecording>('eventFaultRecordPurpose', 'beginTime', 'endTime'),
  ...hostFields<TachoArchiveRecording>('vehicleRegistrationNumber', 'driverCardNumber'),
};

/**
 * Has to be filled before the table below is built, because the drivingStyle rule spreads it, and
 * a spread copies only the entries that exist at that moment.
 */
const gradeFields: Record<string, string> = {};
// The grades are nested on both sides, so both the source and the destination need a prefix. For
// example, the pair Total and total becomes Grades.Total, which is copied to grades.total. Without
// the prefixes, the names would be looked up beside Distance and Consumption at the top of the
// element.
for (const [name, grade] of Object.entries({
  ...hostFields<DrivingStyle['grades']>('acceleratedPedalCycles', 'brakeDistance', 'brakeProfile'),
  ...hostFields<DrivingStyle['grades']>('cruiseControlDistance', 'engineSpeedSpeedClass', 'rollDistance'),
  ...hostFields<DrivingStyle['grades']>('maxSpeedDistance', 'speedCycles', 'stopFuelConsumptions'),
  ...hostFields<DrivingStyle['grades']>('stops', 'total'),
}))
  gradeFields[`Grades.${name}`] = `grades.${grade}`;

/** Rules for the back-end's tachograph data, and for its ratings of driving styles. */
export const tachoArchiveMappings: MappingTable = {
  tachoArchiveInstruction: copyFields(
    entry,
    hostFields<TachoArchiveInstruction>('violationHashes', 'timestamp', 'sendTimestamp'),
    hostFields<TachoArchiveInstruction>('receivedTimestamp', 'readTimestamp', 'processedTimestamp'),
  ),
  tachoArchiveViolation: copyFields(
    entry,
    hostFields<TachoArchiveViolation>('instructionHashes', 'text', 'description', 'shortDescription'),
    hostFields<TachoArchiveViolation>('lawText', 'fineDriver', 'fineEntrepreneur'),
    hostFields<TachoArchiveViolation>('timestamp', 'beginTime', 'endTime'),
  ),
  tachoArchiveOrganizerTask: {
    ...copyFields(
      entry,
      hostFields<TachoArchiveOrganizerTask>('id', 'severity', 'vehicleRegistrationNumber'),
    ),
    subMapping: {
      source: 'Appointments',
      dest: 'root.appointmentList',
      map: 'tachoArchiveAppointments',
      objectName: 'TachoArchiveAppointment',
    },
  },
  tachoArchiveAppointments: {
    ...copyFields(hostFields<TachoArchiveAppointment>('id', 'appointment')),
    subMapping: {
      source: 'Timestamps',
      dest: 'root.timestamps',
      map: 'tachoArchiveAppointmentTimestamps',
    },
  },
  tachoArchiveAppointmentTimestamps: copyFields(
    hostFields<TachoArchiveAppointmentTimestamps>('deadlineSeverity', 'deadlineText', 'errorSeverity'),
    hostFields<TachoArchiveAppointmentTimestamps>('errorText', 'warningSeverity', 'warningText'),
    hostFields<TachoArchiveAppointmentTimestamps>('deadlineExceededTimestamp', 'doneTimestamp'),
    hostFields<TachoArchiveAppointmentTimestamps>('errorTimestamp', 'warningTimestamp'),
  ),
  tachoArchiveSpecialActivities: {
    ...copyFields(
      entry,
      hostFields<TachoArchiveSpecialActivity>('vehicleRegistrationNumber', 'driverCardNumber'),
      hostFields<TachoArchiveSpecialActivity>('fromTime', 'toTime'),
    ),
    subMapping: { source: 'Signer', dest: 'root.signer', map: 'tachoArchiveSpecialActivitiesSigner' },
  },
  tachoArchiveSpecialActivitiesSigner: copyFields(
    hostFields<TachoArchiveSpecialActivitySigner>('companyPosition', 'firstName', 'lastName'),
  ),
  tachoArchiveComments: {
    ...copyFields(
      hostFields<TachoArchiveComment>('activityHash', 'hash', 'instructionHash', 'specialActivityHash'),
      hostFields<TachoArchiveComment>('violationHash', 'subject', 'text', 'user', 'timestamp'),
      hostFields<TachoArchiveComment>('deletedByUser'),
      { DeletedTimestamp: 'deletedTime' },
    ),
    subMapping: {
      source: 'Documents',
      dest: 'root.documentList',
      map: 'tachoArchiveCommentsDocument',
      objectName: 'TachoArchiveCommentDocument',
    },
  },
  tachoArchiveCommentsDocument: copyFields(
    hostFields<TachoArchiveCommentDocument>('id', 'commentId', 'content', 'timestamp'),
    hostFields<TachoArchiveCommentDocument>('fileHash', 'fileName', 'fileType'),
  ),
  tachoArchiveEvents: copyFields(recording, hostFields<TachoArchiveEvent>('similarEventNumbers')),
  tachoArchiveFaults: copyFields(recording),
  tachoArchiveDriverEvents: copyFields(
    entry,
    hostFields<TachoArchiveDriverEvent>('vehicleRegistrationNumber', 'driverCardNumber', 'timestamp'),
  ),
  drivingStyle: {
    setValues: toRecord({
      ...hostFields<DrivingStyle>('distance', 'driverRank'),
      Consumption: 'fuelConsumption',
      MotionFuelConsumptions: 'motionFuelConsumption',
      ...gradeFields,
    }),
    // Receives the record with its copied values, and the element it was read from. The period is
    // optional in the element, but style.period must already exist in the record, because only its
    // two ends are assigned here.
    final(style: DrivingStyle, _context, { Period }: { Period?: { From?: string; To?: string } }) {
      // The optional chaining covers a missing or null period, and the check skips a missing, null
      // or empty start. In these cases, the record keeps the value it had.
      if (Period?.From) style.period.from = parseDateTime(Period.From);
      // Tested apart from the start, so a period that is open at one side still delivers its other
      // end.
      if (Period?.To) style.period.to = parseDateTime(Period.To);
    },
  },
};
