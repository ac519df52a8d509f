import { api } from '../api';
import { findStagingInfo, type StagingInfo } from '../stagingLookup';
import type { WebService } from '../webservice';

/** Apps whose versions the back-end can lock, by its names for them. */
const lockableApps: Record<string, string> = { QORE_APK: 'QorE', QORE_MDM: 'QorMDM' };

/** Operations that set up a device without an agent, and find versions of the app. */
export const installation = {
  async getStandaloneStagingInfoByToken(
    backendUrl: string,
    token: string,
    version: string,
  ): Promise<StagingInfo> {
    const { Result } = await this.client.request(
      api.Mdm.GetQoreStandaloneStagingInfo,
      { Reqdata: { Token: token, Version: version } },
      { force: true, authProvider: null, backendUrl },
    );
    return { stagingToken: Result.StagingToken, deviceNo: Result.DeviceNo, config: Result.Config };
  },

  getStandaloneStagingInfoByPin(pin: string): Promise<StagingInfo> {
    return findStagingInfo(pin, this.client.transport);
  },

  async getStandaloneInitialData(version: string): Promise<{ latestVersion: string }> {
    const { Result } = await this.client.request(
      api.Mdm.GetQoreStandaloneInitialData,
      { Reqdata: { CurrentVersion: version } },
      { force: true },
    );
    return { latestVersion: Result.LatestVersion ?? '' };
  },

  /** Downloads the package of an app version. */
  getQorEApkByVersion(version: string): Promise<ArrayBuffer> {
    return this.client.request<ArrayBuffer>(api.Mdm.QoreApkByVersion, { version }, { force: true });
  },

  /** Returns versions that must not be used any more. */
  async getLockedBinaries(): Promise<{ type: string; version: string }[]> {
    const { Result } = await this.client.request(api.Mdm.GetLockedBinaries, {}, { force: true });
    const binaries: { Type: string; Version: string }[] = Result.Binaries;
    return binaries
      .filter(({ Type }) => Type in lockableApps)
      .map(({ Type, Version }) => ({ type: lockableApps[Type], version: Version }));
  },
} satisfies ThisType<WebService>;
