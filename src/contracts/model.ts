import type { DateTime } from '../core/date';

/** One version of a kind of master data. */
export interface MasterDataVersion<T = unknown> {
  id: number;
  /** The app version that it was made for; empty when it suits every one. */
  softwareVersion: string;
  version: string;
  /** Missing where it was not asked for. */
  content?: T;
  /** When it is to become active, and when it did. */
  plannedActivationDate: DateTime | null;
  activationDate: DateTime | null;
  /** One version of each kind is active. */
  active: 0 | 1;
  mdType: string;
}

/** `mdType` is a pattern: "%" stands for any characters, "_" for one. The other members must be equal. */
export type MasterDataFilter = Partial<Omit<MasterDataVersion, 'content'>>;

/** Where the versions are stored. */
export interface MasterDataTable {
  /** The last activated version comes first, those that never were come last. */
  loadMasterData(filter: MasterDataFilter, withoutContent?: boolean): Promise<MasterDataVersion[]>;
  saveMasterData(
    softwareVersion: string | null | undefined,
    version: string,
    content: unknown,
    plannedActivationDate: DateTime | null,
    activationDate: DateTime | null,
    active: 0 | 1,
    mdType: string,
  ): Promise<void>;
  /** Gives the activation time as ISO 8601 text. */
  setMasterDataActive(id: number, mdType: string, active: 0 | 1): Promise<string>;
  getPlannedActivationDateFromMasterData(
    softwareVersion: string,
    mdType: string,
  ): Promise<{ id: number; plannedActivationDate: string } | null>;
  deleteOldMasterData(softwareVersion: string, mdType: string): Promise<void>;
}

/** A configuration as the back-end or an editor hands it over. */
export interface SettingsRecord {
  config?: Record<string, unknown> | null;
  /** The app version that it was made for; the running one when missing. */
  softwareVersion?: string;
  /** "0" or missing: it has no version of the back-end. */
  versionLabel?: string;
  /** When it was made, as the back-end says. */
  creationDate?: DateTime;
  /** When it is to take effect; at once when missing. */
  plannedActivationDate?: DateTime | null;
}

/** Where versions of the configuration come from, and who hears of their activation. */
export interface SettingsRequests {
  requestSettingsActivated(
    activationTime: DateTime,
    softwareVersion: string,
    versionLabel: string,
  ): Promise<unknown>;
  /** The back-end's configuration when it is another one than `versionLabel`. */
  requestCheckSettingsServerData(
    softwareVersion: string,
    versionLabel: string,
  ): Promise<SettingsRecord | null>;
  requestSettingsServerData(softwareVersion: string): Promise<SettingsRecord | null>;
}

/** The central model. */
export abstract class Model {}

export interface Model extends MasterDataTable, SettingsRequests {
  /** Whether the back-end could be reached, as far as the device knows. */
  readonly lastOnlineState: boolean;
  /** Small texts that last; undefined while there is none. */
  loadPersistantData(name: string): Promise<string | undefined>;
  savePersistantData(name: string, text: string): Promise<void>;
  /** The device's signing key, once it is loaded or made. */
  getWebserviceJWK(): JsonWebKey | undefined;
}
