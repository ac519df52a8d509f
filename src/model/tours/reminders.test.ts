// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { dayTour } from '../../../backend/tours';
import { moment } from '../../core/date';
import { Container } from '../../core/dependencyInjection';
import { FirstPage } from '../../core/firstPage';
import { Signal } from '../../core/signal';
import { MdSettings } from '../../masterData/mdSettings';
import { AdditionalText } from '../data/additionalText';
import type { Appointment } from '../data/status/jobStatus';
import { makeTourTasks } from '../data/testing/tourTasks';
import { modelWith } from '../testing/modelWith';
import { GroupageCache } from '../tourData/groupageCache';
import { UpdateLockType } from '../tourData/updateLocks';

/**
 * Tests when the driver is reminded of appointments, of arrivals and of texts with alarms. `start`
 * fills the shared cache with a tour and builds a model whose router merely records the routes. A
 * test then changes the first stops or consignments, starts a check and moves the faked clock. The
 * recorded routes show which reminder would have opened, and when. Cache and settings are shared
 * between the tests, so `start` fills the cache again and the clean-up reverts the settings.
 */
const MINUTE = 60_000;
const mdSettings = Container.get(MdSettings);
const cache = Container.get(GroupageCache);

beforeEach(() => {
  // A fixed hour keeps the offsets of the tests, up to six hours, within the same day, whenever
  // the tests run. Timeouts are faked too, so advancing the clock fires the planned checks.
  vi.useFakeTimers({ now: moment().startOf('day').add(8, 'hours').toDate() });
  return () => {
    vi.useRealTimers();
    mdSettings.revertTemporarySettings();
  };
});

const at = (minutes: number) => moment().add(minutes, 'minutes');

/** Starts with the tour of the day. Returns its first stops and consignments, which the tests prepare. */
function start(settings: Record<string, unknown>, members: object = {}) {
  mdSettings.setTemporarySettings(settings);
  const tours = makeTourTasks([dayTour], cache._makeSet());
  // Appointments that come with the tour are removed, so that a reminder can only stem from those
  // a test sets itself.
  for (const job of tours.job()) job.target.appointmentList = [];
  cache.initialize(tours);
  const routes: [string, Record<string, never>][] = [];
  const report = vi.fn();
  const model = modelWith({
    mdSettings,
    groupageCache: cache,
    reporting: { report },
    router: { routeTo: (...route: (typeof routes)[number]) => routes.push(route) },
    ...members,
  });
  const [job, other] = cache._data.job();
  const [stop, next, last] = cache._data.transaction();
  return { model, routes, report, job: job!, other: other!, stop: stop!, next: next!, last: last! };
}

const period = (from: number, to: number) => ({
  recType: 'PERIOD',
  period: [{ dateTime1: at(from), dateTime2: at(to) }],
});

// The last column holds the minutes until the reminder: 0 means at once, null means not at all.
// With 60 minutes of lead time, an appointment in 64 minutes is due after 4, and a window from 90
// to 180 after 30 by its start or 120 by its end. The appointments are functions because the table
// is built before `beforeEach` sets the clock.
test.each<[string, object, () => Partial<Appointment>, number | null]>([
  ['in half an hour', {}, () => ({ recType: 'FIX', dateTime: at(30) }), 0],
  ['in an hour', {}, () => ({ recType: 'FIX', dateTime: at(60) }), 0],
  ['in 64 minutes', {}, () => ({ recType: 'FIX', dateTime: at(64) }), 4],
  ['in 6 hours', {}, () => ({ recType: 'FIX', dateTime: at(360) }), 300],
  ['within a window, by its start', {}, () => period(90, 180), 30],
  ['within a window, by its end', { appointmentSort: 'latest' }, () => period(90, 180), 120],
  ['never of an internal one', {}, () => ({ recType: 'INTERN', dateTime: at(30) }), null],
])('the driver is reminded an hour before an appointment: %s', (_, appointments, appointment, minutes) => {
  const groupage = { reminder: { enabled: 'true' }, appointments };
  const { model, routes, job } = start({ core: { groupage } });
  job.target.appointmentList = [{ checkpoint: '', ...appointment() }];
  expect(model.reminders.updateAppointmentTimer()).toBe(true);
  if (minutes) {
    // Stopping one millisecond early proves that the reminder is not premature. Checks are at most
    // five minutes apart, so the 300 minutes also cover a long chain of timers that has to end
    // exactly on time.
    vi.advanceTimersByTime(minutes * MINUTE - 1);
    expect(routes).toEqual([]);
    vi.advanceTimersByTime(1);
  } else if (minutes === null) vi.advanceTimersByTime(120 * MINUTE);
  expect(routes.map(([route, { data }]) => [route, data])).toEqual(
    minutes === null ? [] : [['reminder', [job.taskRefId]]],
  );
});

test('a reminder waits for the lock of a screen, and is not repeated after it was shown', () => {
  const { model, routes, job, other } = start({
    core: { groupage: { reminder: { enabled: 'appointmentMonitoring', groupByTransaction: true } } },
  });
  for (const { target } of [job, other]) {
    target.appointmentList = [{ checkpoint: '', recType: 'FIX', dateTime: at(10) }];
    // With `appointmentMonitoring`, consignments without this flag are ignored, however near their
    // appointments are.
    target.flagList = ['APPOINTMENT_MONITORING'];
  }
  const lock = { type: UpdateLockType.Soft };
  model.lockUpdates(lock);
  model.reminders.updateAppointmentTimer();
  // The old timer is stopped at once, but the new one is started by the check itself, which the
  // lock holds back.
  expect(vi.getTimerCount()).toBe(0);
  model.unlockUpdates(lock);
  vi.advanceTimersByTime(0);
  expect(routes[0]![1].data).toEqual([job.taskRefId, other.taskRefId]);
  // The check does not mark appointments as shown. Without this step, the consignments would pass
  // its filter again, and the next check, five minutes later at the latest, would open the
  // reminder once more.
  cache.updateJobAppointmentShown(
    [job, other].map(({ taskRefId }) => ({ taskRefId, appointmentShown: true })),
  );
  vi.advanceTimersByTime(60 * MINUTE);
  expect(routes).toHaveLength(1);
});

test('the driver is reminded of stops that the vehicle reaches soon', async () => {
  const updateTrasJSON = vi.fn();
  // Minutes until the three stops are reached. With 60 minutes of lead time, the first two are due
  // at once, but the filter drops the first; the third becomes due after 75 - 60 = 15 minutes.
  const arrivals = { RT: [10, 60, 75] };
  const { model, routes, stop, next, last } = start(
    { core: { groupage: { etaReminder: { enabled: true, filter: 'tra.positionNo !== 1' } } } },
    {
      repository: { updateTrasJSON },
      onlineTasks: {
        tryUntilDone: (_category: unknown, _request: unknown, attempt: () => unknown) => attempt(),
      },
      webService: {
        getEtaData: async () => [
          {
            traEtaData: [stop, next, last].map(({ refId }, index) => ({
              traRefId: refId,
              firstEta: at(arrivals.RT[index]!),
            })),
          },
        ],
      },
    },
  );
  await model.requestEtaDataUpdate();
  // The filter limits the reminders, not the storing: the estimates of all three stops are saved.
  expect(updateTrasJSON.mock.calls[0]![0]).toHaveLength(3);
  expect(routes).toEqual([['etaReminder', { transactionIds: [next.taskRefId] }]]);
  // Without `etaShown`, this stop would still be due in 15 minutes and would be listed again
  // beside the last one.
  cache.updateTaskTraEtaData([{ taskRefId: next.taskRefId, etaData: null, etaShown: true }]);
  vi.advanceTimersByTime(15 * MINUTE - 1);
  expect(routes).toHaveLength(1);
  vi.advanceTimersByTime(1);
  expect(routes[1]).toEqual(['etaReminder', { transactionIds: [last.taskRefId] }]);
});

test('reminders that are due when the app starts wait for the first page', () => {
  const reminder = { enabled: 'true' };
  const { model, routes, job, stop } = start({
    core: { groupage: { reminder, etaReminder: { enabled: true } } },
    alarmInfoText: { enabled: true },
  });
  const alarm = { viewType: 'LAYER_JOB', alert: 'AT_DATETIME', alertDateTime: at(-1).toISOString() };
  job.target.additionalTextList = [Object.assign(new AdditionalText(), alarm)];
  job.target.appointmentList = [{ checkpoint: '', recType: 'FIX', dateTime: at(30) }];
  stop.etaData = { firstEta: at(30) };
  const pageShown = new Signal<[viewId: string]>();
  // From here on, checks passed to `FirstPage.afterwards` are held back until `pageShown` is
  // dispatched, although everything prepared above is already due.
  Container.get(FirstPage).expect(pageShown, () => {});
  model.reminders.updateAppointmentTimer();
  model.reminders.updateETATimer();
  model.getNextDueDateForInfotext();
  vi.advanceTimersByTime(6000);
  expect(routes).toEqual([]);
  pageShown.dispatch('mainMenu');
  vi.advanceTimersByTime(1000);
  expect(routes.map(([route]) => route)).toEqual(['reminder', 'etaReminder', 'alarmInfoText']);
});

test('a filter that fails is reported, and causes no reminder', () => {
  // `tra.missing` is undefined, so reading `member` from it throws. The error is caught around the
  // whole filtering, which then yields no stops, so there is one report per check rather than one
  // per stop.
  const etaReminder = { enabled: true, filter: 'tra.missing.member' };
  const { model, routes, report, stop } = start({ core: { groupage: { etaReminder } } });
  stop.etaData = { firstEta: at(1) };
  // The result tells whether the reminders are switched on, not whether the check succeeded.
  expect(model.reminders.updateETATimer()).toBe(true);
  expect(routes).toEqual([]);
  expect(report).toHaveBeenCalledTimes(1);
});

test('texts of the dispatcher raise their alarms in time, and together if the time is the same', () => {
  const { model, routes, job, other } = start({ alarmInfoText: { enabled: true } });
  const text = (viewType: string, alarms: Partial<AdditionalText>) =>
    Object.assign(new AdditionalText(), { viewType, alert: 'AT_DATETIME', alert2: 'AT_DATETIME' }, alarms);
  const [soon, later] = [at(10), at(20)].map((time) => time.toISOString());
  // After ten minutes, `both` is due by its second alarm, as its first follows at 20 minutes.
  // `first` is due by its first alarm; its second time is no date and must not disturb this. The
  // text of `LAYER_UNIT` raises no alarm.
  job.target.additionalTextList = [
    text('LAYER_JOB', { text: 'both', alertDateTime: later, alertDateTime2: soon }),
    text('LAYER_TRANSACTION', { text: 'first', alertDateTime: soon, alertDateTime2: 'soon' }),
    text('LAYER_UNIT', { alertDateTime: soon }),
  ];
  // This alarm has the same time as the others, but its flag says that it was already shown, so it
  // must be missing from the list.
  other.target.additionalTextList = [
    text('LAYER_JOB', { text: 'shown', alertDateTime: soon, flagList: ['ALERT_1_SHOWN'] }),
  ];
  model.getNextDueDateForInfotext();
  vi.advanceTimersByTime(10 * MINUTE);
  const alertList = (routes[0]![1].alertList as AdditionalText[]).map((entry) => [
    entry.text,
    entry.flagList,
  ]);
  expect(alertList).toEqual([
    ['both', ['SHOW_FOR_ALERT_2']],
    ['first', ['SHOW_FOR_ALERT_1']],
  ]);
  // Nothing has marked the alarms as shown, so asking again must raise them a second time,
  // although their time has passed.
  model.getNextDueDateForInfotext();
  vi.advanceTimersByTime(5000);
  expect(routes, 'overdue').toHaveLength(2);
});

test('with the default settings, there are no reminders', () => {
  // The check of the licence is due right now, so a timer would be expected if the defaults
  // switched it on.
  const { model } = start({}, { registration: { getDriverLicenseCheckAppointment: () => moment() } });
  model.reminders.updateAppointmentTimer();
  model.reminders.updateETATimer();
  model.getNextDueDateForInfotext();
  model.getNextDueDateForDriverLicenseCheck();
  expect(vi.getTimerCount()).toBe(0);
});
