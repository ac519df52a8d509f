import type { SettingsRecord } from '../../contracts/model';
import type { DateTime } from '../../core/date';
import { whileBusy } from '../../core/whileBusy';
import type { FetchedTranslation, LanguageVersion } from '../device/languageModule';
import type { Model } from '../model';
import { OnlineTaskCategory } from '../sending/onlineTaskCategory';

/** Editions whose settings and texts do not come from the back-end. */
const ownConfiguration = ['LIVECONFIG', 'VEHICLECHECK'];

/** Configurations and translations that the back-end has for the device. */
export const settingsRequests = {
  /** Whoever asks the back-end for its settings gets no answer, and no failure. */
  hasOwnConfiguration(): boolean {
    return ownConfiguration.includes(this.app.type);
  },

  /** Repeated until it succeeds. */
  requestSettings(softwareVersion: string, sync?: boolean): Promise<void> {
    return whileBusy(sync, () =>
      this._tryUntilDone(OnlineTaskCategory.CATEGORY_SETTINGSREQ, { softwareVersion }, () =>
        this.mdSettings.requestSettings(softwareVersion),
      ),
    );
  },

  async requestSettingsServerData(
    softwareVersion: string,
    backendUrl?: string,
    sync?: boolean,
  ): Promise<SettingsRecord | null> {
    if (this.hasOwnConfiguration()) return null;
    const deviceNo = this.registration.getDeviceId();
    return whileBusy(sync, () => this.webService.getMdtConfigPackage(deviceNo, softwareVersion, backendUrl));
  },

  async requestCheckSettingsServerData(
    softwareVersion: string,
    versionLabel: string,
    sync?: boolean,
  ): Promise<SettingsRecord | null> {
    if (this.hasOwnConfiguration()) return null;
    const deviceNo = this.registration.getDeviceId();
    return whileBusy(sync, () =>
      this.webService.checkMdtConfigPackage(deviceNo, softwareVersion, versionLabel),
    );
  },

  async requestSettingsActivated(
    time: DateTime,
    softwareVersion: string,
    configVersion: string,
  ): Promise<void> {
    if (this.hasOwnConfiguration()) return;
    const deviceId = this.registration.getDeviceId();
    const parameters = { deviceId, timestamp: time.toISOString(), softwareVersion, configVersion };
    await whileBusy(false, () =>
      this._tryUntilDone(
        OnlineTaskCategory.CATEGORY_CONFIGACTIVATED,
        parameters,
        () => this.webService.setMdtConfigPackageActivated(deviceId, time, softwareVersion, configVersion),
        { replace: true },
      ),
    );
  },

  async requestTranslations(
    versions: LanguageVersion[],
    includeUnspecified = false,
    sync?: boolean,
  ): Promise<FetchedTranslation[]> {
    if (this.hasOwnConfiguration()) return [];
    return whileBusy(sync, () => this.webService.getQorETranslations(versions, includeUnspecified));
  },

  async requestInitialSmartData(): Promise<void> {
    const versions = await this.languageModule.getLanguageVersions();
    const { config, translations } = await this.webService.getInitialSmartData(
      this.app.version,
      versions,
      true,
    );
    await this.mdSettings.setSettings(config);
    await Promise.all(
      translations.map(({ code, requestTime, content }) =>
        this.languageModule.setTranslation(code, requestTime.toISOString(), content),
      ),
    );
  },
} satisfies ThisType<Model>;
