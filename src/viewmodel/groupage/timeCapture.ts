import { type DateTime, moment, parseDateTime } from '../../core/date';
import { listOf, type OneOrMore } from '../../core/oneOrMore';
import type { Task } from '../../model/data/groupage/taskTypes';
import type { TransactionStatus } from '../../model/data/status/transactionStatus';
import type { GroupageVm } from '../groupageVm';

/** The formats in which the driver sees and types dates and times. */
const DATE = 'L';
const TIME = 'LT';

/** If a typed time is at least this many hours ahead, the driver means yesterday. */
const HOURS_OF_YESTERDAY = 12;

const readTime = (date: string, time: string, isStrict = false): DateTime =>
  moment(`${date} ${time}`, `${DATE} ${TIME}`, isStrict);

/** Returns the arrival time of a stop, even if it has another status by now. */
function findArrival({ currentStatus }: Task): DateTime | undefined {
  const entry = (currentStatus as Partial<TransactionStatus>).getDateTime?.('ARRIVAL');
  if (entry) return entry.datetime;
  const { ARRIVAL } = (currentStatus.transferProps.dateTimes ?? {}) as Record<string, string | undefined>;
  return ARRIVAL ? parseDateTime(ARRIVAL) : undefined;
}

/** Times of arrival and departure, from the clock or typed by the driver. */
export const timeCapture = {
  setInitialDateTime(withDate?: boolean, withTime?: boolean): true {
    const now = moment();
    for (const kind of ['arrival', 'departure'] as const) {
      if (withDate) this[`${kind}Date`](now.format(DATE));
      if (withTime) this[`${kind}Time`](now.format(TIME));
    }
    return true;
  },

  /**
   * @param withDeparture also sets the departure time
   * @param level sets the time of all tasks of this level; if it is missing, of the given items
   */
  setArrivalTime(withDeparture?: boolean, level?: string | null, items?: OneOrMore<Task>): true {
    this._fillUntyped('arrival');
    this.dateTimeArrival = this.getArrivalDateTime();
    this._addManualTime('MANUAL_ARRIVAL', this.getArrivalDateTime(), level, items);
    return withDeparture ? this.setDepartureTime(level, items) : true;
  },

  setDepartureTime(level?: string | null, items?: OneOrMore<Task>): true {
    this._fillUntyped('departure');
    this._addManualTime('MANUAL_DEPARTURE', this.getDepartureDateTime(), level, items);
    return true;
  },

  /** Sets the present date and time, but keeps those that the driver has typed. */
  _fillUntyped(kind: 'arrival' | 'departure'): void {
    const now = moment();
    if (!this.manualTimeCapture()) this[`${kind}Time`](now.format(TIME));
    if (this.manualDateCapture()) return;
    this[`${kind}Date`](now.format(DATE));
    const captured = this._readCaptured(kind);
    if (captured.isValid()) this[`${kind}Date`](captured.format(DATE));
  },

  /**
   * Returns the time of arrival or departure. Just after midnight, a time late in the evening is from yesterday, unless
   * the driver has typed a date.
   */
  _readCaptured(kind: 'arrival' | 'departure'): DateTime {
    const time = readTime(this[`${kind}Date`](), this[`${kind}Time`]());
    const isAhead = !this.manualDateCapture() && time.diff(moment(), 'hours', true) >= HOURS_OF_YESTERDAY;
    return isAhead ? time.subtract(1, 'day') : time;
  },

  _addManualTime(recType: string, time: DateTime, level?: string | null, items?: OneOrMore<Task>): void {
    if (level) this.addDateTimeToAllStatus(level, recType, time);
    else for (const item of listOf(items)) this.addDateTimeToStatus(item, recType, time);
  },

  getArrivalDateTime(): DateTime {
    return this._readCaptured('arrival');
  },

  getDepartureDateTime(): DateTime {
    return this._readCaptured('departure');
  },

  /**
   * Returns the first arrival at any of the stops. Without one, returns the time at which the vehicle has stopped, if
   * the settings allow that.
   */
  getArrivalDateTimeForCopy(items?: readonly Task[] | null): DateTime | false {
    if (!items) return false;
    const arrivals = Array.from(items, findArrival).filter((time) => time?.isValid());
    if (arrivals.length > 0) return arrivals.reduce((first, time) => (time!.isBefore(first) ? time : first))!;
    const countsHalts = this.mdSettings.getSettings('core.groupage.implicitArrivalTimeIsLastHaltTime');
    return (countsHalts && this.model.getDrivingState() === 0 && this.model.getLastHaltTime()) || false;
  },

  setStatusTime(time: DateTime): true {
    this.statusDate(time.format(DATE));
    this.statusTime(time.format(TIME));
    return true;
  },

  /** Sets the time of stops and consignments to the one that the driver has typed. */
  async changeStatusTime(): Promise<void> {
    if (!this.statusTimeChanged()) return;
    this._getProcessing();
    const time = readTime(this.statusDate(), this.statusTime(), true);
    if (!time.isValid()) throw new Error('No status time is entered');
    const set = this.data();
    for (const task of [...set.tra(), ...set.job()]) {
      const { currentStatus } = task;
      currentStatus.datetime = time;
      if (currentStatus.done) currentStatus.done = time;
      if (currentStatus.getDateTime('ARRIVAL')) this.addDateTimeToStatus(task, 'ARRIVAL', time);
      task.changed = true;
    }
    this.statusTimeChanged(false);
    await this.saveData();
  },
} satisfies ThisType<GroupageVm>;
