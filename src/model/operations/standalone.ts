import { ignoreError } from '../../core/ignoreError';
import { parseOr } from '../../core/json';
import { whileBusy } from '../../core/whileBusy';
import type { Model } from '../model';
import { OnlineTaskCategory } from '../sending/onlineTaskCategory';
import type { WebService } from '../webservice/webservice';

export interface LockedVersion {
  type: string;
  version: string;
}

/** Devices without a management agent set themselves up and update themselves. */
export const standalone = {
  getAppType(): string {
    return this.app.type;
  },

  requestStandaloneStagingInfoByToken(
    token: string,
    backendUrl: string,
  ): ReturnType<WebService['getStandaloneStagingInfoByToken']> {
    return this.webService.getStandaloneStagingInfoByToken(backendUrl, token, this.app.version);
  },

  requestStandaloneStagingInfoByPin(pin: string): ReturnType<WebService['getStandaloneStagingInfoByPin']> {
    return this.webService.getStandaloneStagingInfoByPin(pin);
  },

  requestStandaloneInitialData(): ReturnType<WebService['getStandaloneInitialData']> {
    return this.webService.getStandaloneInitialData(this.app.version);
  },

  async initializeStandalone(
    stagingToken: string,
    deviceNo: string,
    config: Record<string, unknown>,
  ): Promise<void> {
    this.webService.setStagingToken(stagingToken);
    await this.mdSettings.setSettings({ config });
    await this.registration.setDeviceId(deviceNo, false).catch(ignoreError);
    await this.heartbeat().catch(ignoreError);
  },

  /** Downloads a version and hands it to the platform's installer, once it is there as a whole. */
  async startStandaloneUpdate(version: string): Promise<void> {
    const uri = this.file.getDataUri('update.apk');
    if (!uri) return;
    const content = await this.webService.getQorEApkByVersion(version);
    if (!content.byteLength) throw new Error(`Version ${version} was downloaded without content`);
    await this.file.writeFile(uri, new Uint8Array(content));
    await this.device.startStandaloneUpdate(uri);
  },

  /** Versions that must not be used any more. */
  async getLockedVersions(): Promise<LockedVersion[]> {
    return parseOr<LockedVersion[]>(await this.loadPersistantData('lockedVersions'), []);
  },

  requestLockedVersionsUpdate(): Promise<void> {
    return this._tryUntilDone(
      OnlineTaskCategory.CATEGORY_LOCKED_VERSIONS,
      undefined,
      () => this._requestLockedVersionsUpdate(),
      { replace: true },
    );
  },

  async _requestLockedVersionsUpdate(): Promise<void> {
    const versions = await whileBusy(false, () => this.webService.getLockedBinaries());
    await this.savePersistantData('lockedVersions', JSON.stringify(versions));
    this.router.routeTo('lockedVersions');
  },
} satisfies ThisType<Model>;
