import { OBLIGATORY_BREAK_30 } from './driveTimeEstimate';
import { Activity } from './driveTimeValues';

/** Seconds. If less is left, the driver should look for a place to rest. */
const WARN_LIMIT_15 = 15 * 60;
/** Seconds. A duration of less than a second is treated as 0. */
const NOTHING = 0.99;

const icons: Partial<Record<number, string>> = {
  [Activity.DRIVE]: 'mox_icons_drivetime',
  [Activity.WORK]: 'mox_icons_work',
  [Activity.AVAIL]: 'mox_icons_driver_standby',
  [Activity.BREAK]: 'mox_icons_resttime',
  [Activity.ABSENT]: 'mox_icons_resttime',
};

export const getActivityIcon = (activity: number): string => icons[activity] ?? 'mox_icons_questionmark';

export function getBreakColour(seconds: number): string {
  if (seconds <= NOTHING) return 'mox-green-bg';
  return seconds <= OBLIGATORY_BREAK_30 ? 'mox-light-green-bg' : '';
}

export function getRemainingColour(seconds: number): string {
  if (seconds <= NOTHING) return 'mox-red-bg';
  return seconds < WARN_LIMIT_15 ? 'mox-yellow-bg' : 'mox-green-bg';
}

export function getCountColour(count: number, allowed: number): string {
  if (count === allowed) return 'mox-yellow-bg';
  return count > allowed ? 'mox-red-bg' : 'mox-green-bg';
}

/**
 * Returns a text such as "07:05".
 *
 * @param isRoundedUp for remaining times; elapsed times are rounded down
 */
export function getDurationMinutesFormat(seconds: number, isRoundedUp = false): string {
  if (!(seconds >= 0)) return '00:00';
  const whole = Math.floor(seconds);
  const minutes = Math.floor(whole / 60) + (isRoundedUp && whole % 60 > 0 ? 1 : 0);
  const toDigits = (value: number) => String(value).padStart(2, '0');
  return `${toDigits(Math.floor(minutes / 60))}:${toDigits(minutes % 60)}`;
}
