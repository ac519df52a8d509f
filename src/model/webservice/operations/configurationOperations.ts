/*
 * Fetches the device's configuration packages, device groups and translations, and reports when a
 * package has been activated. Answers to the two package requests go through readConfigPackage,
 * which yields null if there is no package. getInitialSmartData instead builds the record itself
 * and throws if the configuration is missing. Known language versions go out through
 * hostLanguages, and texts come back through readTranslations with the time of the answer, which
 * can serve as lastRequestTime of the next request.
 */
import type { SettingsRecord } from '../../../contracts/model';
import { type DateTime, moment, parseDateTime } from '../../../core/date';
import { isTruthy, keep } from '../../../core/fields';
import type { FetchedTranslation, LanguageVersion } from '../../appearance/languageModule';
import { api } from '../api';
import { serverTimeOf } from '../masterDataAnswer';
import type { WebService } from '../webservice';

/**
 * Only ConfigPackage decides whether there is a configuration; an answer with just a version label
 * counts as none. A missing CreationDate is replaced by the device's current time.
 */
interface HostConfigPackage {
  SoftwareVersion?: string;
  VersionLabel?: string;
  ConfigPackage?: Record<string, unknown>;
  CreationDate?: string;
  PlannedActivationDate?: string;
}

/** Returns null if the answer contains no configuration. */
const readConfigPackage = (answer?: HostConfigPackage): SettingsRecord | null =>
  answer?.ConfigPackage
    ? {
        softwareVersion: answer.SoftwareVersion,
        versionLabel: answer.VersionLabel,
        config: answer.ConfigPackage,
        creationDate: answer.CreationDate ? parseDateTime(answer.CreationDate) : moment(),
      }
    : null;

interface DeviceGroups {
  DeviceGroups?: { Name: string }[];
  CurrentDeviceGroup?: { Name?: string };
}

const hostLanguages = (versions: readonly LanguageVersion[]) =>
  versions.map(({ code, lastRequestTime }) => ({ Code: code, LastRequestTime: lastRequestTime }));

/**
 * Gives every language the one time of the answer, so de and en from the same answer cannot
 * differ. Missing translations give an empty list.
 */
const readTranslations = (
  translations: Record<string, FetchedTranslation['content']> | undefined,
  requestTime: DateTime,
): FetchedTranslation[] =>
  Object.entries(translations ?? {}).map(([code, content]) => ({ code, requestTime, content }));

/** Operations for the settings and texts of the device. */
export const configuration = {
  /** @param backendUrl address of another back-end, to which the device may switch */
  async getMdtConfigPackage(
    deviceNo: string,
    softwareVersion: string,
    backendUrl?: string,
  ): Promise<SettingsRecord | null> {
    const Reqdata = { DeviceNumber: deviceNo, DeviceType: this.deviceType, SoftwareVersion: softwareVersion };
    const { Response } = await this.client.request(
      api.DeviceConfig.GetMdtConfigPackageByDeviceAsJson,
      { Reqdata },
      { backendUrl },
    );
    // A planned date without a configuration is dropped, and without a planned date the record has
    // no plannedActivationDate at all.
    const found = readConfigPackage(Response);
    const plannedDate = Response?.PlannedActivationDate;
    return found && plannedDate ? { ...found, plannedActivationDate: parseDateTime(plannedDate) } : found;
  },

  /** Returns the configuration if its version is not `versionLabel`, otherwise null. */
  async checkMdtConfigPackage(
    deviceNo: string,
    softwareVersion: string,
    versionLabel?: string,
  ): Promise<SettingsRecord | null> {
    // Without a version label, the field is left out instead of being sent empty.
    const Reqdata = {
      DeviceNumber: deviceNo,
      DeviceType: this.deviceType,
      SoftwareVersion: softwareVersion,
      ConfigPackageFormat: 'JSON',
      ...keep(isTruthy, { VersionLabel: versionLabel }),
    };
    const operation = api.DeviceConfig.CheckMdtConfigPackageByDeviceAsJson;
    // Unlike getMdtConfigPackage, this does not pass on a PlannedActivationDate from the answer.
    return readConfigPackage((await this.client.request(operation, { Reqdata })).Response);
  },

  // The caller passes the time of activation, so it may report later than it activated.
  async setMdtConfigPackageActivated(
    deviceNo: string,
    activationTime: DateTime,
    softwareVersion: string,
    versionLabel: string,
  ): Promise<void> {
    const Reqdata = {
      DeviceNumber: deviceNo,
      DeviceType: this.deviceType,
      SoftwareVersion: softwareVersion,
      VersionLabel: versionLabel,
      ActivatedDate: activationTime,
    };
    await this.client.request(api.DeviceConfig.MdtConfigPackageActivated, { Reqdata });
  },

  /** Returns the groups of devices that share a configuration. */
  async getQoreDeviceConfigGroups(): Promise<DeviceGroups> {
    // Without a result, both fields are missing, so callers have to expect that no group is known.
    return (await this.client.request(api.DeviceConfig.GetDeviceGroups)).Result ?? {};
  },

  async setQoreDeviceConfigGroup(name: string): Promise<void> {
    await this.client.request(api.DeviceConfig.MoveToDeviceGroup, { Reqdata: { DeviceGroupName: name } });
  },

  async getQorETranslations(
    versions: readonly LanguageVersion[],
    includeUnspecified: boolean,
  ): Promise<FetchedTranslation[]> {
    const Reqdata = { Languages: hostLanguages(versions), IncludeUnspecified: includeUnspecified };
    const answer = await this.client.request(api.DeviceConfig.GetQoreTranslations, { Reqdata });
    return readTranslations(answer.Result, serverTimeOf(answer));
  },

  /** Returns the settings and texts for a phone whose driver has not logged in yet. */
  async getInitialSmartData(
    softwareVersion: string,
    versions: readonly LanguageVersion[],
    includeUnspecified: boolean,
  ): Promise<{ config: SettingsRecord; translations: FetchedTranslation[] }> {
    const Translations = { Languages: hostLanguages(versions), IncludeUnspecified: includeUnspecified };
    // The auth provider is null, because there is no login yet that could authenticate this
    // request.
    const answer = await this.client.request(
      api.Auth.GetInitialData,
      { Reqdata: { SoftwareVersion: softwareVersion, Translations } },
      { force: true, authProvider: null },
    );
    const { Result } = answer;
    // Throws instead of returning null, because the result promises a configuration. Missing
    // translations are accepted and become an empty list.
    if (!Result) throw new Error('Invalid server response; Result missing');
    if (!Result.Config) throw new Error('Invalid server response; Config missing');
    // The software version is the one asked for, not one from the answer, and creationDate stays
    // unset.
    return {
      config: {
        softwareVersion,
        versionLabel: Result.Config.VersionLabel,
        config: Result.Config.ConfigPackage,
      },
      translations: readTranslations(Result.Translations, serverTimeOf(answer)),
    };
  },
} satisfies ThisType<WebService>;
