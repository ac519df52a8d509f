import { getBaseConfig } from '../../src/contracts/mox';
import type { PluginFactory } from '../bridge';
import type { AppVersion } from '../plugins';
import { checkPermissions, requestPermissions } from './permissions';
import { noop, throwUnavailable } from './unsupported';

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
    clearLegacyLocalStorage: noop,
    setDebuggingEnabled: noop,
    getIntoForeground: noop,
    goToBackground: noop,
    terminate: throwUnavailable,
    clearUserData: throwUnavailable,
    simulateTouch: throwUnavailable,
  };
};
