/*
 * Answers two operations about a driver's remaining driving and working time. Both pass the
 * current time to countDay, which walks through one fixed schedule and adds up the part that has
 * already elapsed. The handlers then set these sums against the limits and format them with span.
 * Nothing is stored between requests, so the values depend only on the clock.
 */
import type { Operation } from './operation';

type Doing = 'DRIVING' | 'WORK' | 'BREAK_REST';

/** The day of every driver from 06:00 on, in minutes. */
const day: [what: Doing, minutes: number][] = [
  ['WORK', 15],
  ['DRIVING', 120],
  ['WORK', 30],
  ['DRIVING', 135],
  ['BREAK_REST', 45],
  ['DRIVING', 90],
  ['WORK', 30],
  ['DRIVING', 120],
  ['BREAK_REST', 24 * 60],
];

const BEGIN = 6 * 60;
/**
 * Driving time allowed before a break of 45 minutes. The schedule drives 120 + 135 = 255 of these
 * 270 minutes before its break.
 */
const SECTION = 4.5 * 60;
const DAILY_DRIVING = 9 * 60;
const DAILY_WORK = 10 * 60;
const SHIFT = 15 * 60;
/** Minutes that were driven this week until yesterday, and last week. */
const [THIS_WEEK, LAST_WEEK] = [18 * 60, 41 * 60];

/**
 * Formats minutes as hours, minutes and seconds: 255 becomes 04:15:00. Negative values become
 * zero, so an exceeded limit shows nothing left. Hours are not wrapped into days.
 */
const span = (minutes: number) =>
  [Math.max(0, minutes) / 60, Math.max(0, minutes) % 60, 0]
    .map((part) => String(Math.floor(part)).padStart(2, '0'))
    .join(':');

/** Adds up the driver's day until this moment, in minutes. */
function countDay(now: Date) {
  const midnight = new Date(now).setHours(0, 0, 0, 0);
  // Before 06:00 this is 0. The loop then ends at once and the driver is resting. At 12:00 it is
  // 360, which gives 270 minutes of driving, 15 of them since the break, and 315 of work.
  const shift = Math.max(0, (now.getTime() - midnight) / 60_000 - BEGIN);
  const times = { driving: 0, section: 0, work: 0, rest: 0, shift, activity: 'BREAK_REST' as Doing };
  let begin = 0;
  for (const [what, minutes] of day) {
    if (begin >= shift) break;
    // The entry that is still running counts only up to now.
    const spent = Math.min(minutes, shift - begin);
    begin += minutes;
    times.activity = what;
    times.rest = what === 'BREAK_REST' ? spent : 0;
    // A shorter rest does not reset the section: at 11:30 the driver has rested for 30 minutes and
    // the section is still at 255.
    if (times.rest >= 45) times.section = 0;
    // Driving counts as work, too.
    if (what !== 'BREAK_REST') times.work += spent;
    if (what === 'DRIVING') {
      times.driving += spent;
      times.section += spent;
    }
  }
  return times;
}

/**
 * The order determines the number in the second answer. Everything except a rest is raised by one,
 * so the numbers are 0, 2 and 3.
 */
const activities: Doing[] = ['BREAK_REST', 'WORK', 'DRIVING'];

/** Operations that return how long a driver may still drive. The values change with the time of day. */
export const drivingTimes: Record<string, Operation> = {
  'Ddd/json/GetEstimatedDrivingTime': ({ parameters }) => {
    const now = new Date();
    const { driving, section, work, rest, shift, activity } = countDay(now);
    // At 12:00 the weekly entry has 18:00 + 04:30 = 22:30 used and 33:30 of 56 hours available.
    const limited = (Type: string, current: number, limit: number) => ({
      Type,
      Current: span(current),
      Available: span(limit - current),
    });
    return {
      Response: {
        EstimatedDrivingTime: {
          Driver: { CardNo: parameters.Reqdata.DriverCardNo, Address: { Name1: 'Jana', Name3: 'Wolf' } },
          Timestamp: now.toISOString(),
          TelematicTimestamp: now.toISOString(),
          CurrentActivity: activity,
          DrivingTimes: [
            limited('STEERING_SECTION', section, SECTION),
            limited('DAILY_DRIVING_TIME', driving, DAILY_DRIVING),
            limited('WEEKLY_DRIVING_TIME', THIS_WEEK + driving, 56 * 60),
            limited('DOUBLE_WEEKLY_DRIVING_TIME', LAST_WEEK + THIS_WEEK + driving, 90 * 60),
          ],
          ShiftTimes: [limited('SHIFT_TIME', shift, SHIFT), limited('WEEKLY_SHIFT_TIME', shift, 60 * 60)],
          WorkingTimes: [limited('DAILY_WORKING_TIME', work, DAILY_WORK)],
          ExtendedDailyDrivingTimes: 0,
          ReducedDailyRests: 1,
          MaxReducedDailyRests: 3,
          CurrentRest: span(rest),
          NeededRest: span(45),
        },
      },
    };
  },

  'DrivingTime/json/GetEstimatedDrivingTime': ({ parameters }) => {
    const now = new Date();
    const { driving, section, work, rest, activity } = countDay(now);
    return {
      Result: {
        driver_card_no: parameters.DriverCardNo,
        first_name: 'Jana',
        last_name: 'Wolf',
        change_time: now.toISOString(),
        end_time: now.toISOString(),
        current_activity: activities.indexOf(activity) + Number(activity !== 'BREAK_REST'),
        current_driving_period: span(section),
        cnt_of_daily_driving_periods: span(driving),
        available_daily_driving_period: span(DAILY_DRIVING - driving),
        cnt_of_weekly_drv_periods: span(THIS_WEEK + driving),
        available_week_driving_period: span(56 * 60 - THIS_WEEK - driving),
        doubleweekly_driving_period: span(LAST_WEEK + THIS_WEEK + driving),
        daily_work_period: span(work),
        last_driving_break_period: span(rest),
        limit_of_daily_driving_period: span(DAILY_DRIVING),
        start_of_last_rest_period: new Date(new Date(now).setHours(-5, 0, 0, 0)).toISOString(),
        last_rest_period: span(11 * 60),
        cnt_of_red_daily_break_periods: 1,
      },
    };
  },
};
