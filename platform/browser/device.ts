import { waitAtMost } from '../../src/core/waitAtMost';
import type { PluginFactory } from '../bridge';
import type { DeviceInfo } from '../plugins';
import { unavailable, withoutEffect } from './missing';

/** Addresses that lead out of this page; one of "javascript:" in a message would run in it. */
const LAUNCHABLE = /^(https?|mailto|tel|sms|geo):/i;

/** In milliseconds. Some browsers count all that they keep before they answer. */
const LONGEST_COUNT = 1000;
/** Asked while the app loads. */
const storage = waitAtMost(LONGEST_COUNT, Promise.resolve(navigator.storage?.estimate?.()), undefined).catch(
  withoutEffect,
);

/** The id of this browser. Request and message ids are made of its last characters, so it must be long. */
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
  if (!scheme) unavailable();
  if (!/^http/i.test(scheme)) {
    // Handed to the app that serves such addresses; this page stays.
    location.assign(uri);
    return;
  }
  const page = window.open('about:blank');
  if (!page) throw new Error('The browser did not open a window');
  page.opener = null;
  page.location.assign(uri);
}

/** Keeps the screen on while it is wanted and the page is visible. */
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
  // The browser ends the lock when the page is hidden.
  document.addEventListener('visibilitychange', () => renew().catch(withoutEffect));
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
  setHardwareAccelerationEnabled: withoutEffect,
  setScreenBrightnessLevel: withoutEffect,
  setScreenOrientation: withoutEffect,
  openSystemSettings: unavailable,
  installPackage: unavailable,
  killBackgroundProcesses: unavailable,
  launchPackage: unavailable,
  launchQorBrowser: unavailable,
  launchProglovePairing: unavailable,
  saveLogcat: unavailable,
});
