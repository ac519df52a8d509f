import type { OpaqueRecord } from '../../../platform/plugins';
import type { DateTime } from '../../core/date';
import { parseOr } from '../../core/json';
import { whileBusy } from '../../core/whileBusy';
import type { LocationManager, UrlParameters } from '../../device/locationManager';
import type { SettingsTree } from '../../masterData/settingsTree';
import type { Backup } from '../../model/device/backupData';
import type { Model } from '../../model/model';
import { runInBackground } from '../base/runInBackground';
import type { SoftwareVm } from '../softwareVm';

/** Reloads the page. Never settles, because the page is closed before the caller could continue. */
const reload = (locationManager: LocationManager, parameters?: UrlParameters): Promise<never> =>
  whileBusy(true, () => {
    locationManager.reloadWebApp(parameters);
    return new Promise<never>(() => undefined);
  });

/** Ends, updates and resets the app. */
export const maintenance = {
  goToBackground(): Promise<void> {
    return this.device.goToBackground();
  },

  /** Ends the app, and stops the watchdog that would start it again. */
  terminate(): Promise<void> {
    runInBackground(this.mdm.stopWatchdog());
    runInBackground(this.mdm.setAutoStartEnabled(false));
    return whileBusy(true, () => this.device.terminate());
  },

  /** Ends the app and restores the home screen of the system. */
  exit(): Promise<void> {
    runInBackground(this.mdm.leaveLauncher());
    return this.terminate();
  },

  /**
   * Restarts the app. Never settles. Has no parameters, because a click would pass the data of the page, which would
   * then become part of the address.
   */
  reloadWebApp(): Promise<never> {
    return reload(this.locationManager);
  },

  clearAppUserData(): Promise<void> {
    return this.device.clearOwnAppUserData();
  },

  /** Deletes all stored data and restarts the app. Never settles. */
  async deleteDatabase(): Promise<never> {
    await this.model.deleteDatabase();
    return this.reloadWebApp();
  },

  /** Does the same as `deleteDatabase`, but also deletes the files from which the app would be set up again. */
  async deleteAppData(): Promise<never> {
    await this.mdSettings.deleteSettingsFile();
    await this.backup.deleteFile();
    return this.deleteDatabase();
  },

  /**
   * Restarts the app with the back-end of the given settings. The device keeps its number and, in the protected store
   * of the platform, its key. Never settles.
   */
  async switchServer(settings: SettingsTree): Promise<never> {
    const { deviceId } = this.registration.getRegistration();
    await this.mdSettings.saveSettingsFile(settings);
    await this.backup.deleteFile();
    await this.model.deleteDatabase();
    return reload(this.locationManager, { deviceNo: deviceId });
  },

  getBackupFile(): Promise<unknown> {
    return this.backup.loadFile();
  },

  restoreBackupFile(): Promise<boolean> {
    return this.model.restoreBackupData(this.backup.getData() as Backup);
  },

  /** Applies these settings instead of the stored ones, until `revertTemporarySettings` is called. */
  setTemporarySettings(settings: SettingsTree): true {
    this.mdSettings.setTemporarySettings(settings);
    return true;
  },

  revertTemporarySettings(): true {
    this.mdSettings.revertTemporarySettings();
    return true;
  },

  toggleTrainingMode(): true {
    this.model.setTrainingMode(!this.model.isTrainingModeWanted(), true);
    return true;
  },

  startQoreApplicationUpdate(): true {
    const url = this.model.getBackendUrl();
    return url ? runInBackground(this.mdm.startQorEUpdate(this.registration.getDeviceId(), url)) : true;
  },

  cancelQoreApplicationUpdate(): true {
    return runInBackground(this.mdm.cancelQorEUpdate());
  },

  startMobileAgentUpdate(): true {
    const url = this.model.getBackendUrl();
    return url ? runInBackground(this.mdm.startMdmUpdate(this.registration.getDeviceId(), url)) : true;
  },

  cancelMobileAgentUpdate(): true {
    return runInBackground(this.mdm.cancelMdmUpdate());
  },

  fixAgentConfigurationParameters(parameters: OpaqueRecord): Promise<void> {
    return this.mdm.fixConfiguration(parameters);
  },

  /** @param isTestRun if true, the agent is not moved, but only reports whether it could be */
  moveMobileAgentToOtherServer(backendUrl: string, isTestRun: boolean): Promise<unknown> {
    return this.mdm.moveToOtherServer(backendUrl, isTestRun);
  },

  /** Sets the password that the agent enters if a remote desktop asks for it. */
  setAgentRdpAutofillPassword(password: string): Promise<void> {
    return this.mdm.setMsRdcAutoFillInPassword(password);
  },

  /** Requests settings, either directly or through the model, which repeats the request until it succeeds. */
  requestSettings(version: string, direct?: boolean): Promise<void> {
    return direct ? this.mdSettings.requestSettings(version) : this.model.requestSettings(version, true);
  },

  requestSettingsFromSpecificServer(backendUrl: string): ReturnType<Model['requestSettingsServerData']> {
    return this.model.requestSettingsServerData(this.appVersion, backendUrl);
  },

  /** Returns null if there are no groups to choose from. */
  async getQoreDeviceConfigGroups(): ReturnType<Model['getQoreDeviceConfigGroups']> {
    const groups = await this.model.getQoreDeviceConfigGroups();
    return groups?.groupNames?.length ? groups : null;
  },

  /** Sends the log of a period, or the whole log if there are no bounds. */
  sendReports(from?: DateTime, to?: DateTime): Promise<void> {
    return this.model.sendReportDB(from?.toISOString(), to?.toISOString());
  },

  /** Returns the file that sets up a device without an agent, or null if there is none. */
  async getStandaloneStagingFile(): Promise<unknown> {
    const uri = this.file.getDataUri('staging.json');
    return uri ? parseOr<unknown>(await this.file.readFile(uri, 'text'), null) : null;
  },
} satisfies ThisType<SoftwareVm>;
