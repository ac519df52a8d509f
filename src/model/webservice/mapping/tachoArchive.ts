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
import { namedAlike } from '../hostFields';

/** Returns a rule that copies these fields. The records themselves convert texts to times, and ignore missing ones. */
const takeOver = (...fields: Readonly<Record<string, string>>[]): MappingRule => ({
  setValues: toRecord(Object.assign({}, ...fields)),
});

const entry = namedAlike<TachoArchiveEntry>('type', 'hash', 'commentHashes');

const recording = {
  ...entry,
  ...namedAlike<TachoArchiveRecording>('eventFaultRecordPurpose', 'beginTime', 'endTime'),
  ...namedAlike<TachoArchiveRecording>('vehicleRegistrationNumber', 'driverCardNumber'),
};

const gradeFields: Record<string, string> = {};
for (const [name, grade] of Object.entries({
  ...namedAlike<DrivingStyle['grades']>('acceleratedPedalCycles', 'brakeDistance', 'brakeProfile'),
  ...namedAlike<DrivingStyle['grades']>('cruiseControlDistance', 'engineSpeedSpeedClass', 'rollDistance'),
  ...namedAlike<DrivingStyle['grades']>('maxSpeedDistance', 'speedCycles', 'stopFuelConsumptions'),
  ...namedAlike<DrivingStyle['grades']>('stops', 'total'),
}))
  gradeFields[`Grades.${name}`] = `grades.${grade}`;

/** Rules for the back-end's tachograph data, and for its ratings of driving styles. */
export const tachoArchiveMappings: MappingTable = {
  tachoArchiveInstruction: takeOver(
    entry,
    namedAlike<TachoArchiveInstruction>('violationHashes', 'timestamp', 'sendTimestamp'),
    namedAlike<TachoArchiveInstruction>('receivedTimestamp', 'readTimestamp', 'processedTimestamp'),
  ),
  tachoArchiveViolation: takeOver(
    entry,
    namedAlike<TachoArchiveViolation>('instructionHashes', 'text', 'description', 'shortDescription'),
    namedAlike<TachoArchiveViolation>('lawText', 'fineDriver', 'fineEntrepreneur'),
    namedAlike<TachoArchiveViolation>('timestamp', 'beginTime', 'endTime'),
  ),
  tachoArchiveOrganizerTask: {
    ...takeOver(entry, namedAlike<TachoArchiveOrganizerTask>('id', 'severity', 'vehicleRegistrationNumber')),
    subMapping: {
      source: 'Appointments',
      dest: 'root.appointmentList',
      map: 'tachoArchiveAppointments',
      objectName: 'TachoArchiveAppointment',
    },
  },
  tachoArchiveAppointments: {
    ...takeOver(namedAlike<TachoArchiveAppointment>('id', 'appointment')),
    subMapping: {
      source: 'Timestamps',
      dest: 'root.timestamps',
      map: 'tachoArchiveAppointmentTimestamps',
    },
  },
  tachoArchiveAppointmentTimestamps: takeOver(
    namedAlike<TachoArchiveAppointmentTimestamps>('deadlineSeverity', 'deadlineText', 'errorSeverity'),
    namedAlike<TachoArchiveAppointmentTimestamps>('errorText', 'warningSeverity', 'warningText'),
    namedAlike<TachoArchiveAppointmentTimestamps>('deadlineExceededTimestamp', 'doneTimestamp'),
    namedAlike<TachoArchiveAppointmentTimestamps>('errorTimestamp', 'warningTimestamp'),
  ),
  tachoArchiveSpecialActivities: {
    ...takeOver(
      entry,
      namedAlike<TachoArchiveSpecialActivity>('vehicleRegistrationNumber', 'driverCardNumber'),
      namedAlike<TachoArchiveSpecialActivity>('fromTime', 'toTime'),
    ),
    subMapping: { source: 'Signer', dest: 'root.signer', map: 'tachoArchiveSpecialActivitiesSigner' },
  },
  tachoArchiveSpecialActivitiesSigner: takeOver(
    namedAlike<TachoArchiveSpecialActivitySigner>('companyPosition', 'firstName', 'lastName'),
  ),
  tachoArchiveComments: {
    ...takeOver(
      namedAlike<TachoArchiveComment>('activityHash', 'hash', 'instructionHash', 'specialActivityHash'),
      namedAlike<TachoArchiveComment>('violationHash', 'subject', 'text', 'user', 'timestamp'),
      namedAlike<TachoArchiveComment>('deletedByUser'),
      { DeletedTimestamp: 'deletedTime' },
    ),
    subMapping: {
      source: 'Documents',
      dest: 'root.documentList',
      map: 'tachoArchiveCommentsDocument',
      objectName: 'TachoArchiveCommentDocument',
    },
  },
  tachoArchiveCommentsDocument: takeOver(
    namedAlike<TachoArchiveCommentDocument>('id', 'commentId', 'content', 'timestamp'),
    namedAlike<TachoArchiveCommentDocument>('fileHash', 'fileName', 'fileType'),
  ),
  tachoArchiveEvents: takeOver(recording, namedAlike<TachoArchiveEvent>('similarEventNumbers')),
  tachoArchiveFaults: takeOver(recording),
  tachoArchiveDriverEvents: takeOver(
    entry,
    namedAlike<TachoArchiveDriverEvent>('vehicleRegistrationNumber', 'driverCardNumber', 'timestamp'),
  ),
  drivingStyle: {
    setValues: toRecord({
      ...namedAlike<DrivingStyle>('distance', 'driverRank'),
      Consumption: 'fuelConsumption',
      MotionFuelConsumptions: 'motionFuelConsumption',
      ...gradeFields,
    }),
    final(style: DrivingStyle, _context, { Period }: { Period?: { From?: string; To?: string } }) {
      if (Period?.From) style.period.from = parseDateTime(Period.From);
      if (Period?.To) style.period.to = parseDateTime(Period.To);
    },
  },
};
