/*
 * Exercises the drive time service against a simulated device and the development back-end, and
 * checks its calculation, parsing and display helpers directly. In the service tests, a signal
 * plays the box, the vehicle's movement or a push from the back-end. The service then sends a
 * request to the in-process back-end, and the expectations read its public values. The signals and
 * flags at module level are shared by the fakes and replaced before each test, so a test sets its
 * flags before it calls `start`. Time is faked throughout, and the expected figures depend on the
 * clock starting at 08:00.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drivingTimes } from '../../../backend/drivingTimes';
import { moment } from '../../core/date';
import { Container } from '../../core/dependencyInjection';
import { Signal } from '../../core/signal';
import { Bluetooth } from '../../device/bluetooth';
import type { EisChannelData } from '../../device/bluetooth/boxData';
import { MdSettings } from '../../masterData/mdSettings';
import { BackendQuestions } from '../device/backendQuestions';
import { GeoModule } from '../positions/geoModule';
import { Registration } from '../registration/registration';
import { TrainingState } from '../trainingState';
import { WebService } from '../webservice/webservice';
import { DriveTime } from './driveTime';
import { getDurationMinutesFormat, getRemainingColour } from './driveTimeDisplay';
import { estimate, untilNextMinute } from './driveTimeEstimate';
import { Activity, convertTimeSpan, newDataSet, readAnswer } from './driveTimeValues';

const { DRIVE, WORK, BREAK, AVAIL } = Activity;
const CARD = 'DF000012345671';

/**
 * The service keeps its periods in seconds, so this yields seconds. Timers and the system clock
 * need another factor of 1000.
 */
const minutes = (count: number) => count * 60;

/** Returns the answer of the development back-end, in the older or the newer form. */
async function ask(isClassic: boolean, card: string): Promise<object | undefined> {
  // The two forms differ in the service name, in the nesting of the card number and in the
  // property that wraps the answer.
  const [service, parameters] = isClassic
    ? ['DrivingTime', { DriverCardNo: card }]
    : ['Ddd', { Reqdata: { DriverCardNo: card } }];
  const operation = drivingTimes[`${service}/json/GetEstimatedDrivingTime`]!;
  const answer = await operation({ parameters } as never, {} as never);
  return (answer as Record<string, object>)[isClassic ? 'Result' : 'Response'];
}

const makeSignals = () => ({
  box: new Signal<EisChannelData>(),
  boxState: new Signal<[started: number, level: number]>(),
  driving: new Signal<[time: unknown, point: unknown, state: number]>(),
  training: new Signal<[enabled: boolean]>(),
});
/**
 * `start` reads this variable when it is called, so a service from an earlier test stays attached
 * to its own old signals and gets no events from later tests.
 */
let signals = makeSignals();
let isOnline = true;
let isFollowingBackend = false;
/**
 * Holds the time argument of each request, including those that fail offline. It is undefined for
 * the request that the service makes on its own at the start.
 */
let asked: unknown[] = [];
/** Milliseconds by which the clock of the device is ahead of all others. */
let clockError = 0;

const answerAs = (isClassic: boolean) => async (card: string, _activity: number, time?: string) => {
  asked.push(time);
  if (!isOnline) throw new Error('offline');
  // The back-end runs in the same process and shares the faked clock. The error is therefore taken
  // off while it answers and added again afterwards, so that only the device is wrong.
  vi.setSystemTime(Date.now() - clockError);
  const answer = await ask(isClassic, card);
  vi.setSystemTime(Date.now() + clockError);
  return answer;
};

/**
 * The fakes and settings must be in place before the constructor fills its injections and
 * `start()` reads the settings and adds its listeners.
 */
function start(settings: object = {}, cardNo = ''): DriveTime {
  const { box, boxState, driving, training } = signals;
  Container.provide(
    Bluetooth,
    () =>
      ({
        addEisChannelDataListener: box.add,
        addDravikStateListener: boxState.add,
      }) as never,
  );
  Container.provide(GeoModule, () => ({ addDrivingStateChangedListener: driving.add }) as never);
  Container.provide(
    Registration,
    () =>
      ({
        // This type decides whether the service listens to the box or follows the back-end. In the
        // second case, records from the box are dropped.
        getDravikType: () => (isFollowingBackend ? 'tgps' : 't'),
        getDriverCardNo: () => cardNo,
      }) as never,
  );
  Container.provide(
    BackendQuestions,
    () => ({ getDriveTime: answerAs(true), getDriveTimeForQorE: answerAs(false) }) as never,
  );
  // Stays right when the device's clock is wrong. The service takes its time from here while it
  // follows the back-end.
  Container.provide(WebService, () => ({ getBackendTime: () => moment(Date.now() - clockError) }) as never);
  Container.provide(
    TrainingState,
    () => ({ isTrainingModeEnabled: () => false, trainingModeChangedEvent: training }) as never,
  );
  const mdSettings = Container.get(MdSettings);
  mdSettings.overrideSettings(null);
  mdSettings.overrideSettings({ core: { drivetime: settings } });
  const service = new DriveTime();
  service.start();
  return service;
}

beforeEach(() => {
  // Months count from zero, so this is 5 May at 08:00 local time.
  vi.useFakeTimers({ now: new Date(2026, 4, 5, 8, 0) });
  [isOnline, isFollowingBackend, asked, clockError] = [true, false, [], 0];
  signals = makeSignals();
});
afterEach(() => vi.useRealTimers());

/**
 * A record that is younger than the request period makes the service wait before it asks the
 * back-end. Tests pass 75 seconds to get a request at once, since the period is 60 seconds here.
 */
const reportActivity = (activity: number, card = CARD, secondsAgo = 0) => {
  const now = moment().unix();
  signals.box.dispatch(now, activity, now - secondsAgo, 0, card, 0, 0, '', 0, 0, 0, 0);
};
/**
 * The asynchronous variant also lets promises settle between timers. With a count of 0 the clock
 * stands still, but an answer that is under way still arrives.
 */
const pass = (count: number) => vi.advanceTimersByTimeAsync(minutes(count) * 1000);

test('the remaining driving time is shown, and is counted down even without a network', async () => {
  const service = start();
  expect(service.getVisibleState()).toBe(false);
  reportActivity(DRIVE, CARD, 75);
  await pass(0);
  // Since 06:00, the driver has worked for 15 minutes and then driven for 105.
  expect([service.currentDrivingPeriod, service.availableSectionDrivingPeriod]).toEqual([
    minutes(105),
    minutes(165),
  ]);
  expect([service.getVisibleState(), service.getServerReqPending(), service.firstName]).toEqual([
    true,
    false,
    'Jana',
  ]);
  // The count goes on locally from the last answer: 165 minutes less 10 leave 155.
  await pass(10);
  expect(Math.round(service.availableSectionDrivingPeriod)).toBe(minutes(155));

  isOnline = false;
  // The break has just begun, so the first request follows after the request period, fails, and is
  // repeated. Meanwhile the 45 minutes of break shrink to 15, while the remaining driving time
  // stays at 155.
  reportActivity(BREAK);
  await pass(30);
  expect(service.getServerReqPending()).toBe(true);
  expect(service.getBreakBackgroundColour()).toBe('mox-gray-bg');
  expect(Math.round(service.nextObligatoryBreakDuration)).toBe(minutes(15));
  expect(Math.round(service.availableSectionDrivingPeriod)).toBe(minutes(155));
  const attempts = asked.length;
  isOnline = true;
  await pass(1);
  expect(asked).toHaveLength(attempts + 1);
  expect(service.getServerReqPending()).toBe(false);
  // An accepted answer ends the repetition, so the number of requests must not grow any more.
  await pass(5);
  expect(asked).toHaveLength(attempts + 1);
  service.stop();
});

test('the values of a driver disappear when the card is removed', async () => {
  const service = start();
  const changes = vi.fn();
  reportActivity(WORK, CARD, 75);
  await pass(0);
  service.addListener(changes);
  // Activity, beginning and card are the same as before, so the record is dropped before any
  // listener is told.
  reportActivity(WORK, CARD, 75);
  expect(changes).not.toHaveBeenCalled();
  reportActivity(WORK, '');
  expect([service.getVisibleState(), service.driverCardNo, service.lastServerData.firstName]).toEqual([
    false,
    '',
    '',
  ]);
  // Removing the card must also end the pending recalculation, which would otherwise start itself
  // again each minute.
  expect(vi.getTimerCount()).toBe(0);
});

test('an answer from before the last change of activity is ignored, and the request is repeated', async () => {
  const service = start();
  // The tachograph is 300 seconds ahead, so the activity seems to begin 225 seconds in the future.
  // Answers after 0, 60, 120 and 180 seconds are too old. The one after 240 seconds is accepted.
  const tachoTime = moment().unix() + 300;
  signals.box.dispatch(tachoTime, DRIVE, tachoTime - 75, 0, CARD, 0, 0, '', 0, 0, 0, 0);
  await pass(3);
  expect([service.getVisibleState(), asked.length]).toEqual([false, 4]);
  await pass(1);
  expect(service.getVisibleState()).toBe(true);
  isOnline = false;
  // A different card discards the old driver's values at once, even though no new ones can be
  // fetched.
  reportActivity(DRIVE, 'DF000099999991', 75);
  await pass(0);
  expect([service.getVisibleState(), service.lastServerData.firstName]).toEqual([false, '']);
  service.stop();
});

test('pushed data replace the data of the box, and become uncertain if the vehicle drives during a break', async () => {
  isFollowingBackend = true;
  const service = start({}, CARD);
  await pass(0);
  // With a registered card, the service asks without waiting for a record. It knows no beginning
  // of the activity yet, so it sends no time.
  expect(asked).toEqual([undefined]);
  expect(service.getVisibleState()).toBe(true);
  reportActivity(WORK, 'DF000099999991');
  expect(service.driverCardNo).toBe(CARD);
  const now = moment().toISOString();
  service.onNewD8Data('BREAK_REST', now, CARD);
  expect(service.currentActivity).toBe(BREAK);
  // State 1 contradicts the break that was pushed. The values become uncertain only after the
  // contradiction has lasted 15 minutes, hence the checks after 14 and 16.
  signals.driving.dispatch(null, null, 1);
  await pass(14);
  expect(service.getSuspendMode()).toBe(false);
  await pass(2);
  expect(service.getSuspendMode()).toBe(true);
  service.onNewD8Data('DRIVING', moment().toISOString(), CARD);
  expect(service.getSuspendMode()).toBe(false);
  service.stop();
});

test('neither a push about a drive that began earlier nor a changed clock increases the remaining driving time', async () => {
  isFollowingBackend = true;
  const service = start({}, CARD);
  const getRest = () => Math.round(service.availableSectionDrivingPeriod / 60);
  await pass(0);
  isOnline = false;
  // The estimate continues from the moment of the last calculation, not from the beginning named
  // in the push. The 105 minutes are already in the answer and must not be counted again.
  service.onNewD8Data('DRIVING', moment().subtract(105, 'minutes').toISOString(), CARD);
  expect(getRest()).toBe(165);
  await pass(5);
  expect(getRest()).toBe(160);
  // Elapsed time is measured independently of the system clock, so the jump of an hour changes
  // nothing and just the 5 minutes passed are taken off.
  vi.setSystemTime(moment().subtract(1, 'hour').toDate());
  await pass(5);
  expect(getRest()).toBe(155);
  vi.setSystemTime(moment().add(1, 'hour').toDate());
  isOnline = true;
  await pass(5);
  expect([service.getServerReqPending(), getRest()]).toEqual([false, 150]);
  service.stop();
});

test('a clock that is ten minutes ahead does not reduce the remaining driving time', async () => {
  // At 07:50 the driver has driven for 95 of 270 minutes, which leaves 175. Measuring the age of
  // the answer with the device's clock would take off 10 more.
  [isFollowingBackend, clockError] = [true, minutes(10) * 1000];
  const service = start({}, CARD);
  await pass(0);
  // The right time is 07:50.
  expect(Math.round(service.availableSectionDrivingPeriod / 60)).toBe(175);
  service.stop();
});

test('the device computes the limits if the back-end sends the older form of answer', async () => {
  const service = start({ useClassicWebRequest: true });
  reportActivity(DRIVE, CARD, 75);
  await pass(0);
  expect(service.serverCalcBoundary).toBe(false);
  expect([service.availableSectionDrivingPeriod, service.nextObligatoryBreakDuration]).toEqual([
    minutes(165),
    minutes(45),
  ]);
  // The night's rest ended at 06:00.
  expect(service.currentShiftPeriod).toBe(minutes(120));
  service.stop();
});

const inputs = {
  server: newDataSet(),
  elapsed: 300,
  now: 1_000_000,
  isWaiting: false,
  isServerCalculated: false,
  excludeBreakFromWorkTime: false,
};

test.each([
  [
    'a short break counts as work',
    { activity: BREAK },
    { dailyWorkPeriod: 300, nextObligatoryBreakDuration: 1500 },
  ],
  [
    'a short break does not count as work if the settings say so',
    { activity: BREAK, excludeBreakFromWorkTime: true },
    { dailyWorkPeriod: 0 },
  ],
  ['a long break does not count as work', { activity: BREAK, elapsed: 900 }, { dailyWorkPeriod: 0 }],
  [
    'availability counts neither as work nor as a break',
    { activity: AVAIL },
    { dailyWorkPeriod: 0, lastDrivingBreakPeriod: 0 },
  ],
  [
    'a shift without a known beginning has no length',
    { activity: WORK },
    { currentShiftPeriod: 0, availableShiftPeriod: 54_000 },
  ],
])('%s', (_, own, expected) => {
  // The case's own values come last so that they override the shared inputs. Fields that a case
  // does not list are not compared.
  expect(estimate({ from: newDataSet(), ...inputs, ...own })).toMatchObject(expected);
});

test('the remaining break is counted down, even without an answer of the back-end', () => {
  const from = Object.assign(newDataSet(), { nextObligatoryBreakDuration: 2700 });
  const options = { ...inputs, activity: BREAK, isWaiting: true, isServerCalculated: true };
  const first = estimate({ ...options, from });
  // Each estimate is the basis of the next, as in the service while it waits: 2700 - 300 = 2400,
  // then 2400 - 300 = 2100.
  const second = estimate({ ...options, from: first });
  expect([first, second].map((values) => values.nextObligatoryBreakDuration)).toEqual([2400, 2100]);
});

// Bare numbers are milliseconds, even as text, so '16200' is 16.2 seconds. In '1.02:00:00' the
// leading part is a day: 86,400 + 7,200 = 93,600. Unreadable or absent values give 0.
test.each([
  ['04:30:00', 16_200],
  ['PT4H30M', 16_200],
  [16_200_000, 16_200],
  ['16200', 16.2],
  ['1.02:00:00', 93_600],
  ['abc', 0],
  [null, 0],
])('the duration %s is %s seconds', (value, seconds) => {
  expect(convertTimeSpan(value)).toBe(seconds);
});

test('values that an answer lacks are reset and shown as missing', () => {
  const set = Object.assign(newDataSet(), { currentDrivingPeriod: 5, cntOfCardSessions: 7 });
  // The answer holds just a card number. That number also stands in for the missing last name,
  // while the count of card sessions keeps its old value.
  readAnswer(set, { Driver: { CardNo: CARD } }, true);
  expect(set).toMatchObject({
    currentDrivingPeriod: 0,
    currentDrivingPeriodStr: 'Parameter missing',
    cntOfCardSessions: 7,
    lastName: CARD,
  });
});

test('durations are shown in hours and minutes, and their colours warn of the end', () => {
  // Minutes are rounded down, hours run past 24, and negative durations show as zero.
  expect([3599.5, 90_061, 60.4, -1].map((seconds) => getDurationMinutesFormat(seconds))).toEqual([
    '00:59',
    '25:01',
    '00:01',
    '00:00',
  ]);
  // Rounding up ignores fractions of a second: 60.4 stays at one minute, whereas 90,061 is a full
  // second past 25:01 and becomes 25:02.
  expect([3599.5, 90_061, 60.4].map((seconds) => getDurationMinutesFormat(seconds, true))).toEqual([
    '01:00',
    '25:02',
    '00:01',
  ]);
  expect([900, 899, 0.99].map(getRemainingColour)).toEqual(['mox-green-bg', 'mox-yellow-bg', 'mox-red-bg']);
  // The result is the delay of the next recalculation. At a full minute it is 60 rather than 0,
  // because a delay of 0 would make the timer fire again immediately.
  expect([61.5, 120.4, -5.3].map(untilNextMinute)).toEqual([59, 60, 5]);
});
