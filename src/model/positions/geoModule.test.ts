/*
 * Checks the position module with a simulated location plugin, fake timers and a stubbed model.
 * Each test starts a fresh module through `startGeoModule`, sends fixes with `locate` and moves
 * the clock, which also fires the module's periodic check. Fixes count only after `startWatch`.
 * The results show when a position is valid or certain, when the access point stands in for it,
 * and what reaches the track.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createTestPlatform } from '../../../platform/testing/plugins';
import { Registration } from '../../contracts/registration';
import { Container } from '../../core/dependencyInjection';
import { Location } from '../../device/location';
import { MdSettings } from '../../masterData/mdSettings';
import { GeoPosition } from '../data/geoPosition';
import { GeoModule, STATE } from './geoModule';

const NOON = Date.UTC(2027, 0, 4, 12);

beforeEach(() => {
  vi.useFakeTimers({ now: NOON });
});

let geoModule: GeoModule;

afterEach(() => {
  // Runs before the real timers return, because the module's check timer belongs to the fake ones.
  geoModule.stopWatch();
  vi.useRealTimers();
});

async function startGeoModule(geo: Record<string, unknown> = {}, stored: Record<string, string> = {}) {
  // Created before the plugins are ready, as in the app.
  geoModule = new GeoModule();
  // Provider and receiver must be usable here, else a native mode reports NOT_VALID whatever fixes
  // arrive.
  const { platform, plugins } = createTestPlatform({
    Location: {
      getState: {
        providerState: 'available',
        enabledState: 'enabled',
        activityState: 'idle',
        timeToFirstFix: -1,
      },
    },
  });
  await Container.get(Location).initialize(platform.location);
  const settings = Container.get(MdSettings);
  // Must come before `initialize`, which reads the settings.
  settings.setTemporarySettings({ core: { geo } });
  Container.provide(Registration, () => ({ getRegistrationId: () => 7 }) as Registration);
  const model = {
    saved: [] as [number, GeoPosition][],
    getRepository: () => ({
      saveGeoTrackPosition: async (id: number, point: GeoPosition) => void model.saved.push([id, point]),
    }),
    // Reads and writes the object of the caller, so a test can prepare stored distances and look
    // at them afterwards.
    loadPersistantData: async (name: string) => stored[name],
    savePersistantData: async (name: string, text: string) => {
      stored[name] = text;
    },
    transmitGeoTrack: vi.fn(async () => {}),
  };
  await geoModule.initialize(model);
  // Without arguments, this is a live and exact fix of the present moment. Its latitude has seven
  // decimals, so that the cut to six shows.
  const locate = (fix: object = {}) =>
    plugins.Location.emit('location', {
      systemTime: Date.now(),
      time: Date.now(),
      live: true,
      latitude: 50.1234567,
      longitude: 8.5,
      accuracy: 12,
      ...fix,
    });
  return { locate, settings, model, stored, plugin: plugins.Location };
}

test('a position is cut to six decimals, is rated by its accuracy, and becomes too old without any event', async () => {
  const { locate } = await startGeoModule();
  const states: unknown[][] = [];
  const positions: unknown[][] = [];
  geoModule.addStateListener((...state) => states.push(state));
  geoModule.addListener((position, good, live) => positions.push([position.coord.speed, good, live]));
  // Ignored, because the watch has not begun.
  locate();
  expect(geoModule.currentPosition()).toBeNull();
  geoModule.startWatch();
  locate({ speed: 10 });
  // The accuracy is cut to one decimal before it is rated. 100.05 becomes 100, which is just good;
  // 100.1 stays above the limit; 0.04 becomes 0, which does not count as good.
  for (const accuracy of [100.05, 100.1, 0.04]) locate({ accuracy });
  // An incomplete fix is dropped without an event, so four positions are expected, not five. The
  // first has 10 m/s, which are 36 km/h.
  locate({ latitude: undefined });
  expect(positions).toEqual([
    [36, true, true],
    [0, true, true],
    [0, false, true],
    [0, false, true],
  ]);
  // Rounding would give 50.123457. The last fix was not good, but it still counts as the current
  // position.
  expect(geoModule.currentPosition()?.coord).toMatchObject({ latitude: 50.123456, heading: null });
  // An age of exactly 300 seconds is still allowed. The check runs every 2 seconds, so the next
  // one, at 302, finds the position too old.
  vi.advanceTimersByTime(300_000);
  expect(geoModule.getState()).toBe(STATE.OK);
  vi.advanceTimersByTime(2000);
  expect(geoModule.getState()).toBe(STATE.TOO_OLD);
  expect(geoModule.currentPosition()).toBeNull();
  geoModule.stopWatch();
  // Only changes are signalled: the four fixes together cause one OK.
  expect(states).toEqual([
    [true, STATE.NOT_VALID],
    [true, STATE.OK],
    [true, STATE.TOO_OLD],
    [false, STATE.NOT_VALID],
  ]);
});

test('a position becomes too old even if positions are no longer watched', async () => {
  const { locate } = await startGeoModule();
  geoModule.startWatch();
  locate();
  // Stops the periodic check, too. `currentPosition` therefore has to judge the age by itself.
  geoModule.stopWatch();
  vi.advanceTimersByTime(300_000);
  expect(geoModule.currentPosition()).not.toBeNull();
  vi.advanceTimersByTime(1000);
  expect(geoModule.currentPosition()).toBeNull();
});

test('an old position stays too old if the clock is set back', async () => {
  const { locate } = await startGeoModule();
  geoModule.startWatch();
  locate();
  // By the system clock, the fix now lies an hour in the future. Only the elapsed time since its
  // arrival can still make it too old.
  vi.setSystemTime(NOON - 3_600_000);
  vi.advanceTimersByTime(299_000);
  expect(geoModule.currentPosition()).not.toBeNull();
  vi.advanceTimersByTime(3000);
  expect(geoModule.currentPosition()).toBeNull();
  expect(geoModule.getState()).toBe(STATE.TOO_OLD);
});

test('the position of the access point is used while there is no fix, and callers get copies', async () => {
  const { locate } = await startGeoModule();
  geoModule.startWatch();
  const accessPoint = new GeoPosition();
  accessPoint.coord.latitude = 1;
  geoModule.putWifiPosition(accessPoint);
  // A fix that is not live gets the system time 0, so it cannot count as current.
  locate({ live: false });
  expect(geoModule.currentPosition()).toMatchObject({ systemTime: NOON, coord: { latitude: 1 } });
  expect(geoModule.currentPosition(true)).toBeNull();
  // The present time was written to a copy, not to the caller's object.
  expect(accessPoint.systemTime).toBe(0);

  locate();
  const fix = geoModule.currentPosition()!;
  // The app may use this position for the access point, too. When it is read from there, it gets the present time,
  // which must not change the time of the last fix.
  geoModule.putWifiPosition(fix);
  vi.advanceTimersByTime(200_000);
  expect(geoModule.currentPosition()?.coord.datetimeScalar).toBe(NOON / 1000);
});

test('a new mode takes effect while the position is watched', async () => {
  const { settings, plugin } = await startGeoModule();
  geoModule.startWatch();
  settings.setTemporarySettings({ core: { geo: { apiMode: 4 } } });
  await vi.advanceTimersByTimeAsync(0);
  // The first call was made before the watch began. The source is stopped before it starts again
  // in the new mode.
  expect(plugin.calls.slice(1)).toEqual([
    { operation: 'start', args: { powerSavingEnabled: false } },
    { operation: 'stop' },
    { operation: 'start', args: { powerSavingEnabled: true } },
  ]);
  // Mode 3 cannot be watched, so the change ends the watch.
  settings.setTemporarySettings({ core: { geo: { apiMode: 3 } } });
  expect(geoModule.isActive()).toBe(false);
  expect(geoModule.startWatch()).toBe(false);
});

test('track points are stored for the registration and sent, and the distance survives a restart', async () => {
  const stored = { gpsTrackDistance: '1000' };
  const { locate, model } = await startGeoModule(
    { generateTrack: 1, storeTrackDistance: true, transmitTrackInterval: 600 },
    stored,
  );
  geoModule.startWatch();
  locate();
  vi.advanceTimersByTime(10_000);
  // This is 0.0036 degrees further north, about 401 metres.
  locate({ latitude: 50.1270567 });
  // The second argument forces a track point, the second one after that of the first fix.
  geoModule.currentPosition(false, true);
  await vi.advanceTimersByTimeAsync(0);
  expect(model.saved.map(([id]) => id)).toEqual([7, 7]);
  expect(Math.round(geoModule.getPositionDistance())).toBe(401);
  // The stored 1000 metres are continued, while the other distance had no stored value and began
  // at 0.
  expect(Math.round(Number(stored.gpsTrackDistance))).toBe(1401);

  expect(model.transmitGeoTrack).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(600_000);
  expect(model.transmitGeoTrack).toHaveBeenCalledTimes(1);
  // A parked vehicle gets the next track point after 15 minutes.
  await vi.advanceTimersByTimeAsync(298_000);
  locate({ latitude: 50.1270567 });
  // The second point was made at second 10 and the clock stands at 908, so the 900 seconds end
  // within these 4.
  await vi.advanceTimersByTimeAsync(4000);
  expect(model.saved).toHaveLength(3);
});

test('jumps that no vehicle can have driven are neither measured nor trusted', async () => {
  const { locate } = await startGeoModule({ storeTrackDistance: true });
  geoModule.startWatch();
  /** Sends one fix each second. */
  const drive = (seconds: number, fix: object) => {
    for (let second = 0; second < seconds; second++) {
      locate(fix);
      geoModule.currentPosition(false, true);
      vi.advanceTimersByTime(1000);
    }
    return geoModule.getSurePosition()?.coord.latitude;
  };
  expect(drive(10, {}), 'the first fix may be an old position').toBeUndefined();
  expect(drive(10, {})).toBe(50.123456);
  // Counts as no position at all, so the last credible one remains.
  expect(drive(10, { latitude: 0, longitude: 0 })).toBe(50.123456);
  // Too inexact to reach the jump filter, so it raises no doubt.
  expect(drive(10, { latitude: 60, accuracy: 2000 })).toBe(50.123456);
  expect(drive(10, { latitude: 49 }), 'the fixes contradict each other').toBeUndefined();
  expect(drive(20, {})).toBe(50.123456);
  expect(drive(60, { latitude: 49 }), 'the new place was confirmed').toBe(49);
  // The move by more than a degree was accepted as a new place, but not counted as driven
  // distance.
  expect(geoModule.getPositionDistance()).toBe(0);
});
