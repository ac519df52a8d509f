/*
 * Links the stores for settings and texts with the back-end. Most methods first check whether the
 * edition has its own configuration and then end early with an empty result. Otherwise they add
 * the device id and call the web service inside whileBusy. Requesting the settings and reporting
 * their activation go through OnlineTasks and are repeated, while the other requests are tried
 * once and pass their error to the caller.
 */
import type { SettingsRecord } from '../../contracts/model';
import { AppInfo } from '../../core/appInfo';
import type { DateTime } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { whileBusy } from '../../core/whileBusy';
import { MdSettings } from '../../masterData/mdSettings';
import { type FetchedTranslation, LanguageModule, type LanguageVersion } from '../appearance/languageModule';
import { OnlineTaskCategory } from '../onlineTaskCategory';
import { Registration } from '../registration/registration';
import { OnlineTasks } from '../sending/onlineTasks';
import { WebService } from '../webservice/webservice';

/** Editions whose settings and texts do not come from the back-end. */
const ownConfiguration = ['LIVECONFIG', 'VEHICLECHECK'];

/** Requests the settings and translations of the device from the back-end. */
@Service()
export class SettingsRequests {
  @Inject(() => AppInfo) private readonly app!: AppInfo;
  @Inject(() => OnlineTasks) private readonly onlineTasks!: OnlineTasks;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => WebService) private readonly webService!: WebService;
  @Inject(() => LanguageModule) private readonly languageModule!: LanguageModule;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /**
   * Whether settings and texts do not come from the back-end. Requests for them then return nothing, without an error.
   */
  hasOwnConfiguration(): boolean {
    return ownConfiguration.includes(this.app.type);
  }

  /** Requests the settings. A failed attempt is repeated until it succeeds. */
  requestSettings(softwareVersion: string, sync?: boolean): Promise<void> {
    // whileBusy encloses the whole repeated task, not a single attempt.
    return whileBusy(sync, () =>
      this.onlineTasks.tryUntilDone(OnlineTaskCategory.CATEGORY_SETTINGSREQ, { softwareVersion }, () =>
        this.mdSettings.requestSettings(softwareVersion),
      ),
    );
  }

  async requestSettingsServerData(
    softwareVersion: string,
    backendUrl?: string,
    sync?: boolean,
  ): Promise<SettingsRecord | null> {
    // Null means that there is nothing to apply, so callers must tell it apart from a failure,
    // which rejects.
    if (this.hasOwnConfiguration()) return null;
    const deviceNo = this.registration.getDeviceId();
    return whileBusy(sync, () => this.webService.getMdtConfigPackage(deviceNo, softwareVersion, backendUrl));
  }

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
  }

  async requestSettingsActivated(
    time: DateTime,
    softwareVersion: string,
    configVersion: string,
  ): Promise<void> {
    if (this.hasOwnConfiguration()) return;
    const deviceId = this.registration.getDeviceId();
    // The time is turned into text for the description of the task, while the attempt uses the
    // DateTime itself. A late repetition therefore still reports the original time of activation.
    const parameters = { deviceId, timestamp: time.toISOString(), softwareVersion, configVersion };
    // The report runs with `sync` false, as the driver need not wait for it.
    await whileBusy(false, () =>
      this.onlineTasks.tryUntilDone(
        OnlineTaskCategory.CATEGORY_CONFIGACTIVATED,
        parameters,
        () => this.webService.setMdtConfigPackageActivated(deviceId, time, softwareVersion, configVersion),
        { replace: true },
      ),
    );
  }

  async requestTranslations(
    versions: LanguageVersion[],
    includeUnspecified = false,
    sync?: boolean,
  ): Promise<FetchedTranslation[]> {
    // An empty list lets callers go through the result without a special case.
    if (this.hasOwnConfiguration()) return [];
    return whileBusy(sync, () => this.webService.getQorETranslations(versions, includeUnspecified));
  }

  /**
   * Fetches settings and translations in one request and stores them at once. It does not check
   * hasOwnConfiguration(), so the caller decides whether the request makes sense. If the request
   * fails, nothing is stored.
   */
  async requestInitialSmartData(): Promise<void> {
    // The versions must be known first, because they are sent with the request.
    const versions = await this.languageModule.getLanguageVersions();
    const { config, translations } = await this.webService.getInitialSmartData(
      this.app.version,
      versions,
      true,
    );
    // The settings are stored before the texts. If this fails, no translation is stored.
    await this.mdSettings.setSettings(config);
    // The languages are stored in parallel. One failure rejects the whole call, but does not undo
    // or stop the others.
    await Promise.all(
      translations.map(({ code, requestTime, content }) =>
        this.languageModule.setTranslation(code, requestTime.toISOString(), content),
      ),
    );
  }
}
