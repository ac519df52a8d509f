import type { DateTime } from '../../../core/date';
import type { Appointment, AppointmentPeriod } from '../status/jobStatus';
import type { Job } from '../task/job';
import { gather } from '../task/relatives';
import type { Transaction } from '../task/transaction';

/** Describes appointments that are ignored: their kind, and a period of the day. */
export interface AppointmentFilter {
  recType: string;
  /** "HH:mm" */
  startTime: string;
  endTime: string;
  /** Whether both ends of a period must be within the filter's time. If false, one end is enough. */
  periodFullEnclosed?: boolean;
  /** Whether the filter only applies to reminders. */
  blockReminderOnly?: boolean;
}

/** The filters for consignments, by checkpoint. */
export type AppointmentFilters = Record<string, { appointmentFilters: AppointmentFilter[] } | undefined>;

export interface AppointmentChoice {
  checkpoint?: string;
  filters?: AppointmentFilters | null;
  isReminder?: boolean;
  /** Whether periods are compared by their ends instead of their starts. */
  byPeriodEnd?: boolean;
}

const NO_APPOINTMENTS = ['INTERN', 'NOT_SPECIFIED'];

const secondsOfDay = (time: DateTime): number => time.hours() * 3600 + time.minutes() * 60 + time.seconds();

function readSeconds(text: string): number {
  const [hours, minutes] = String(text ?? '')
    .split(':')
    .map((part) => Number.parseInt(part, 10) || 0);
  return (hours ?? 0) * 3600 + (minutes ?? 0) * 60;
}

/** Whether a time is within the filter's time of day, which includes midnight if it ends earlier than it starts. */
function isInWindow(time: DateTime | null | undefined, { startTime, endTime }: AppointmentFilter): boolean {
  if (!time?.isValid()) return false;
  const [seconds, start, end] = [secondsOfDay(time), readSeconds(startTime), readSeconds(endTime)];
  return start <= end ? start <= seconds && seconds <= end : start <= seconds || seconds <= end;
}

const periodsOf = ({ recType, period }: Appointment): AppointmentPeriod[] | null =>
  recType === 'PERIOD' && period?.length ? period : null;

function isHit(appointment: Appointment, filter: AppointmentFilter): boolean {
  const periods = periodsOf(appointment);
  if (!periods) return isInWindow(appointment.dateTime, filter);
  return periods.some(({ dateTime1, dateTime2 }) => {
    const [start, end] = [isInWindow(dateTime1, filter), isInWindow(dateTime2, filter)];
    return filter.periodFullEnclosed ? start && end : start || end;
  });
}

function candidates(jobs: readonly Job[], choice: AppointmentChoice): Appointment[] {
  const { checkpoint, filters, isReminder } = choice;
  return gather([] as Appointment[], jobs, (job) => {
    const own = (filters?.[job.checkpoint]?.appointmentFilters ?? []).filter(
      (filter) => isReminder || !filter.blockReminderOnly,
    );
    return job.target.appointmentList.filter(
      (appointment) =>
        (!checkpoint || !appointment.checkpoint || appointment.checkpoint === checkpoint) &&
        !NO_APPOINTMENTS.includes(appointment.recType ?? '') &&
        !own.some((filter) => filter.recType === appointment.recType && isHit(appointment, filter)),
    );
  });
}

/** Returns the first or the last time of an appointment in milliseconds, as `pick` decides. */
function keyOf(appointment: Appointment, byPeriodEnd: boolean, pick: typeof Math.min): number | undefined {
  const periods = periodsOf(appointment);
  const times = periods
    ? periods.map(({ dateTime1, dateTime2 }) => (byPeriodEnd ? dateTime2 : dateTime1))
    : [appointment.dateTime];
  const known = times.filter((time) => time?.isValid()).map(Number);
  return known.length > 0 ? pick(...known) : undefined;
}

function choose(jobs: readonly Job[], choice: AppointmentChoice, isYoungest: boolean): Appointment | null {
  let chosen: Appointment | null = null;
  let chosenKey: number | undefined;
  for (const appointment of candidates(jobs, choice)) {
    const key = keyOf(appointment, choice.byPeriodEnd ?? !isYoungest, isYoungest ? Math.min : Math.max);
    const isBetter =
      !chosen ||
      (key !== undefined && (chosenKey === undefined || (isYoungest ? key < chosenKey : key > chosenKey)));
    if (!isBetter) continue;
    chosen = appointment;
    chosenKey = key;
  }
  return chosen;
}

/** Returns the earliest appointment. An appointment without a time is only returned if no appointment has a time. */
export const earliestAppointment = (
  jobs: readonly Job[],
  choice: AppointmentChoice = {},
): Appointment | null => choose(jobs, choice, true);

export const latestAppointment = (jobs: readonly Job[], choice: AppointmentChoice = {}): Appointment | null =>
  choose(jobs, choice, false);

/**
 * Returns the time of a stop's earliest appointment in milliseconds. Appointments for other checkpoints are ignored. If
 * the earliest appointment applies to every checkpoint, the result is undefined.
 */
export function appointmentTimeOfStop(stop: Transaction): number | undefined {
  const appointment = earliestAppointment(stop.job(), { checkpoint: stop.checkpoint });
  return appointment?.checkpoint === stop.checkpoint ? keyOf(appointment, false, Math.min) : undefined;
}

/** Compares two times. Returns a positive number if the first one is earlier. A missing time counts as the latest. */
export function compareTimes(time: number | undefined, other: number | undefined): number {
  if (time === other) return 0;
  return time === undefined || (other !== undefined && other < time) ? -1 : 1;
}
