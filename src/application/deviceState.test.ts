// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { Container } from '../core/dependencyInjection';
import { Router } from '../core/router';
import { Signal } from '../core/signal';
import { Device } from '../device/device';
import { MdSettings } from '../masterData/mdSettings';
import { Model } from '../model/model';
import { GeoModule } from '../model/positions/geoModule';
import { watchDeviceState } from './deviceState';
import { provideServices } from './providedServices';

provideServices();
const mdSettings = Container.get(MdSettings);
/**
 * Replaces the routing, so that the tests need no pages. All tests share this spy.
 */
const routeTo = vi.spyOn(Container.get(Router), 'routeTo').mockReturnValue(null);
/**
 * Returns the calls so far and removes them from the spy, so each expectation covers just the
 * calls since the previous one. Calls that a test leaves behind would be counted in the next.
 */
const takeRoutes = () => routeTo.mock.calls.splice(0);

beforeEach(() => {
  vi.useFakeTimers();
  // Vitest runs the returned function after each test.
  return () => {
    vi.useRealTimers();
    mdSettings.revertTemporarySettings();
  };
});

/**
 * Starts the checks on a device with these settings. Returns the state of the device, and signals that report its
 * changes.
 */
function watch(settings: object) {
  // Must come before `watchDeviceState`, which reads the settings in its first checks.
  mdSettings.setTemporarySettings({ core: settings });
  // The functions below read this object at each call. A test therefore changes a property first
  // and then dispatches the signal that reports it.
  const device = {
    camera: 'denied',
    location: 'denied',
    gps: 'enabled',
    authentication: 'unauthenticated',
    locked: false,
  };
  // New for each test, so the listeners that earlier tests have registered are not called again.
  const signals = {
    resume: new Signal(),
    gps: new Signal(),
    authentication: new Signal(),
    lock: new Signal(),
  };
  Object.assign(Container.get(Device), {
    checkAppPermissions: async () => ({ storage: 'granted', microphone: 'granted', ...device }),
    addOnResumeListener: signals.resume.add,
  });
  Object.assign(Container.get(GeoModule), {
    getGpsEnabledStatus: () => device.gps,
    addGpsProviderStatusListener: signals.gps.add,
  });
  const model = {
    getLastKnownAuthenticationState: () => device.authentication,
    getDataLock: () => device.locked,
    authenticationStateChangedEvent: signals.authentication,
    dataLockEvent: signals.lock,
  };
  Container.provide(Model, () => model as unknown as Model);
  watchDeviceState();
  return { device, signals };
}

test('missing permissions and a location that is off are shown once, and again after a change', async () => {
  const { device, signals } = watch({
    standalone: { enforcePermissions: ['camera'], enforceLocationEnabled: true },
  });
  // Advancing by 0 ms lets the promise of the permission check settle.
  await vi.advanceTimersByTimeAsync(0);
  signals.resume.dispatch();
  await vi.advanceTimersByTimeAsync(0);
  // Two checks have found the same state, so one route is expected. The location is denied too,
  // but it is not among the enforced permissions.
  expect(takeRoutes()).toEqual([['missingPermissions', { missingPermissions: ['camera'] }]]);

  Object.assign(device, { camera: 'granted', gps: 'disabled' });
  signals.resume.dispatch();
  signals.gps.dispatch();
  await vi.advanceTimersByTimeAsync(0);
  // The location comes first although its signal was dispatched last, because the permission check
  // waits for a promise. The empty list opens a route too, since it differs from the list with the
  // camera.
  expect(takeRoutes()).toEqual([
    ['locationDisabled', { locationDisabled: true }],
    ['missingPermissions', { missingPermissions: [] }],
  ]);
});

test('a screen opens if the authentication of the device has expired or is blocked', () => {
  const { device, signals } = watch({});
  const change = (state: string) => {
    device.authentication = state;
    signals.authentication.dispatch();
  };
  // A change between the two usual states starts no timer, so even a minute later nothing has
  // opened.
  change('authenticated');
  vi.advanceTimersByTime(60_000);
  expect(takeRoutes()).toEqual([]);
  change('expired');
  vi.advanceTimersByTime(1000);
  expect(takeRoutes()).toEqual([['onAuthenticationStateChanged']]);
  change('blocked');
  // One millisecond short of the 30 seconds that a blocked device has to wait.
  vi.advanceTimersByTime(29_999);
  expect(takeRoutes()).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(takeRoutes()).toEqual([['onAuthenticationStateChanged']]);
});

test.each([
  [true, 1],
  [false, 0],
])('a data lock opens a screen if the settings say so: %s', (lockDeviceByDataLock, count) => {
  const { device, signals } = watch({ backendCommunication: { lockDeviceByDataLock } });
  device.locked = true;
  signals.lock.dispatch();
  // The second signal reports the same lock, so it must not open a second screen.
  signals.lock.dispatch();
  vi.advanceTimersByTime(1000);
  expect(takeRoutes()).toHaveLength(count);
});
