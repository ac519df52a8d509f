import type { DateTime } from '../core/date';

/** One version of a kind of master data. */
export interface MasterDataVersion<T = unknown> {
  id: number;
  /** The app version for which these master data were made. Empty if they are for all versions. */
  softwareVersion: string;
  version: string;
  /** Missing if it was not requested. */
  content?: T;
  /** When the version is to become active, and when it became active. */
  plannedActivationDate: DateTime | null;
  activationDate: DateTime | null;
  /** 1 for the version that is in use, 0 for all others of the same kind. */
  active: 0 | 1;
  mdType: string;
}

/** `mdType` is a pattern: "%" stands for any characters, "_" for one. The other members must be equal. */
export type MasterDataFilter = Partial<Omit<MasterDataVersion, 'content'>>;

/** Stores the versions of master data. */
export interface MasterDataTable {
  /** Returns all matching versions. The last activated one comes first, and those that were never active come last. */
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
  /** Returns the activation time as ISO 8601 text. */
  setMasterDataActive(id: number, mdType: string, active: 0 | 1): Promise<string>;
  getPlannedActivationDateFromMasterData(
    softwareVersion: string,
    mdType: string,
  ): Promise<{ id: number; plannedActivationDate: string } | null>;
  deleteOldMasterData(softwareVersion: string, mdType: string): Promise<void>;
}

/** A configuration from the back-end or from an editor. */
export interface SettingsRecord {
  config?: Record<string, unknown> | null;
  /**
   * The app version for which the configuration was made. If it is missing, the configuration is for the running
   * version.
   */
  softwareVersion?: string;
  /** The back-end's version of the configuration; "0" or missing if it is not from the back-end. */
  versionLabel?: string;
  /** When the back-end created the configuration. */
  creationDate?: DateTime;
  /** When it is to take effect; at once if missing. */
  plannedActivationDate?: DateTime | null;
}

/** Requests versions of the configuration from the back-end, and reports which one is active. */
export interface SettingsRequests {
  requestSettingsActivated(
    activationTime: DateTime,
    softwareVersion: string,
    versionLabel: string,
  ): Promise<unknown>;
  /** Returns the back-end's configuration, or null if it has no other version than `versionLabel`. */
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
  /** Loads a small text that survives a restart of the app. Undefined if there is none. */
  loadPersistantData(name: string): Promise<string | undefined>;
  savePersistantData(name: string, text: string): Promise<void>;
  /** The device's signing key, once it is loaded or made. */
  getWebserviceJWK(): JsonWebKey | undefined;
}
