import { type DateTime, parseDateTime } from '../../core/date';
import type { GroupageSet } from '../../model/data/groupage/groupageSet';
import type { Task } from '../../model/data/groupage/taskTypes';
import { findByRecType, type TypedTime } from '../../model/data/status/taskStatus';
import type { GroupageVm } from '../groupageVm';
import { setBack } from './statusTime';

interface Timestamp extends TypedTime {
  /** The driver does not know the time. */
  unknown?: boolean;
}

/** A time that the driver has entered. */
export interface EnteredTime {
  name: string;
  moment: DateTime;
  unknown?: boolean;
}

/** The lists of times in a status. Only some levels have them. */
interface DatedStatus {
  dateList?: TypedTime[];
  timestampList?: Timestamp[];
}

/** Adds an entry to a list, or changes the present entry of the same kind. */
function putEntry<Entry extends TypedTime>(list: Entry[] | null | undefined, entry: Entry): Entry[] {
  const entries = list ?? [];
  const held = findByRecType(entries, entry.recType);
  if (held) Object.assign(held, entry);
  else entries.push(entry);
  return entries;
}

/** Returns the last time of each kind, in ISO 8601. These times are kept when the task gets another status. */
const lastTimes = ({ currentStatus }: Task) =>
  (currentStatus.transferProps.dateTimes ?? {}) as Record<string, string | undefined>;

const findTimestamp = (task: Task | undefined, recType: string): Timestamp | null =>
  findByRecType((task?.currentStatus as DatedStatus | undefined)?.timestampList, recType);

/** Times of events at stops and with consignments, and times that the driver has entered. */
export const dates = {
  addDateTimeToStatus(task: Task, recType: string, datetime: DateTime): void {
    if (!['tra', 'job'].includes(task.getLevel())) return;
    const status = task.currentStatus as DatedStatus;
    status.dateList = putEntry(status.dateList, { datetime, recType });
    task.currentStatus.transferProps.dateTimes = { ...lastTimes(task), [recType]: datetime.toISOString() };
    task.changed = true;
  },

  /** @param isSetBack sets an arrival to an earlier time, if the settings demand it */
  addDateTimeToAllStatus(level: string, recType: string, time: DateTime, isSetBack = false): void {
    const datetime = isSetBack && recType === 'ARRIVAL' ? setBack(this.mdSettings, 'ANK', time) : time;
    for (const task of this.data().getDataForLevel(level)) this.addDateTimeToStatus(task, recType, datetime);
  },

  /** Adds the arrival time to consignments that are done for the customer, because the back-end needs it. */
  appendArrivalDateToCustomerDoneJobs(set?: GroupageSet | null): void {
    for (const job of (set ?? this.data()).job()) {
      const [stop] = job.transaction();
      const arrival = stop && lastTimes(stop).ARRIVAL;
      const { currentStatus } = job;
      if (arrival && currentStatus.hasGroupFlag('CUSTOMER_DONE') && !currentStatus.dateList?.length)
        this.addDateTimeToStatus(job, 'ARRIVAL', parseDateTime(arrival));
    }
  },

  addTimestampToStatus(task: Task, recType: string, datetime: DateTime, unknown = false): void {
    if (task.getLevel() === 'uni') return;
    const status = task.currentStatus as DatedStatus;
    status.timestampList = putEntry(status.timestampList, { datetime, unknown, recType });
    task.changed = true;
  },

  /** @param recType the kind of all these times; by default, the name of each time is its kind */
  setTimestampsToItem(
    task: Task | null | undefined,
    times: readonly EnteredTime[] | null | undefined,
    recType?: string,
  ): boolean {
    if (!task || !times?.length) return false;
    for (const { name, moment, unknown } of times)
      if (moment?.isValid()) this.addTimestampToStatus(task, recType || name, moment, unknown);
    return true;
  },

  getTimestampFromItem(task: Task | undefined, recType: string): DateTime | null {
    const datetime = findTimestamp(task, recType)?.datetime;
    return datetime?.isValid() ? datetime : null;
  },

  getUnknownTimestampFlagFromItem(task: Task | undefined, recType: string): boolean {
    return !!findTimestamp(task, recType)?.unknown;
  },
} satisfies ThisType<GroupageVm>;
