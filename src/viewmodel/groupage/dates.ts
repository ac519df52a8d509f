import { type DateTime, parseDateTime } from '../../core/date';
import type { GroupageSet } from '../../model/data/groupage/groupageSet';
import type { Task } from '../../model/data/groupage/tasks';
import { findByRecType, type TypedTime } from '../../model/data/status/taskStatus';
import type { GroupageVm } from '../groupageVm';
import { setBack } from './statusTime';

interface Timestamp extends TypedTime {
  /** The driver does not know the time. */
  unknown?: boolean;
}

/** What the driver has entered. */
export interface EnteredTime {
  name: string;
  moment: DateTime;
  unknown?: boolean;
}

/** Only some levels have such lists. */
interface DatedStatus {
  dateList?: TypedTime[];
  timestampList?: Timestamp[];
}

/** There is one entry of each kind. */
function putEntry<Entry extends TypedTime>(list: Entry[] | null | undefined, entry: Entry): Entry[] {
  const entries = list ?? [];
  const held = findByRecType(entries, entry.recType);
  if (held) Object.assign(held, entry);
  else entries.push(entry);
  return entries;
}

/** The last time of each kind, whatever the status has become since; in ISO 8601. */
const lastTimes = ({ currentStatus }: Task) =>
  (currentStatus.transferProps.dateTimes ?? {}) as Record<string, string | undefined>;

const findTimestamp = (task: Task | undefined, recType: string): Timestamp | null =>
  findByRecType((task?.currentStatus as DatedStatus | undefined)?.timestampList, recType);

/** When something happened at a stop or with a consignment, and what else the driver knows of times. */
export const dates = {
  addDateTimeToStatus(task: Task, recType: string, datetime: DateTime): void {
    if (!['tra', 'job'].includes(task.getLevel())) return;
    const status = task.currentStatus as DatedStatus;
    status.dateList = putEntry(status.dateList, { datetime, recType });
    task.currentStatus.transferProps.dateTimes = { ...lastTimes(task), [recType]: datetime.toISOString() };
    task.changed = true;
  },

  /** @param isSetBack arrivals count as earlier, if the settings say so */
  addDateTimeToAllStatus(level: string, recType: string, time: DateTime, isSetBack = false): void {
    const datetime = isSetBack && recType === 'ARRIVAL' ? setBack(this.mdSettings, 'ANK', time) : time;
    for (const task of this.data().getDataForLevel(level)) this.addDateTimeToStatus(task, recType, datetime);
  },

  /** The back-end wants to know when the driver came to a customer whose consignments are done. */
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

  /** @param recType takes the place of the names of the entered times */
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
