/*
 * Defines the operations on the app and on the device as plain functions that take the plugin as
 * their first parameter. Simple entries pass their arguments straight on and return what the
 * plugin returns. The entries that launch an app by package or address, or terminate one, also
 * pass the plugin's promise through `logLaunch`, with the values and messages to report.
 * `OperationsOf` derives the exported types from the two tables, so the tables are the only place
 * where an operation is declared.
 */
import type { AppPlugin, DevicePlugin, OpaqueRecord, SystemSettingsPage } from '../../platform/plugins';
import { createOutcomeLog, type OperationsOf } from './plugin';
import { ReportingLevel } from './reporting';

/**
 * The functions get the plugin with each call and hold none, so this table can be built on import,
 * before a plugin is available.
 */
export const appOperations = {
  getIntoForeground: (plugin: AppPlugin) => plugin.getIntoForeground(),
  goToBackground: (plugin: AppPlugin) => plugin.goToBackground(),
  terminate: (plugin: AppPlugin) => plugin.terminate(),
  clearOwnAppUserData: (plugin: AppPlugin) => plugin.clearUserData(),
  checkAppPermissions: (plugin: AppPlugin) => plugin.checkPermissions(),
  requestAppPermissions: (plugin: AppPlugin, names: string[]) => plugin.requestPermissions(names),
  getLegacyLocalStorage: (plugin: AppPlugin) => plugin.getLegacyLocalStorage(),
  clearLegacyLocalStorage: (plugin: AppPlugin) => plugin.clearLegacyLocalStorage(),
};

/** Logs failures only at the normal level, because it is not an error of this app if another app is missing. */
const logLaunch = createOutcomeLog('device/device', 'software', ReportingLevel.NORMAL);
/**
 * The message for success comes first, the one for failure second. `ended` below has the same
 * order.
 */
const launched = ['application launched', 'error while launching application'];
const ended = [
  'background application termination triggered',
  'error while trying to terminate background application',
];

/**
 * Takes the page first and the plugin later: `openPage('wifi')` runs once while the table is
 * built, and the function it returns calls `plugin.openSystemSettings('wifi')` at each use.
 */
const openPage = (type: SystemSettingsPage) => (plugin: DevicePlugin) => plugin.openSystemSettings(type);

export const deviceOperations = {
  setKeepScreenOnEnabled: (plugin: DevicePlugin, enabled: boolean) => plugin.setKeepScreenOnEnabled(enabled),
  setHardwareAccelerationEnabled: (plugin: DevicePlugin, enabled: boolean) =>
    plugin.setHardwareAccelerationEnabled(enabled),
  /** Sets the brightness of the window; -1 returns to that of the system. */
  setWindowBrightnessOverwriteLevel: (plugin: DevicePlugin, level: number) =>
    plugin.setScreenBrightnessLevel(level),
  /** The duration in milliseconds. */
  vibrate: (plugin: DevicePlugin, duration: number, amplitude?: number) =>
    plugin.vibrate({ duration, amplitude }),
  /** Opens the pairing screen of a scanner glove. */
  startProglovePairingActivity: (plugin: DevicePlugin) => plugin.launchProglovePairing(),
  saveLogcatToFile: (plugin: DevicePlugin) => plugin.saveLogcat(),
  /** Installs a package of this app from the address. */
  startStandaloneUpdate: (plugin: DevicePlugin, uri: string) => plugin.installPackage(uri),
  // The options are spread first, so that `profileName` and `url` win over options of the same
  // name. Spreading undefined adds nothing, so `options` can be left out.
  launchQorBrowser: (plugin: DevicePlugin, profileName: string, url: string, options?: OpaqueRecord) =>
    plugin.launchQorBrowser({ ...options, profileName, url }),

  /** @param packageNames the preferred one comes first */
  launchApplicationByPackageName(plugin: DevicePlugin, packageNames: string[], extras?: unknown) {
    // The request names the preferred package and the whole list: ['a', 'b'] gives packageName 'a'
    // and packageNames ['a', 'b']. An empty list gives an undefined `packageName`.
    const request = { packageName: packageNames[0], packageNames, extras };
    // `as const` keeps the entry a pair of name and value. Without it TypeScript would widen it to
    // an array of mixed elements.
    const values = [['packageNames', packageNames]] as const;
    // The launch starts while the arguments are evaluated, so the log receives a running promise.
    // The extras are not among the logged values.
    return logLaunch('launchApplicationByPackageName', plugin.launchPackage(request), values, launched);
  },
  launchApplicationByUri(plugin: DevicePlugin, uri: string, mimeType?: string) {
    const values = [
      ['uriName', uri],
      ['mimeType', mimeType],
    ] as const;
    // Without a `mimeType` both the request and the logged values carry undefined for it.
    return logLaunch('launchApplicationByUri', plugin.launchUri({ uri, mimeType }), values, launched);
  },
  launchSpecificApplicationByUri(
    plugin: DevicePlugin,
    packageNames: string[],
    uri: string,
    mimeType?: string,
  ) {
    // Combines both kinds of launch: the address says what to open, and the packages say which
    // apps may open it, the preferred one first.
    const request = { uri, mimeType, packageName: packageNames[0], packageNames };
    const values = [
      ['packageName', packageNames],
      ['uriName', uri],
    ] as const;
    return logLaunch('launchSpecificApplicationByUri', plugin.launchUri(request), values, launched);
  },
  terminateBackgroundApplicationByPackageName(plugin: DevicePlugin, packageName: string) {
    const ending = plugin.killBackgroundProcesses(packageName);
    const values = [['packageName', packageName]] as const;
    return logLaunch('terminateBackgroundApplicationByPackageName', ending, values, ended);
  },

  openSystemSettings: openPage('general'),
  openSystemAudioSettings: openPage('sound'),
  openSystemPrintSettings: openPage('print'),
  openSystemRoamingSettings: openPage('dataRoaming'),
  openSystemDisplaySettings: openPage('display'),
  openSystemDateTimeSettings: openPage('date'),
  openSystemDeviceInfoSettings: openPage('deviceInfo'),
  openSystemWifiSettings: openPage('wifi'),
  openSystemBluetoothSettings: openPage('bluetooth'),
  openApplicationSettings: openPage('applicationDetails'),
  openSystemAccessibilityServiceSettings: (plugin: DevicePlugin) =>
    plugin.openSystemSettings('accessibility'),
};

/**
 * An operation that is added, renamed or given other parameters above changes these types as well,
 * so their users are checked by the compiler.
 */
export type AppOperations = OperationsOf<typeof appOperations>;
export type DeviceOperations = OperationsOf<typeof deviceOperations>;
