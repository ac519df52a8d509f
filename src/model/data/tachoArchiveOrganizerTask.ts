import type { DateTime } from '../../core/date';
import { JSONProperty } from '../../core/json';
import { archiveTime, TachoArchiveEntry, TachoArchiveRecord } from './tachoArchiveRecord';

/**
 * When an appointment becomes urgent, with the texts that are shown then. If `doneTimestamp` is valid, the appointment
 * is done.
 */
export class TachoArchiveAppointmentTimestamps extends TachoArchiveRecord {
  deadlineSeverity = '';
  deadlineText = '';
  errorSeverity = '';
  errorText = '';
  warningSeverity = '';
  warningText = '';
  @archiveTime() deadlineExceededTimestamp!: DateTime;
  @archiveTime() doneTimestamp!: DateTime;
  @archiveTime() errorTimestamp!: DateTime;
  @archiveTime() warningTimestamp!: DateTime;
}

export class TachoArchiveAppointment extends TachoArchiveRecord {
  id = '';
  @JSONProperty(TachoArchiveAppointmentTimestamps) timestamps = new TachoArchiveAppointmentTimestamps();
  @archiveTime() appointment!: DateTime;
}

/** Returns the time of a task: the deadline of its first appointment, or else the appointment's own time. */
function leadingTime({ appointmentList: [first] }: TachoArchiveOrganizerTask): DateTime | undefined {
  const deadline = first?.timestamps.deadlineExceededTimestamp;
  return deadline?.isValid() ? deadline : first?.appointment;
}

/** A task of the back-end's organizer. Its hash is the id of the first appointment. */
export class TachoArchiveOrganizerTask extends TachoArchiveEntry {
  id = 0;
  /** "DEADLINE", "WARNING", or another text if nothing is urgent. */
  severity = '';
  vehicleRegistrationNumber = '';
  @JSONProperty([TachoArchiveAppointment]) appointmentList: TachoArchiveAppointment[] = [];
  @archiveTime(leadingTime) timestamp!: DateTime;
}
