/*
 * Joins the back-end, the local stores and the platform for three jobs: staging a new device,
 * installing a new version and keeping a list of locked versions. The staging requests pass the
 * answers of the back-end straight to the caller, who then hands the chosen values to
 * initializeStandalone. An update goes from the back-end to a file and from there to the
 * installer. Locked versions go from the back-end to a stored text, from which getLockedVersions
 * later reads them without a request of its own.
 */
import { AppInfo } from '../../core/appInfo';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { parseOr } from '../../core/json';
import { Router } from '../../core/router';
import { whileBusy } from '../../core/whileBusy';
import { Device } from '../../device/device';
import { File } from '../../device/file';
import { MdSettings } from '../../masterData/mdSettings';
import { OnlineTaskCategory } from '../onlineTaskCategory';
import { Registration } from '../registration/registration';
import { OnlineTasks } from '../sending/onlineTasks';
import { StoredTexts } from '../storedTexts';
import { WebService } from '../webservice/webservice';
import { Authentication } from './authentication';

export interface LockedVersion {
  type: string;
  version: string;
}

/** Lets devices without an agent set themselves up and update themselves. */
@Service()
export class Standalone {
  @Inject(() => AppInfo) private readonly app!: AppInfo;
  @Inject(() => WebService) private readonly webService!: WebService;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => Authentication) private readonly authentication!: Authentication;
  @Inject(() => File) private readonly file!: File;
  @Inject(() => Device) private readonly device!: Device;
  @Inject(() => StoredTexts) private readonly texts!: StoredTexts;
  @Inject(() => OnlineTasks) private readonly onlineTasks!: OnlineTasks;
  @Inject(() => Router) private readonly router!: Router;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  getAppType(): string {
    return this.app.type;
  }

  requestStandaloneStagingInfoByToken(
    token: string,
    backendUrl: string,
  ): ReturnType<WebService['getStandaloneStagingInfoByToken']> {
    return this.webService.getStandaloneStagingInfoByToken(backendUrl, token, this.app.version);
  }

  requestStandaloneStagingInfoByPin(pin: string): ReturnType<WebService['getStandaloneStagingInfoByPin']> {
    return this.webService.getStandaloneStagingInfoByPin(pin);
  }

  requestStandaloneInitialData(): ReturnType<WebService['getStandaloneInitialData']> {
    return this.webService.getStandaloneInitialData(this.app.version);
  }

  async initializeStandalone(
    stagingToken: string,
    deviceNo: string,
    config: Record<string, unknown>,
  ): Promise<void> {
    this.webService.setStagingToken(stagingToken);
    // A failure here rejects the whole setup, and the device number is then not set. The two steps
    // below are more lenient: each hands its error to ignoreError, so a failed registration does
    // not keep the heartbeat from being tried.
    await this.mdSettings.setSettings({ config });
    await this.registration.setDeviceId(deviceNo, false).catch(ignoreError);
    await this.authentication.heartbeat().catch(ignoreError);
  }

  /** Downloads a version, and starts the platform's installer when the file is complete. */
  async startStandaloneUpdate(version: string): Promise<void> {
    const uri = this.file.getDataUri('update.apk');
    // Without an address for the file, the method ends quietly and downloads nothing.
    if (!uri) return;
    const content = await this.webService.getQorEApkByVersion(version);
    // Checked before writing, so an empty answer neither replaces an update.apk from an earlier
    // attempt nor reaches the installer.
    if (!content.byteLength) throw new Error(`Version ${version} was downloaded without content`);
    await this.file.writeFile(uri, new Uint8Array(content));
    await this.device.startStandaloneUpdate(uri);
  }

  /** Returns the versions that must no longer be used. */
  async getLockedVersions(): Promise<LockedVersion[]> {
    return parseOr<LockedVersion[]>(await this.texts.load('lockedVersions'), []);
  }

  requestLockedVersionsUpdate(): Promise<void> {
    // The request itself is undefined because the attempt needs no parameters: it fetches whatever
    // list the back-end has at that time.
    return this.onlineTasks.tryUntilDone(
      OnlineTaskCategory.CATEGORY_LOCKED_VERSIONS,
      undefined,
      () => this.fetchLockedVersions(),
      { replace: true },
    );
  }

  async fetchLockedVersions(): Promise<void> {
    const versions = await whileBusy(false, () => this.webService.getLockedBinaries());
    // Saved before routing, so that the list is already stored when the route is entered. If the
    // download fails, neither line runs and the earlier list stays.
    await this.texts.save('lockedVersions', JSON.stringify(versions));
    this.router.routeTo('lockedVersions');
  }
}
