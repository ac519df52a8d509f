import type { PassedOn } from '../../../platform/plugins';
import type { DateTime } from '../../core/date';
import { parseOr } from '../../core/json';
import { whileBusy } from '../../core/whileBusy';
import type { LocationManager, UrlParameters } from '../../device/locationManager';
import type { SettingsTree } from '../../masterData/settingsTree';
import type { Backup } from '../../model/device/backupData';
import type { Model } from '../../model/model';
import { start } from '../base/start';
import type { SoftwareVm } from '../softwareVm';

/** The page goes before anybody could go on. */
const reload = (locationManager: LocationManager, parameters?: UrlParameters): Promise<never> =>
  whileBusy(true, () => {
    locationManager.reloadWebApp(parameters);
    return new Promise<never>(() => undefined);
  });

/** The app itself: ending, updating and resetting it. */
export const maintenance = {
  goToBackground(): Promise<void> {
    return this.device.goToBackground();
  },

  /** Ends the app. Its watchdog would start it again. */
  terminate(): Promise<void> {
    start(this.mdm.stopWatchdog());
    start(this.mdm.setAutoStartEnabled(false));
    return whileBusy(true, () => this.device.terminate());
  },

  /** Ends the app and gives the home screen of the system back. */
  exit(): Promise<void> {
    start(this.mdm.leaveLauncher());
    return this.terminate();
  },

  /** Never settles. What a click hands over is not for the address. */
  reloadWebApp(): Promise<never> {
    return reload(this.locationManager);
  },

  clearAppUserData(): Promise<void> {
    return this.device.clearOwnAppUserData();
  },

  /** Deletes all that the app has stored and starts it anew. Never settles. */
  async deleteDatabase(): Promise<never> {
    await this.model.deleteDatabase();
    return this.reloadWebApp();
  },

  /** Also deletes the files that would set the app up again. */
  async deleteAppData(): Promise<never> {
    await this.mdSettings.deleteSettingsFile();
    await this.backup.deleteFile();
    return this.deleteDatabase();
  },

  /**
   * Starts the app anew at the back-end of the given settings. The device keeps its number and, in the protected store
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

  /** Stand in for the stored settings until they are reverted. */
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
    return url ? start(this.mdm.startQorEUpdate(this.registration.getDeviceId(), url)) : true;
  },

  cancelQoreApplicationUpdate(): true {
    return start(this.mdm.cancelQorEUpdate());
  },

  startMobileAgentUpdate(): true {
    const url = this.model.getBackendUrl();
    return url ? start(this.mdm.startMdmUpdate(this.registration.getDeviceId(), url)) : true;
  },

  cancelMobileAgentUpdate(): true {
    return start(this.mdm.cancelMdmUpdate());
  },

  fixAgentConfigurationParameters(parameters: PassedOn): Promise<void> {
    return this.mdm.fixConfiguration(parameters);
  },

  /** @param isTestRun the agent only tells whether it could */
  moveMobileAgentToOtherServer(backendUrl: string, isTestRun: boolean): Promise<unknown> {
    return this.mdm.moveToOtherServer(backendUrl, isTestRun);
  },

  /** The agent types it in when a remote desktop asks for it. */
  setAgentRdpAutofillPassword(password: string): Promise<void> {
    return this.mdm.setMsRdcAutoFillInPassword(password);
  },

  /** Directly, or through the model, which tries until it succeeds. */
  requestSettings(version: string, direct?: boolean): Promise<void> {
    return direct ? this.mdSettings.requestSettings(version) : this.model.requestSettings(version, true);
  },

  requestSettingsFromSpecificServer(backendUrl: string): ReturnType<Model['requestSettingsServerData']> {
    return this.model.requestSettingsServerData(this.appVersion, backendUrl);
  },

  /** Null when there are none to choose from. */
  async getQoreDeviceConfigGroups(): ReturnType<Model['getQoreDeviceConfigGroups']> {
    const groups = await this.model.getQoreDeviceConfigGroups();
    return groups?.groupNames?.length ? groups : null;
  },

  /** Sends the log of that time; the whole log without bounds. */
  sendReports(from?: DateTime, to?: DateTime): Promise<void> {
    return this.model.sendReportDB(from?.toISOString(), to?.toISOString());
  },

  /** What sets up a device without an agent, if somebody put it there. */
  async getStandaloneStagingFile(): Promise<unknown> {
    const uri = this.file.getDataUri('staging.json');
    return uri ? parseOr<unknown>(await this.file.readFile(uri, 'text'), null) : null;
  },
} satisfies ThisType<SoftwareVm>;
