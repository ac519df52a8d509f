// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { moment } from '../../core/date';
import { Container } from '../../core/dependencyInjection';
import { Signal } from '../../core/signal';
import { ReportingLevel } from '../../device/reporting';
import { MdSettings } from '../../masterData/mdSettings';
import { modelWith } from '../testing/modelWith';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;
const mdSettings = Container.get(MdSettings);

// The clock starts on 10 March at 06:30:40, since months count from 0. The 40 seconds matter,
// because intervals are counted from the start of the minute. Vitest runs the returned function
// after each test, which keeps the shared settings from leaking into the next one.
beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 2, 10, 6, 30, 40) });
  return () => {
    vi.useRealTimers();
    mdSettings.revertTemporarySettings();
  };
});

/**
 * Builds a model whose routes are recorded with the fake time and whose stored texts are kept in
 * memory. `members` comes last and can therefore replace any of these defaults.
 */
function start(settings: object, members: object = {}) {
  mdSettings.setTemporarySettings(settings as Record<string, unknown>);
  const routes: unknown[][] = [];
  const stored: Record<string, string> = {};
  const timeChangedEvent = new Signal();
  const model = modelWith({
    mdSettings,
    timeChangedEvent,
    router: {
      routeTo(route: string, params: unknown) {
        routes.push([moment().format('DD HH:mm'), route, params]);
      },
    },
    savePersistantData: async (name: string, text: string) => void Object.assign(stored, { [name]: text }),
    loadPersistantData: async (name: string) => stored[name],
    ...members,
  });
  /** Lets time pass. The model checks the time every second. */
  const tick = (duration: number) => {
    // The signal comes only when a step crosses into another minute, so the first one after
    // 06:30:40 follows after 20 steps. A clock that is set between two calls does not cause a
    // signal by itself.
    for (let time = 0; time < duration; time += SECOND) {
      const minute = moment().minute();
      vi.advanceTimersByTime(SECOND);
      if (moment().minute() !== minute) timeChangedEvent.dispatch();
    }
  };
  // `takeRoutes` also empties the list, so each call returns only what has been opened since the
  // last one.
  return { model, routes, stored, tick, takeRoutes: () => routes.splice(0) };
}

test('tasks start at their time, and those of the same minute start together', () => {
  const daily = { firstExecuteTime: '7:05' };
  const other = { firstExecuteTime: '07:05' };
  const often = { firstExecuteTime: '06:00', intervall: 35 };
  const rare = { intervall: 25 * 60 };
  // The last two entries have no usable time and must not appear in any route.
  const entries = [daily, other, often, rare, {}, { firstExecuteTime: 'soon' }];
  const { model, routes, tick, takeRoutes } = start({ timeControlledTask: { enable: true, entries } });
  model.timeControlledTasks.applyTaskSettings();
  // An interval counts from now and overrides the configured 06:00: 06:30 plus 35 minutes is
  // 07:05. The new time is written into the settings entry itself.
  expect(often.firstExecuteTime).toBe('07:05');
  tick(HOUR + 20 * MINUTE);
  expect(takeRoutes()).toEqual([
    ['10 07:05', 'timeControlledTask', { tasks: [daily, other, often] }],
    ['10 07:40', 'timeControlledTask', { tasks: [often] }],
  ]);
  tick(24 * HOUR);
  const timesOf = (task: object) =>
    routes
      .filter(([, , params]) => (params as { tasks: unknown[] }).tasks.includes(task))
      .map(([time]) => time);
  // The interval of 25 hours also began at 06:30, so it ends at 07:30 on the next day.
  expect([daily, other, rare].map(timesOf)).toEqual([['11 07:05'], ['11 07:05'], ['11 07:30']]);
  // The list was emptied after the start at 07:40. Until 07:50 on the next day there are 1450
  // minutes, in which 35 minutes fit 41 times.
  expect(timesOf(often)).toHaveLength(41);
  takeRoutes();
  mdSettings.setTemporarySettings({});
  model.timeControlledTasks.applyTaskSettings();
  tick(HOUR);
  expect(takeRoutes()).toEqual([]);
});

test('a small correction of the clock starts no task twice, and a large one delays none', () => {
  const entries = [{ firstExecuteTime: '07:00' }, { intervall: 30 }];
  const { model, tick, takeRoutes } = start({ timeControlledTask: { enable: true, entries } });
  model.timeControlledTasks.applyTaskSettings();
  const timesAfter = (duration: number) => {
    tick(duration);
    return takeRoutes().map(([time]) => time);
  };
  expect(timesAfter(30 * MINUTE)).toEqual(['10 07:00']);
  // The clock goes back from 07:00:40 to 06:58:40 and passes 07:00 again. Both tasks already have
  // later plans, and these are kept because 2 minutes are less than the tolerated hour.
  vi.setSystemTime(Date.now() - 2 * MINUTE);
  expect(timesAfter(10 * MINUTE)).toEqual([]);
  expect(timesAfter(22 * MINUTE)).toEqual(['10 07:30']);
  // The daily task is now planned 48 hours ahead, more than a day and an hour, so both tasks are
  // planned again. That happens at the next full minute, 06:51, which puts the interval of 30
  // minutes at 07:21.
  vi.setSystemTime(new Date(2026, 2, 9, 6, 50, 10));
  expect(timesAfter(31 * MINUTE)).toEqual(['09 07:00', '09 07:21']);
  // The daily plan is still for 10 March, about 30 days ago. That exceeds the longest delay of 12
  // hours, so the task waits for its next time even though the clock passes 07:00.
  vi.setSystemTime(new Date(2026, 3, 9, 6, 59, 10));
  expect(timesAfter(MINUTE), 'a month later').toEqual([]);
});

test('a task starts even if the settings change in the same minute', () => {
  const entries = [{ firstExecuteTime: '07:00' }];
  const { model, takeRoutes } = start({ timeControlledTask: { enable: true, entries } });
  model.timeControlledTasks.applyTaskSettings();
  // The clock jumps to 07:00 without a signal, so only applying the settings can notice that the
  // task is due. The first call has to start it before planning anew, and the second must not
  // start it again.
  vi.setSystemTime(new Date(2026, 2, 10, 7));
  model.timeControlledTasks.applyTaskSettings();
  model.timeControlledTasks.applyTaskSettings();
  expect(takeRoutes()).toHaveLength(1);
});

test('settings without any valid time are logged', () => {
  const report = vi.fn();
  const entries = [{ firstExecuteTime: 'soon' }];
  const { model } = start({ timeControlledTask: { enable: true, entries } }, { reporting: { report } });
  model.timeControlledTasks.applyTaskSettings();
  expect(report.mock.calls).toMatchObject([
    [ReportingLevel.CRITICAL, 'application', 'model/model', expect.anything(), '!!!invalidTime!!!', []],
  ]);
});

test('the driver is asked for the licence when it is due, and during a long halt', () => {
  const appointment = moment().add(7, 'hours');
  const registration = { getDriverLicenseCheckAppointment: () => appointment };
  // The appointment is 7 hours away but a timer runs for at most 3, so it takes three runs of 3, 3
  // and 1 hours. Each run works out the rest again, and only the last one opens the route.
  const driverLicenseCheck = { maxAppTimerInterval: 3 * 3600, haltDetectionTime: 300 };
  const { model, takeRoutes } = start({ driverLicenseCheck }, { registration });
  model.getNextDueDateForDriverLicenseCheck();
  vi.advanceTimersByTime(7 * HOUR - 1);
  expect(takeRoutes()).toEqual([]);
  vi.advanceTimersByTime(1);
  const due = { callReason: 'appointmentTimerExpired' };
  expect(takeRoutes()).toEqual([['10 13:30', 'driverLicenseCheck', due]]);
  // The rest is now 0, so the check counts as overdue and comes after 5 seconds instead of at
  // once.
  model.getNextDueDateForDriverLicenseCheck();
  vi.advanceTimersByTime(5 * SECOND);
  expect(takeRoutes(), 'overdue').toEqual([['10 13:30', 'driverLicenseCheck', due]]);

  model.startDrvLicenseCheckHaltDetectTimer();
  vi.advanceTimersByTime(5 * MINUTE);
  expect(takeRoutes()).toMatchObject([[{}, {}, { callReason: 'haltDetectionTimerExpired' }]]);
  model.startDrvLicenseCheckHaltDetectTimer();
  model.stopDrvLicenseCheckHaltDetectTimer();
  // Without these settings neither timer may start, and the halt timer from before has been
  // stopped, so no timer is left.
  mdSettings.setTemporarySettings({});
  model.getNextDueDateForDriverLicenseCheck();
  model.startDrvLicenseCheckHaltDetectTimer();
  expect(vi.getTimerCount()).toBe(0);
});

test('workflows can set timers by name, which run once or repeatedly', async () => {
  const { model, stored, takeRoutes } = start({});
  model.startGroupageTaskTimer('a', HOUR, false, 'first');
  // A second timer with the same name replaces the first, so the workflow "first" is neither
  // stored nor run.
  model.startGroupageTaskTimer('a', MINUTE, false, 'wf', { no: 1 });
  model.startGroupageTaskTimer('b', MINUTE, true, 'once');
  expect(JSON.parse(stored.groupageTaskTimer!)).toMatchObject([{ workflow: 'wf' }, { workflow: 'once' }]);
  vi.advanceTimersByTime(2 * MINUTE);
  // After one minute both timers run, after two only the repeating one.
  expect(takeRoutes().map(([, , params]) => (params as { workflow: string }).workflow)).toEqual([
    'wf',
    'once',
    'wf',
  ]);
  model.stopGroupageTaskTimer('a');
  // Timer b removed itself from the stored list when it ran, so stopping a leaves the list empty.
  expect(stored.groupageTaskTimer).toBe('[]');
  expect(vi.getTimerCount()).toBe(0);
});

test('the driver is reminded that the device has to be reassigned, and of maintenance', async () => {
  const { model, stored, takeRoutes } = start({ maintenanceTasks: { performMaintenanceTasksPeriod: 10 } });
  stored.reassignDevice = '{"vehicleNo":"V2"}';
  model.startReassignDeviceRemindTimer(MINUTE);
  model.startMaintenanceTasksTimer();
  // The reminder loads its stored text before it opens the route, so promises have to be settled
  // while the time advances. In 20 minutes it comes once, and maintenance with its period of 10
  // minutes comes twice.
  await vi.advanceTimersByTimeAsync(20 * MINUTE);
  expect(takeRoutes().map(([, ...route]) => route)).toEqual([
    ['reassignDevice', { vehicleNo: 'V2' }],
    ['maintenanceTasks', undefined],
    ['maintenanceTasks', undefined],
  ]);
});
