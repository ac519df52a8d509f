import { getBaseConfig } from '../../src/contracts/mox';
import type { PluginFactory } from '../bridge';
import type { AppVersion } from '../plugins';
import { unavailable, withoutEffect } from './missing';
import { checkPermissions, requestPermissions } from './permissions';

/** The app is in the foreground while its page is visible. */
export const app: PluginFactory = (emit) => {
  document.addEventListener('visibilitychange', () => emit(document.hidden ? 'paused' : 'resumed'));
  return {
    getVersion: (): AppVersion => {
      const { version, buildTime } = getBaseConfig().env;
      return { name: document.title, version, lastUpdateTime: Date.parse(buildTime) };
    },
    checkPermissions,
    requestPermissions: ({ permissions }: { permissions: string[] }) => requestPermissions(permissions),
    // In a browser, there is no older installation with data to be read.
    getLegacyLocalStorage: () => ({}),
    clearLegacyLocalStorage: withoutEffect,
    setDebuggingEnabled: withoutEffect,
    getIntoForeground: withoutEffect,
    goToBackground: withoutEffect,
    terminate: unavailable,
    clearUserData: unavailable,
    simulateTouch: unavailable,
  };
};
