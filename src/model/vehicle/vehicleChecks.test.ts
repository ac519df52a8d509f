// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import { moment } from '../../core/date';
import { Container } from '../../core/dependencyInjection';
import { MdSettings } from '../../masterData/mdSettings';
import { VehicleCheckResult } from '../data/vehicleCheckResult';
import { KillableRun } from '../repository/testing/killableRun';
import { modelWith } from '../testing/modelWith';
import { startDevice } from '../testing/startDevice';

const HOUR = 3_600_000;
/**
 * This instance is shared by all tests here, so temporary settings have to be reverted after each
 * of them.
 */
const mdSettings = Container.get(MdSettings);

beforeEach(() => {
  // The clock starts at 06:00 local time on 10 March, as months count from 0. The hours in the
  // tests below build on this.
  vi.useFakeTimers({ now: new Date(2026, 2, 10, 6, 0) });
  // Vitest calls the returned function after each test.
  return () => {
    vi.useRealTimers();
    mdSettings.revertTemporarySettings();
  };
});

/**
 * Builds a model around the shared settings. Calls of the router are collected in routes, and
 * saved texts end up in stored, so that tests can look at both.
 */
function start(vehicleCheckReminder: object, stored: Record<string, string> = {}) {
  mdSettings.setTemporarySettings({ vehicleCheckReminder });
  const routes: unknown[][] = [];
  const model = modelWith({
    mdSettings,
    registration: {
      getDriverId: () => 'D1',
      getUserName: () => '',
      getVehicleNo: () => 'V1',
    },
    router: { routeTo: (...route: unknown[]) => routes.push(route) },
    isWorkflowActive: () => false,
    savePersistantData: async (name: string, text: string) => {
      stored[name] = text;
    },
    deletePersistantData: async (name: string) => {
      delete stored[name];
    },
  });
  return { model, routes, stored };
}

test('a check is valid for its interval, and the driver is reminded at the end', async () => {
  const { model, routes, stored } = start({ vehicleCheckInterval: 'PT8H', showVehicleCheckReminder: true });
  await model.setVehicleCheckDone(true);
  model.startVehicleCheckTimer();
  vi.advanceTimersByTime(7 * HOUR);
  // The check was made at 06:00 and it is now 13:00, so 8 minus 7 hours are left.
  expect(model.checkAndSetVehicleCheckDone()).toEqual({ done: true, diff: HOUR });
  expect(routes).toEqual([]);
  vi.advanceTimersByTime(HOUR);
  expect(routes).toEqual([['vehicleCheckReminder']]);
  // The reminder has evaluated the check again. With 0 hours left it no longer counts as done.
  expect(model.getVehicleCheckDone()).toBe(false);

  expect(JSON.parse(stored.lastVehicleCheckDone!)).toMatchObject({ driver: 'D1', vehicleNo: 'V1' });
  await model.setVehicleCheckDone(false);
  expect(stored).toEqual({});
});

test('expressions of the settings can report a vehicle status, and only have to name its code', async () => {
  const model = modelWith({});
  const report = vi.spyOn(model.vehicleCheck, 'reportVehicle').mockResolvedValue();
  const datetime = moment();
  const keyValuePairs = { axle: { type: 'STRING', value: '2' } };
  // Without a time the present one is used. It equals datetime because the faked clock stands
  // still.
  await model.saveVehicleStatus('SPEED');
  // The order is that of the parameters after datetime. The nulls take the places of fueling,
  // geoPos and process.
  const besides = [null, 123_000, 5, 6, null, null, 'C1', keyValuePairs, true] as const;
  await model.saveVehicleStatus('TYRE', datetime, ...besides);
  const meters = { mileage: 123_000, fuelConsumption: 5, gasConsumption: 6 };
  expect(report.mock.calls).toMatchObject([
    [{ value: 'SPEED', datetime }],
    [{ value: 'TYRE', datetime, ...meters, confirmationId: 'C1', keyValuePairs, trailer: true }],
  ]);
});

test('without an interval a check is valid for its day, and the next one opens at the time of the settings', async () => {
  const { model, routes } = start({
    vehicleCheckDaily: true,
    vehicleCheckRemindTime: '05:00',
    startVehicleCheckCondition: 'true',
    callParams: `'{"reason":"daily"}'`,
  });
  await model.setVehicleCheckDone(true);
  model.startVehicleCheckTimer();
  vi.advanceTimersByTime(17 * HOUR);
  expect(model.checkAndSetVehicleCheckDone().done).toBe(true);
  vi.advanceTimersByTime(6 * HOUR);
  expect(routes).toEqual([['vehicleCheck', { reason: 'daily' }]]);
});

test.each([{ vehicleCheckInterval: 'PT8H' }, { vehicleCheckDaily: true }])(
  'a check that was made while the clock was years ahead is not valid for years, with %j',
  async (settings) => {
    const { model } = start(settings);
    const now = Date.now();
    vi.setSystemTime(now + 30_000 * HOUR);
    await model.setVehicleCheckDone(true);
    vi.setSystemTime(now);
    expect(model.checkAndSetVehicleCheckDone().done).toBe(false);
    vi.setSystemTime(now + HOUR);
    await model.setVehicleCheckDone(true);
    vi.setSystemTime(now);
    expect(model.checkAndSetVehicleCheckDone().done, 'an hour ahead').toBe(true);
  },
);

test.each([{}, { vehicleCheckInterval: 'soon' }, { vehicleCheckDaily: 'false' }])(
  'there is no reminder with %j',
  async (settings) => {
    const { model } = start(settings);
    await model.setVehicleCheckDone(true);
    model.startVehicleCheckTimer();
    expect(vi.getTimerCount()).toBe(0);
  },
);

test('there are further reminders even if one could not be shown', () => {
  const { model, routes } = start({ vehicleCheckInterval: 'PT8H', showVehicleCheckReminder: true });
  const router = model.router as { routeTo: (...route: unknown[]) => unknown };
  const { routeTo } = router;
  router.routeTo = () => {
    router.routeTo = routeTo;
    throw new Error('broken screen');
  };
  model.startVehicleCheckTimer();
  expect(() => vi.advanceTimersByTime(8 * HOUR)).toThrow('broken screen');
  vi.advanceTimersByTime(8 * HOUR);
  expect(routes).toEqual([['vehicleCheckReminder']]);
});

test('a signed check is either still unfinished or in the queue, wherever the app is killed, and other checks stay', async () => {
  vi.useRealTimers();
  const found: unknown[] = [];
  for (let calls = 1, survived = false; !survived; calls++) {
    const plugin = createSqlitePlugin();
    const run = new KillableRun(plugin);
    const { model, repository } = await startDevice(run.plugin);
    await repository.savePersistantGroup(
      'draft',
      new Map([
        ['draft', 'V1, V2'],
        ['draft.photo', 'of V2'],
      ]),
    );
    const rest = new Map([
      ['draft', 'V2'],
      ['draft.photo', undefined],
    ]);
    survived = await run.survives(calls - 1, () =>
      model.sendVehicleCheckResult(new VehicleCheckResult(), [], false, false, ['draft', rest]),
    );
    const next = await startDevice(plugin);
    const draft = await next.repository.loadPersistantGroup('draft');
    found.push([(await next.waiting()).length, ...draft.values()]);
  }
  expect(found[0]).toEqual([0, 'V1, V2', 'of V2']);
  expect(found.at(-1)).toEqual([1, 'V2', 'of V2']);
  for (const state of found) expect([found[0], found.at(-1)]).toContainEqual(state);
});
