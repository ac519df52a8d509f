import type { DateTime } from '../../core/date';
import type { MdSettings } from '../../masterData/mdSettings';

const ARRIVALS = ['ANK', 'ANKG'];

/** Returns an earlier time for some statuses, if the settings demand it. Does not change the given time. */
export function setBack(settings: MdSettings, value: string, time: DateTime): DateTime {
  const { status, resetTime } = settings.getSettings('core.groupage.resetStatusTime');
  return resetTime > 0 && status.includes(value) ? time.clone().subtract(resetTime, 'minutes') : time;
}

/** Whether a status gets the arrival time of the vehicle. */
export const isTimedByArrival = (
  settings: MdSettings,
  value: string,
  arrivalTime: DateTime | null | undefined,
): arrivalTime is DateTime =>
  settings.getSettings('core.groupage.implicitArrivalTimeForArrivalStatusTime') &&
  !!arrivalTime?.isValid() &&
  ARRIVALS.includes(value);
