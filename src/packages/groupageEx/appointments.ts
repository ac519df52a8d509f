/*
 * Finds the appointment and opening hours that apply to stops, consignments or packages, and
 * prepares them for display. Items are first reduced to their consignments, then one appointment
 * is picked by a choice of earliest or latest, and for periods the same choice picks one period
 * within it. The choice comes from the arguments or, where these are missing, from the settings
 * "core.groupage.appointments". Comparing with a time follows its own rule and looks at the last
 * period of the list instead.
 */
import { type DateTime, moment } from '../../core/date';
import { JobCollection } from '../../model/data/groupage/jobCollection';
import type { OpeningHours } from '../../model/data/openingHours';
import type { Appointment, AppointmentPeriod } from '../../model/data/status/jobStatus';
import type { EtaData } from '../../model/data/task/transaction';
import { isLoadingCheckpoint } from '../../model/utils/groupage';
import type { GroupageModule } from './groupageEx';
import { type Item, type Items, tasksOf, toItems } from './items';

/** An appointment as pages show it: a time, or the beginning and the end of a period. */
export interface AppointmentTimes {
  timeOne?: DateTime | string | null;
  timeTwo?: DateTime | string | null;
  text?: string | null;
  recType?: string | null;
}

interface Choice {
  isLatest: boolean;
  byPeriodEnd: boolean;
}

/** Returns the given consignments, or the consignments of the given stops or packages. */
function jobsOf(items: Items): JobCollection {
  const list = toItems(items);
  const jobs = new JobCollection();
  // Only the first item is asked for its level, so a list must not mix consignments with other
  // tasks.
  const isGiven = list[0]?.getLevel() === 'job';
  for (const item of list) jobs.push(...(isGiven ? [item] : tasksOf(item, 'job')));
  return jobs;
}

/**
 * Periods count only for the type "PERIOD"; for other types an empty list makes callers fall back
 * to `dateTime`.
 */
const periodsOf = ({ recType, period }: Appointment): AppointmentPeriod[] =>
  recType === 'PERIOD' ? (period ?? []) : [];

/**
 * Chooses the earliest or the latest period. With `byPeriodEnd`, the ends are compared. If a period has no end, its
 * start is used.
 */
function choosePeriod(periods: readonly AppointmentPeriod[], { isLatest, byPeriodEnd }: Choice) {
  // The smallest key wins. For the latest period the keys are negated: ends at 10:00 and 12:00
  // become -10:00 and -12:00, so 12:00 sorts first. A period with neither time gets infinity and
  // goes to the end.
  const keyOf = ({ dateTime1, dateTime2 }: AppointmentPeriod) => {
    const time = (byPeriodEnd && dateTime2) || dateTime1;
    const key = time ? time.valueOf() : Number.POSITIVE_INFINITY;
    return isLatest && dateTime2 ? -key : key;
  };
  // Sorts a copy, because `sort` would otherwise reorder the periods of the appointment itself. An
  // empty list gives undefined.
  return [...periods].sort((a, b) => keyOf(a) - keyOf(b))[0];
}

const twoDigits = (value: number) => String(value).padStart(2, '0');

/** Appointments and opening hours of stops and consignments. */
export const appointments = {
  getOpeningTime(item?: Item | null, kind?: string): OpeningHours | null | undefined {
    if (!item) return undefined;
    // An explicit kind overrides the checkpoint; without one, a loading checkpoint means the
    // sender's hours.
    const isSender = kind ? kind === 'dispatcher' : isLoadingCheckpoint(item.checkpoint);
    // Only the first consignment is consulted. An item of level "pro" is not searched at all and
    // has no opening hours here.
    const [job] = (item.getLevel() as string) === 'pro' ? [] : tasksOf(item, 'job');
    const { openingHoursDispatcher, openingHoursAddressee } = job?.target ?? {};
    // If the sender's hours are wanted but missing, those of the addressee are returned.
    return (isSender && openingHoursDispatcher) || openingHoursAddressee || undefined;
  },

  /** Returns the opening hours as text, such as "08:00-17:30". */
  getOpeningTimeAsText(item: Item | null | undefined, isFirst?: boolean, kind?: string): string {
    const hours = this.getOpeningTime(item, kind);
    if (!hours) return '';
    const times = isFirst ? [hours.from1, hours.to1] : [hours.from2, hours.to2];
    // Missing or invalid times are dropped before joining, so a single valid time appears without
    // a dash, as in "08:00", and none gives an empty text.
    return times
      .map((time) => (time?.isValid() ? `${twoDigits(time.hours())}:${twoDigits(time.minutes())}` : ''))
      .filter(Boolean)
      .join('-');
  },

  // An explicit `isLatest` wins over the settings, and `byPeriodEnd` then follows it unless given:
  // true alone means the latest by period end, false alone the earliest by period start. If
  // `isLatest` is null or undefined, order and compared field are read from two separate settings.
  _getAppointmentChoice(isLatest?: boolean | null, byPeriodEnd?: boolean | null): Choice {
    if (isLatest !== null && isLatest !== undefined)
      return { isLatest, byPeriodEnd: byPeriodEnd ?? isLatest };
    const settings = this.mdSettings.getSettings('core.groupage.appointments');
    return {
      isLatest: settings?.appointmentSort === 'latest',
      byPeriodEnd: byPeriodEnd ?? settings?.appointmentSortPeriodField === 'latest',
    };
  },

  getAppointmentElement(
    items: Items,
    isLatest?: boolean | null,
    checkpoint?: string,
    byPeriodEnd?: boolean | null,
  ): Appointment | null {
    const jobs = jobsOf(items);
    if (jobs.length === 0) return null;
    const choice = this._getAppointmentChoice(isLatest, byPeriodEnd);
    const filters = this.mdSettings.getSettings('core.groupage.appointments')?.appointmentFilters;
    const find = choice.isLatest ? 'getLatestAppointment' : 'getYoungestAppointment';
    return jobs[find](jobs, checkpoint, filters, false, choice.byPeriodEnd);
  },

  /** @param format if set, times are returned as texts in this format */
  getAppointmentObject(
    items: Items,
    isLatest?: boolean | null,
    format?: string,
    checkpoint?: string,
    byPeriodEnd?: boolean | null,
  ): AppointmentTimes | undefined {
    const choice = this._getAppointmentChoice(isLatest, byPeriodEnd);
    // Passes on the choice already made, so the appointment and the period within it are picked by
    // the same rule.
    const appointment = this.getAppointmentElement(items, choice.isLatest, checkpoint, choice.byPeriodEnd);
    if (!appointment) return undefined;
    const show = (time?: DateTime | null) => (format && time ? time.format(format) : time);
    const { text, recType, dateTime } = appointment;
    const period = choosePeriod(periodsOf(appointment), choice);
    // An appointment without periods has one time only, and `timeTwo` is left out.
    if (!period) return { timeOne: show(dateTime), text, recType };
    return { timeOne: show(period.dateTime1), timeTwo: show(period.dateTime2), text, recType };
  },

  /** Returns the earliest appointment, despite the name. Without an appointment, all texts are empty. */
  getLatestAppointmentTime(
    items: Items,
    format = 'll',
    _all?: boolean,
    checkpoint?: string,
  ): AppointmentTimes {
    const nothing = { timeOne: '', timeTwo: '', text: '', recType: '' };
    // Passing false also makes the comparison use the start of periods, whatever the settings say.
    return this.getAppointmentObject(items, false, format, checkpoint) ?? nothing;
  },

  getLastetAppointmentTime(
    items: Items,
    format?: string,
    all?: boolean,
    checkpoint?: string,
  ): AppointmentTimes {
    // An undefined `format` still becomes "ll" through the default of the called method.
    return this.getLatestAppointmentTime(items, format, all, checkpoint);
  },

  /** Whether the appointment is before a time. */
  compareAppointmentWithDateTime(
    items: Items,
    isList: boolean,
    time: DateTime | null | undefined,
    isFirstOfTarget?: boolean,
    checkpoint?: string,
  ): boolean {
    const list = toItems(items);
    // Without `isList`, only the consignments of the first item are considered, even if more items
    // are given.
    const jobs = isList ? jobsOf(list) : jobsOf(list[0]);
    const appointment =
      !isList && isFirstOfTarget
        ? list[0]?.target.appointmentList?.[0]
        : jobs.getYoungestAppointment(jobs, checkpoint);
    // Without an appointment, or with an internal one, nothing can be overdue.
    if (!appointment || appointment.recType === 'INTERN') return false;
    // The last period in list order decides, by its end if it has one. With 08:00-10:00 and
    // 14:00-16:00 the limit is 16:00, so 15:00 gives false and 16:01 gives true.
    const last = periodsOf(appointment).slice(-1)[0];
    const due = last ? (last.dateTime2 ?? last.dateTime1) : appointment.dateTime;
    return !!due?.isValid() && !!time?.isValid() && due.isBefore(time);
  },

  getEtaData(item: object, _format?: string): EtaData | null | undefined {
    // An array is taken as the list of stops itself; for a single task its stops are looked up.
    // Either way only the first one counts.
    const [stop] = Array.isArray(item) ? item : tasksOf(item, 'tra');
    return (stop as { etaData?: EtaData | null } | undefined)?.etaData;
  },

  getArrivalDateTime: (): DateTime => moment(),

  /** Returns the time at which the driver opened the tour. */
  async getTourStartInfo(id: string): Promise<DateTime | undefined> {
    const history = await this.groupage.getCompleteStatusHistory('pro', id);
    // Takes the first match in the order of the history; if neither value occurs, the result is
    // undefined.
    const opened = history.find(({ value }) => value === 'OP' || value === 'OPG');
    return opened?.date;
  },
} satisfies ThisType<GroupageModule>;
