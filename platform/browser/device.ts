import { waitAtMost } from '../../src/core/waitAtMost';
import type { PluginFactory } from '../bridge';
import type { DeviceInfo } from '../plugins';
import { noop, throwUnavailable } from './unsupported';

/**
 * Addresses that may be opened. Others are refused, because a "javascript:" address in a message would run in this
 * page.
 */
const LAUNCHABLE = /^(https?|mailto|tel|sms|geo):/i;

/** Milliseconds to wait for the size of the storage. Some browsers first add up all stored files. */
const STORAGE_SIZE_TIMEOUT = 1000;
/** The size of the storage. It is requested while the app is still loading. */
const storage = waitAtMost(
  STORAGE_SIZE_TIMEOUT,
  Promise.resolve(navigator.storage?.estimate?.()),
  undefined,
).catch(noop);

/**
 * Returns the id of this browser. It has to be long, because the ids of requests and messages contain its last
 * characters.
 */
function getUniqueDeviceNo(): string {
  const known = localStorage.getItem('uniqueDeviceNo');
  if (known) return known;
  const bytes = crypto.getRandomValues(new Uint8Array(16));
  const created =
    `WEB${Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')}`.toUpperCase();
  localStorage.setItem('uniqueDeviceNo', created);
  return created;
}

async function getDeviceInfo(): Promise<DeviceInfo> {
  const [, engine, engineVersion] = /(Chrome|Firefox|Safari)\/([\d.]+)/.exec(navigator.userAgent) ?? [];
  return {
    uniqueDeviceNo: getUniqueDeviceNo(),
    deviceDescription: 'Browser',
    osVersion: navigator.platform,
    cpuCores: navigator.hardwareConcurrency,
    storageSize: (await storage)?.quota,
    webViewPackageName: engine,
    webViewVersionName: engineVersion,
  };
}

function launchUri({ uri }: { uri: string }): void {
  const scheme = LAUNCHABLE.exec(uri.trim())?.[1];
  if (!scheme) throwUnavailable();
  if (!/^http/i.test(scheme)) {
    // The system opens such an address in another app, and this page stays.
    location.assign(uri);
    return;
  }
  const page = window.open('about:blank');
  if (!page) throw new Error('The browser did not open a window');
  page.opener = null;
  page.location.assign(uri);
}

/** Returns the operation that keeps the screen on, as long as the page is visible. */
function createScreenLock() {
  let wanted = false;
  let lock: Promise<WakeLockSentinel | undefined> = Promise.resolve(undefined);
  const renew = () => {
    lock = lock
      .catch(() => undefined)
      .then(async (held) => {
        await held?.release();
        return wanted && !document.hidden ? navigator.wakeLock?.request('screen') : undefined;
      });
    return lock;
  };
  // The browser ends the lock when the page is hidden. So the lock is requested again when the page is visible.
  document.addEventListener('visibilitychange', () => renew().catch(noop));
  return async ({ enabled }: { enabled: boolean }) => {
    wanted = enabled;
    await renew();
  };
}

export const device: PluginFactory = () => ({
  getDeviceIdentifierLibVersion: () => ({ version: '' }),
  getDeviceInfo,
  launchUri,
  setKeepScreenOnEnabled: createScreenLock(),
  vibrate: ({ duration }: { duration: number }) => void navigator.vibrate?.(duration),
  setHardwareAccelerationEnabled: noop,
  setScreenBrightnessLevel: noop,
  setScreenOrientation: noop,
  openSystemSettings: throwUnavailable,
  installPackage: throwUnavailable,
  killBackgroundProcesses: throwUnavailable,
  launchPackage: throwUnavailable,
  launchQorBrowser: throwUnavailable,
  launchProglovePairing: throwUnavailable,
  saveLogcat: throwUnavailable,
});
