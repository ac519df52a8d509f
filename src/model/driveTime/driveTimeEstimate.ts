import { Activity, type DriveTimeDataSet } from './driveTimeValues';

const MINUTE = 60;
const HOUR = 60 * MINUTE;

const MAX_DRIVE_BLOCK = 4.5 * HOUR;
const MAX_WORK_DAY = 10 * HOUR;
/** The minimum length of a break. A shorter break is treated as work. */
const MIN_BREAK_VALID = 15 * MINUTE;
export const OBLIGATORY_BREAK_30 = 30 * MINUTE;
const OBLIGATORY_BREAK_45 = 45 * MINUTE;
const DAILY_DRIVE_LIMITS = [9 * HOUR, 10 * HOUR];
const MAX_SHIFT_TIME_15h = 15 * HOUR;
const MAX_SHIFT_TIME_13h = 13 * HOUR;
export const MAX_NUM_REDUCED_BREAK_TIMES = 3;
export const MAX_NUM_EXTEND_DRIVE_TIMES = 2;

export interface EstimateInputs {
  /** The values to continue from: the last ones from the back-end, or the last estimate. */
  from: DriveTimeDataSet;
  /** The last values from the back-end. */
  server: DriveTimeDataSet;
  activity: number;
  /** Seconds since `from` was valid; negative if clocks differ. */
  elapsed: number;
  /** Unix seconds, by the clock of the tachograph. */
  now: number;
  isWaiting: boolean;
  /** Whether the back-end has computed the limits. Then they are only counted down. */
  isServerCalculated: boolean;
  excludeBreakFromWorkTime: boolean;
}

export const getMaxReducedRests = (server: DriveTimeDataSet, isServerCalculated: boolean): number =>
  isServerCalculated ? server.maxReducedDailyRests : MAX_NUM_REDUCED_BREAK_TIMES;

/** Returns the length of the break that was due when the present one began, or that is due now. */
function getNeededBreak({ from, isWaiting, isServerCalculated }: EstimateInputs): number {
  if (!isServerCalculated)
    return DAILY_DRIVE_LIMITS.includes(from.limitOfDailyDrivingPeriod)
      ? OBLIGATORY_BREAK_45
      : OBLIGATORY_BREAK_30;
  // The last estimate has already subtracted the break so far, so it is added again.
  return from.nextObligatoryBreakDuration + (isWaiting ? from.lastDrivingBreakPeriod : 0);
}

/** Returns the driver's values after some more time with the given activity. */
export function estimate(inputs: EstimateInputs): DriveTimeDataSet {
  const { from, server, activity, elapsed, now, isServerCalculated, excludeBreakFromWorkTime } = inputs;
  const values = { ...from, currentActivity: activity, lastDrivingBreakPeriod: 0 };
  type Duration = {
    [Name in keyof DriveTimeDataSet]: DriveTimeDataSet[Name] extends number ? Name : never;
  }[keyof DriveTimeDataSet];
  const count = (sign: 1 | -1, ...names: Duration[]) => {
    for (const name of names) values[name] = from[name] + sign * elapsed;
  };
  const work = () => {
    count(1, 'currentWorkPeriod', 'dailyWorkPeriod');
    if (!isServerCalculated) return;
    count(1, 'currentWeekShiftPeriod');
    count(-1, 'availableDailyWorkPeriod', 'availableWeekShiftPeriod');
  };

  values.nextObligatoryBreakDuration = getNeededBreak(inputs);
  values.availableSectionDrivingPeriod = isServerCalculated
    ? from.availableSectionDrivingPeriod
    : MAX_DRIVE_BLOCK - from.currentDrivingPeriod;
  if (activity === Activity.DRIVE) {
    work();
    count(1, 'cntOfDailyDrivingPeriods', 'cntOfWeeklyDrvPeriods', 'currentDrivingPeriod');
    count(1, 'doubleweeklyDrivingPeriod');
    count(-1, 'availableDailyDrivingPeriod', 'availableWeekDrivingPeriod');
    values.availableSectionDrivingPeriod -= elapsed;
  } else if (activity === Activity.WORK) work();
  else if (activity === Activity.BREAK || activity === Activity.ABSENT) {
    count(1, 'lastDrivingBreakPeriod');
    if (!excludeBreakFromWorkTime && values.lastDrivingBreakPeriod < MIN_BREAK_VALID) work();
    values.nextObligatoryBreakDuration -= values.lastDrivingBreakPeriod;
  }

  if (isServerCalculated) {
    count(1, 'currentShiftPeriod');
    count(-1, 'availableShiftPeriod');
  } else {
    // The shift began when the last rest ended. If that is unknown, the length of the shift is 0.
    const begin = server.startOfLastRestPeriod && server.startOfLastRestPeriod + server.lastRestPeriod;
    const isReducible = server.cntOfRedDailyBreakPeriods < MAX_NUM_REDUCED_BREAK_TIMES;
    values.currentShiftPeriod = begin ? now - begin : 0;
    values.availableShiftPeriod =
      (isReducible ? MAX_SHIFT_TIME_15h : MAX_SHIFT_TIME_13h) - values.currentShiftPeriod;
    values.availableDailyWorkPeriod = MAX_WORK_DAY - values.dailyWorkPeriod;
  }
  values.availableCntOfRedDailyBreakPeriods = Math.max(
    0,
    getMaxReducedRests(server, isServerCalculated) - server.cntOfRedDailyBreakPeriods,
  );
  values.availableCntOfPrlngDailyDrvPeriods = Math.max(
    0,
    MAX_NUM_EXTEND_DRIVE_TIMES - server.cntOfPrlngDailyDrvPeriods,
  );
  return values;
}

/** Returns the seconds until the elapsed time reaches its next whole minute. */
export function untilNextMinute(elapsed: number): number {
  const seconds = Math.trunc(elapsed) % MINUTE;
  return seconds > 0 ? MINUTE - seconds : -seconds || MINUTE;
}
