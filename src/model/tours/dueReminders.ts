import type { DateTime } from '../../core/date';
import type { groupage } from '../../settings/core/groupage';
import { earliestAppointment, latestAppointment } from '../data/groupage/appointments';
import type { Appointment } from '../data/status/jobStatus';
import type { Job } from '../data/task/job';
import type { EtaData, Transaction } from '../data/task/transaction';

const MINUTE = 60_000;
/** Appointments are checked again after this time, even if none is near. */
const MAX_CHECK_INTERVAL = 5 * MINUTE;

export interface DueAppointments {
  /**
   * `taskRefId`s of the consignments. In `groups`, consignments are in the same list if the driver sees their
   * appointments as one.
   */
  jobs: string[];
  groups: Record<string, string[]>;
  /** Milliseconds until the next check. */
  nextWakeUp: number;
}

/** Returns the time of an appointment, and a text that distinguishes it from others. */
function timeAndKeyOf(
  { recType, dateTime, period }: Appointment,
  isLatest: boolean,
): [DateTime | null, string] {
  if (recType !== 'PERIOD') return [dateTime ?? null, `${recType}-${dateTime?.unix()}`];
  let chosen: NonNullable<typeof period>[number] | undefined;
  const timeOf = (entry: typeof chosen) => (isLatest ? entry?.dateTime2 : entry?.dateTime1) ?? null;
  for (const entry of period ?? []) {
    const [time, best] = [timeOf(entry), timeOf(chosen)];
    if (time && (!best || (isLatest ? time.isAfter(best) : time.isBefore(best)))) chosen = entry;
  }
  return [timeOf(chosen), `PERIOD-${chosen?.dateTime1?.unix()}-${chosen?.dateTime2?.unix()}`];
}

/** Returns the consignments whose appointments are so near that the driver has to be reminded. */
export function findDueAppointments(
  jobs: readonly Job[],
  { reminder, appointments }: Pick<typeof groupage, 'reminder' | 'appointments'>,
  now: DateTime,
): DueAppointments {
  const { appointmentSort, appointmentSortPeriodField, appointmentFilters: filters } = appointments;
  const isLatest = appointmentSort === 'latest';
  const byPeriodEnd = (appointmentSortPeriodField || appointmentSort) === 'latest';
  const choose = isLatest ? latestAppointment : earliestAppointment;
  const found: DueAppointments = { jobs: [], groups: {}, nextWakeUp: MAX_CHECK_INTERVAL };
  for (const job of jobs) {
    const appointment = choose([job], { filters, isReminder: true, byPeriodEnd });
    if (!appointment) continue;
    const [time, key] = timeAndKeyOf(appointment, isLatest);
    if (!time?.isValid()) continue;
    const rest = time.diff(now) - reminder.preTime * MINUTE;
    if (rest > 0) {
      found.nextWakeUp = Math.min(found.nextWakeUp, rest);
      continue;
    }
    const owner = reminder.groupByTransaction ? job.transaction()[0] : job;
    const group = `${owner?.taskRefId}-${key}`;
    found.jobs.push(job.taskRefId);
    found.groups[group] = [...(found.groups[group] ?? []), job.taskRefId];
  }
  return found;
}

/**
 * Returns the stops that the vehicle reaches soon, and the milliseconds until the next reminder.
 *
 * @param field which of the estimated times is used
 */
export function findDueArrivals(
  stops: readonly Transaction[],
  preTime: number,
  field: keyof EtaData,
  now: DateTime,
): { currentTras: string[]; nextWakeupIn: number | null } {
  const currentTras: string[] = [];
  let nextWakeupIn: number | null = null;
  for (const { taskRefId, etaData, etaShown } of stops) {
    const time = etaData?.[field] as DateTime | null | undefined;
    if (etaShown || !time?.isValid()) continue;
    const rest = time.diff(now) - preTime * MINUTE;
    if (rest <= 0) currentTras.push(taskRefId);
    else nextWakeupIn = Math.min(rest, nextWakeupIn ?? rest);
  }
  return { currentTras, nextWakeupIn };
}
