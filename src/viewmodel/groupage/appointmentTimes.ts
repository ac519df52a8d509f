import { sprintf } from 'sprintf-js';
import { type DateTime, moment, parseDateTime } from '../../core/date';
import type { Transaction } from '../../model/data/task/transaction';
import type { GroupageVm } from '../groupageVm';

/** When a stop or a consignment is due: at a time, or between two. */
export interface ShownAppointment {
  timeOne?: DateTime | null;
  timeTwo?: DateTime | null;
}

/** How far away an appointment is. */
export interface AppointmentDistance {
  hours: number;
  minutes: number;
  /** There is still time. */
  before: boolean;
}

const HOUR = 60;

/** A minute that has begun counts as long as there is time. A single hour is shown as 60 minutes then. */
export function measureDistance(time: DateTime, now: DateTime): AppointmentDistance {
  const before = time.isAfter(now);
  const total = Math.abs(time.diff(now, 'minutes')) + Number(before);
  const hours = before && total === HOUR ? 0 : Math.floor(total / HOUR);
  return { hours, minutes: total - hours * HOUR, before };
}

/** The icons, by the hour until which they show. */
const scheduleIcons: readonly [hour: number, name: string][] = [
  [8, 'eight'],
  [9, 'nine'],
  [10, 'ten'],
  [15, 'twelve'],
  [23, 'sixteen'],
];

/** How pages show that an appointment comes, or has passed. */
export const appointmentTimes = {
  /**
   * @param value a time, or an appointment
   * @param format for hours and minutes
   */
  getCurrentStatusTime(
    value?: DateTime | string | ShownAppointment | null,
    isAppointment?: boolean,
    format = '%dh\u00a0%02.2dm',
  ): string {
    if (!value || value === '0') return '';
    const given = isAppointment ? (value as ShownAppointment).timeOne : (value as DateTime | string);
    const time = typeof given === 'string' ? parseDateTime(given) : given && moment(given);
    if (!time?.isValid()) return '';
    const now = this.baseVm.currentDateTime();
    const minutes = Math.abs(time.diff(now, 'minutes'));
    const sign = isAppointment && time.isAfter(now) ? '- ' : '';
    return sign + sprintf(format, minutes / HOUR, minutes % HOUR);
  },

  getAppointmentTimer(appointment?: ShownAppointment | null): string {
    const distance = this.getAppointmentTime(appointment);
    if (!distance) return '';
    const { hours, minutes, before } = distance;
    const text = `${before ? '- ' : ''}${hours ? `${hours}h ` : ''}${minutes}m`;
    return `<span class="${before ? 'mox-green' : 'mox-red'}">${text}</span>`;
  },

  getAppointmentTime(appointment?: ShownAppointment | null): AppointmentDistance | false {
    // Pages show it anew when the minute has changed.
    this.baseVm.currentDateTime();
    return !!appointment?.timeOne && measureDistance(appointment.timeOne, moment());
  },

  /** The end of a period counts. */
  getScheduleImageClassByTransaction(stop: Transaction): string {
    const appointment = this.baseVm.getAppointmentObject?.(stop);
    const time = appointment?.timeTwo ?? appointment?.timeOne;
    const icon = time && scheduleIcons.find(([hour]) => time.hour() <= hour);
    return icon ? `mox-icon-xl mox_icons_schedule_management_${icon[1]}` : '';
  },
} satisfies ThisType<GroupageVm>;
