import { sprintf } from 'sprintf-js';
import { type DateTime, moment, parseDateTime } from '../../core/date';
import type { Transaction } from '../../model/data/task/transaction';
import type { GroupageVm } from '../groupageVm';

/** The appointment of a stop or consignment: a time, or a period between two times. */
export interface ShownAppointment {
  timeOne?: DateTime | null;
  timeTwo?: DateTime | null;
}

/** The time until or since an appointment. */
export interface AppointmentDistance {
  hours: number;
  minutes: number;
  /** Whether the appointment is in the future. */
  before: boolean;
}

const HOUR = 60;

/**
 * Returns the time until or since an appointment. Before the appointment, minutes are rounded up, and one hour is
 * returned as 60 minutes.
 */
export function measureDistance(time: DateTime, now: DateTime): AppointmentDistance {
  const before = time.isAfter(now);
  const total = Math.abs(time.diff(now, 'minutes')) + Number(before);
  const hours = before && total === HOUR ? 0 : Math.floor(total / HOUR);
  return { hours, minutes: total - hours * HOUR, before };
}

/** The icons for appointments, each with the last hour for which it is used: "nine" is still used at 9:59. */
const scheduleIcons: readonly [hour: number, name: string][] = [
  [8, 'eight'],
  [9, 'nine'],
  [10, 'ten'],
  [15, 'twelve'],
  [23, 'sixteen'],
];

/** Texts and icons for the time until or since an appointment or a status. */
export const appointmentTimes = {
  /**
   * Returns the time since a status, or the time until or since an appointment, as a text.
   *
   * @param value a time, or an appointment
   * @param format the `sprintf` format for hours and minutes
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
    // Reading this observable makes pages update the text every minute.
    this.baseVm.currentDateTime();
    return !!appointment?.timeOne && measureDistance(appointment.timeOne, moment());
  },

  /**
   * Returns the classes of the icon that shows by when the stop is due. If the appointment is a period, its end is
   * used.
   */
  getScheduleImageClassByTransaction(stop: Transaction): string {
    const appointment = this.baseVm.getAppointmentObject?.(stop);
    const time = appointment?.timeTwo ?? appointment?.timeOne;
    const icon = time && scheduleIcons.find(([hour]) => time.hour() <= hour);
    return icon ? `mox-icon-xl mox_icons_schedule_management_${icon[1]}` : '';
  },
} satisfies ThisType<GroupageVm>;
