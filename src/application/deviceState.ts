/*
 * Compares the state of permissions, location, authentication and data lock with the last known
 * one, and opens a route when it has changed. All checks run once at the start and then whenever
 * their signal is dispatched. Three of them keep their last state in `createRoute`, while
 * authentication keeps its own, because it also needs the state before the change.
 */
import { Container } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { Router } from '../core/router';
import { Device } from '../device/device';
import { MdSettings } from '../masterData/mdSettings';
import { Model } from '../model/model';
import { GeoModule } from '../model/positions/geoModule';

const PERMISSIONS = ['storage', 'camera', 'microphone', 'location'];
const ROUTE_DELAY = 1000;
const BLOCKED_DELAY = 30_000;

/** Returns a function that opens the route if it gets another state than at its last call. */
function createRoute<State>(route: string, first: State, toParams?: (state: State) => object) {
  // Compared as text, because the permission check builds a new array each time, which would never
  // be identical to the last one. The order matters in this comparison.
  let last = JSON.stringify(first);
  return (state: State, delay?: number): void => {
    const text = JSON.stringify(state);
    if (text === last) return;
    // Stored before the route opens, so that a second call with the same state during the delay
    // starts no second timer.
    last = text;
    const open = () => Container.get(Router).routeTo(route, { ...toParams?.(state) });
    if (delay === undefined) open();
    else setTimeout(open, delay);
  };
}

/** Opens a screen where the driver can solve a problem of the device, such as a missing permission. */
export function watchDeviceState(): { check(): void } {
  const settings = Container.get(MdSettings);
  const model = Container.get(Model);
  const geoModule = Container.get(GeoModule);
  const device = Container.get(Device);

  const routePermissions = createRoute<string[]>('missingPermissions', [], (missingPermissions) => ({
    missingPermissions,
  }));
  const checkPermissions = async () => {
    const enforced = settings.getUsable('core.standalone.enforcePermissions', Array.isArray) ?? [];
    // Goes through the route function instead of just returning, so that the empty list becomes
    // the last state. A permission that is enforced again later then counts as a change.
    if (enforced.length === 0) return routePermissions([]);
    const states: Partial<Record<string, string>> = await device.checkAppPermissions();
    // Filtering `PERMISSIONS` keeps the order fixed, whatever the order in the settings. A
    // permission without a reported state counts as missing.
    return routePermissions(
      PERMISSIONS.filter((name) => states[name] !== 'granted' && enforced.includes(name)),
    );
  };

  const routeLocation = createRoute('locationDisabled', false, (locationDisabled) => ({ locationDisabled }));
  const checkLocation = () =>
    routeLocation(
      !!settings.getSettings('core.standalone.enforceLocationEnabled') &&
        geoModule.getGpsEnabledStatus() === 'disabled',
    );

  const routeDataLock = createRoute('onDataLockStateChanged', false);
  const checkDataLock = () => {
    // While the setting is off, the lock is not recorded either. Once it is on, unlocking counts
    // as a change just like locking.
    if (settings.getSettings('core.backendCommunication.lockDeviceByDataLock'))
      routeDataLock(model.getDataLock(), ROUTE_DELAY);
  };

  let authenticationState = 'unauthenticated';
  const checkAuthentication = () => {
    const before = authenticationState;
    authenticationState = model.getLastKnownAuthenticationState();
    // Looks at both ends of the change: from `expired` to `authenticated` opens the route, from
    // `unauthenticated` to `authenticated` does not.
    const isUsual = [before, authenticationState].every(
      (state) => state === 'unauthenticated' || state === 'authenticated',
    );
    if (authenticationState === before || isUsual) return;
    const delay = authenticationState === 'blocked' ? BLOCKED_DELAY : ROUTE_DELAY;
    setTimeout(() => Container.get(Router).routeTo('onAuthenticationStateChanged'), delay);
  };

  const check = () => {
    checkPermissions().catch(ignoreError);
    checkLocation();
  };
  device.addOnResumeListener(() => checkPermissions().catch(ignoreError));
  geoModule.addGpsProviderStatusListener(checkLocation);
  model.authenticationStateChangedEvent.add(checkAuthentication);
  model.dataLockEvent.add(checkDataLock);
  check();
  checkAuthentication();
  checkDataLock();
  return { check };
}
