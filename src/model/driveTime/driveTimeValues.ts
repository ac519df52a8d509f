import { moment, parseDateTime } from '../../core/date';

// biome-ignore lint/suspicious/noExplicitAny: each value says how it is read
export type Answer = Record<string, any>;

/** The driver's activities, with the numbers that the tachograph uses. */
export const Activity = { BREAK: 0, AVAIL: 1, WORK: 2, DRIVE: 3, ABSENT: 4 } as const;

const activityCodes: Partial<Record<string, number>> = {
  BREAK_REST: Activity.BREAK,
  AVAILABILITY: Activity.AVAIL,
  WORK: Activity.WORK,
  DRIVING: Activity.DRIVE,
};

export const convertActivity = (text: unknown): number => activityCodes[String(text)] ?? Activity.ABSENT;

/**
 * Converts a duration such as "04:30:00" to seconds. Numbers, even as texts, are milliseconds. Invalid values become 0.
 */
export const convertTimeSpan = (value: unknown): number =>
  moment.duration((value ?? 0) as string | number).asSeconds() || 0;

/** Returns Unix seconds, or NaN if the value is no time. */
const toUnixTime = (value: unknown): number =>
  (typeof value === 'string' ? parseDateTime(value) : moment(value as number)).unix();

const asReceived = (value: unknown) => value ?? 0;
const asText = (value: unknown) => value ?? '';
const toStamp = (value: unknown) => (value ? toUnixTime(value) || 0 : 0);
const toCode = (value: unknown) => (value ? convertActivity(value) : 0);

type Convert = (value: unknown) => unknown;
type Source = readonly [read: (answer: Answer) => unknown, convert: Convert];

const entryOf =
  (list: string, type: string, name: 'Current' | 'Available') =>
  (answer: Answer): unknown => {
    const entries: unknown = answer[list];
    if (!Array.isArray(entries)) return undefined;
    return (entries as Answer[]).find(({ Type }) => Type === type)?.[name];
  };
const driving = (type: string, name: 'Current' | 'Available'): Source => [
  entryOf('DrivingTimes', type, name),
  convertTimeSpan,
];
const shift = (type: string, name: 'Current' | 'Available'): Source => [
  entryOf('ShiftTimes', type, name),
  convertTimeSpan,
];
const working = (name: 'Current' | 'Available'): Source => [
  entryOf('WorkingTimes', 'DAILY_WORKING_TIME', name),
  convertTimeSpan,
];
const member = (name: string, convert: Convert): Source => [(answer) => answer[name], convert];

/**
 * All values of a driver, in the order in which screens list them. The back-end has two forms of answers. The first
 * entry of each row converts the value of the older form, where the names are written with underscores. The second
 * entry finds the value in the newer form. Durations are in seconds, times in Unix seconds.
 */
const fields = {
  activity: [asReceived],
  availableDailyDrivingPeriod: [convertTimeSpan, driving('DAILY_DRIVING_TIME', 'Available')],
  availableWeekDrivingPeriod: [convertTimeSpan, driving('WEEKLY_DRIVING_TIME', 'Available')],
  category: [asReceived],
  /** The time to which the values refer. */
  changeTime: [toStamp, member('Timestamp', toStamp)],
  cntOfBreakPeriod: [convertTimeSpan],
  cntOfCardSessions: [asReceived],
  cntOfDailyDrivingPeriods: [convertTimeSpan, driving('DAILY_DRIVING_TIME', 'Current')],
  /** The number of extended daily driving times. */
  cntOfPrlngDailyDrvPeriods: [asReceived, member('ExtendedDailyDrivingTimes', asReceived)],
  /** The number of reduced daily rests. */
  cntOfRedDailyBreakPeriods: [asReceived, member('ReducedDailyRests', asReceived)],
  cntOfWeeklyDrvPeriods: [convertTimeSpan, driving('WEEKLY_DRIVING_TIME', 'Current')],
  currentActivity: [asReceived, member('CurrentActivity', toCode)],
  /** The driving time since the last break. */
  currentDrivingPeriod: [convertTimeSpan, driving('STEERING_SECTION', 'Current')],
  currentWorkPeriod: [asReceived, shift('SHIFT_TIME', 'Current')],
  dailyWorkPeriod: [convertTimeSpan, working('Current')],
  doubleweeklyDrivingPeriod: [convertTimeSpan, driving('DOUBLE_WEEKLY_DRIVING_TIME', 'Current')],
  driverCardNo: [asText, [({ Driver }) => Driver?.CardNo, asText]],
  duraOfLastWeekBreakPeriod: [convertTimeSpan],
  durationOfWeeklyWorktime: [asReceived],
  endTime: [toStamp, member('TelematicTimestamp', toStamp)],
  firstName: [asText, [({ Driver }) => Driver?.Address?.Name1, asText]],
  indications: [asReceived],
  /** The length of the break so far. */
  lastDrivingBreakPeriod: [convertTimeSpan, member('CurrentRest', convertTimeSpan)],
  lastName: [asText, [({ Driver }) => Driver?.Address?.Name3 || Driver?.CardNo, asText]],
  lastRestPeriod: [convertTimeSpan],
  limitOfDailyDrivingPeriod: [convertTimeSpan],
  limitOfWeeklyDrivingPeriod: [convertTimeSpan],
  recType: [asReceived],
  source: [asReceived],
  startOfDailyDrivingPeriod: [toStamp],
  startOfDrvTimeCalc: [toStamp],
  startOfLastRestPeriod: [toStamp],
  startOfLastWeekRestPeriod: [toStamp],
  startOfNextDrvBreakPeriod: [toStamp],
  typeOfLastDailBreakPeriod: [asReceived],
  typeOfLastWeekBreakPeriod: [asReceived],
  warningLevel: [asReceived],
  availableDailyWorkPeriod: [null, working('Available')],
  /** The driving time that is left until the next break. */
  availableSectionDrivingPeriod: [null, driving('STEERING_SECTION', 'Available')],
  nextObligatoryBreakDuration: [null, member('NeededRest', convertTimeSpan)],
  currentShiftPeriod: [null, shift('SHIFT_TIME', 'Current')],
  availableShiftPeriod: [null, shift('SHIFT_TIME', 'Available')],
  currentWeekShiftPeriod: [null, shift('WEEKLY_SHIFT_TIME', 'Current')],
  availableWeekShiftPeriod: [null, shift('WEEKLY_SHIFT_TIME', 'Available')],
  availableCntOfRedDailyBreakPeriods: [null],
  availableCntOfPrlngDailyDrvPeriods: [null],
  maxReducedDailyRests: [null, member('MaxReducedDailyRests', asReceived)],
} satisfies Record<string, readonly [classic: Convert | null, structured?: Source]>;

type Field = keyof typeof fields;
const texts = ['driverCardNo', 'firstName', 'lastName'] as const;
type TextField = (typeof texts)[number];
/** Fields that have no second member with "Str" at the end of its name, see `DriveTimeDataSet`. */
const withoutTwin: readonly Field[] = [
  'driverCardNo',
  'lastName',
  'availableCntOfRedDailyBreakPeriods',
  'availableCntOfPrlngDailyDrvPeriods',
];

const isText = (name: Field): name is TextField => (texts as readonly Field[]).includes(name);

/** Most values also have a member with "Str" at the end of its name, which contains the value as it was received. */
export type DriveTimeDataSet = Record<Exclude<Field, TextField>, number> & Record<TextField, string>;

export function newDataSet(): DriveTimeDataSet {
  const set: Record<string, unknown> = {};
  for (const name of Object.keys(fields) as Field[]) {
    set[name] = isText(name) ? '' : 0;
    if (!withoutTwin.includes(name)) set[`${name}Str`] = '';
  }
  set.maxReducedDailyRests = 3;
  return set as DriveTimeDataSet;
}

const toHostName = (name: string) => name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);

/**
 * Copies the values of an answer into the set. A value that is missing in this answer becomes 0. A value that no answer
 * of this form (older or newer) contains stays as it is.
 */
export function readAnswer(set: DriveTimeDataSet, answer: Answer, isStructured: boolean): void {
  for (const [name, [classic, structured]] of Object.entries(fields) as [
    Field,
    readonly [Convert | null, Source?],
  ][]) {
    const source: Source | undefined = isStructured
      ? structured
      : classic
        ? [(record) => record[toHostName(name)], classic]
        : undefined;
    if (!source) continue;
    const value = source[0](answer);
    const values: Record<string, unknown> = set;
    values[name] = source[1](value);
    if (!withoutTwin.includes(name)) values[`${name}Str`] = value ?? 'Parameter missing';
  }
  if (!isStructured) set.lastName = set.lastName || set.driverCardNo;
}

/**
 * Returns until when the back-end knows the driver's activities, in Unix seconds: 0 if the answer has no time, NaN if
 * it is invalid.
 */
export const readServerTime = (answer: Answer, isStructured: boolean): number => {
  const time: unknown = isStructured ? answer.TelematicTimestamp : answer.end_time;
  return time ? toUnixTime(time) : 0;
};
