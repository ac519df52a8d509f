import type { DateTime } from '../../core/date';
import type { MdSettings } from '../../masterData/mdSettings';

const ARRIVALS = ['ANK', 'ANKG'];

/** Some statuses count as set a while ago. The given time stays as it is. */
export function setBack(settings: MdSettings, value: string, time: DateTime): DateTime {
  const { status, resetTime } = settings.getSettings('core.groupage.resetStatusTime');
  return resetTime > 0 && status.includes(value) ? time.clone().subtract(resetTime, 'minutes') : time;
}

/** Whether a status has the time at which the vehicle has arrived. */
export const isTimedByArrival = (
  settings: MdSettings,
  value: string,
  arrivalTime: DateTime | null | undefined,
): arrivalTime is DateTime =>
  settings.getSettings('core.groupage.implicitArrivalTimeForArrivalStatusTime') &&
  !!arrivalTime?.isValid() &&
  ARRIVALS.includes(value);
