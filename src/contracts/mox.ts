import type { Bridge } from '../../platform/bridge';
import type { Platform, Scan } from '../../platform/plugins';
import type { LanguageFile } from '../translations/languages';

/** Stores secrets outside of the app's database and files, so that they survive the deletion of both. */
export interface KeyStore {
  /** Resolves with undefined if no text was saved under the name. */
  load(name: string): Promise<string | undefined>;
  save(name: string, text: string): Promise<void>;
  remove(name: string): Promise<void>;
}

/** The global object that the scripts of the page share. */
export interface Mox {
  /** The source of all plugins. On a phone, the native side sets it before the page loads. */
  bridge: Bridge;
  platform: Platform;
  /** Missing if the platform has no protected store. */
  keyStore?: KeyStore;
  /** The object that has started the app. */
  main?: { initializeApplication(): Promise<void> };
  /** Functions for support staff with remote access to the page: they open a screen, or simulate a scan. */
  debug?: { routeTo(route: string, callParams?: object): unknown; onScanDone(scan: Scan): void };
  /**
   * The worker that opens the database in a browser, while the page still loads the app. `failure` and `early` are
   * events from before the plugins were ready.
   */
  databaseWorker?: Worker & { failure?: ErrorEvent; early?: MessageEvent };
  /**
   * Shows a notice over the driver's page that the start takes long, with a button to try again. Returns a function
   * that removes the notice.
   */
  showSlowStart?(tryAgain: () => void): () => void;
  /** Whether the driver can see the first page of the app. */
  hasStarted?: boolean;
  /** The loaded languages. Each language has a script that adds it here. */
  languages?: Record<string, LanguageFile>;
  /** Whether log records are also written to the console. */
  reportToConsole?: boolean;
  /** Whether requests are sent without compression. */
  disableWebserviceCompression?: boolean;
}

/** The start configuration, a literal of the start page. */
export interface BaseConfig {
  /** First path segment of the back-end's services. */
  webservicePrefix: string;
  /** Replaces the default address of the back-end. Only a development back-end sets it, in the page that it serves. */
  backendUrl?: string;
  env: {
    type: 'VEHICLECHECK' | 'ENTERPRISE' | 'LIVECONFIG' | 'SMART' | 'EMULATOR';
    /** New versions of the app are fetched in the background, by a script that has to be added: `serviceWorker.js`. */
    serviceWorker: boolean;
    version: string;
    versionSuffix: string;
    /** ISO 8601, UTC. */
    buildTime: string;
    debug: boolean;
    tagged: boolean;
    /** The oldest major version of the web view engine that the start page accepts. */
    minChromeVersion: number;
    /** If `serviceWorker` is set, the browser asks for confirmation before the driver leaves the page. */
    warnReload?: boolean;
  };
  deviceType: string;
}

declare global {
  interface Window {
    mox: Mox;
    /** Whether the app itself leaves the page, so that the browser does not ask for confirmation. */
    leaveWebsite?: boolean;
  }
}

const root = globalThis as unknown as { mox?: Mox; baseConfig: BaseConfig };
root.mox ??= {} as Mox;

export const mox: Mox = root.mox;
export const getBaseConfig = (): BaseConfig => root.baseConfig;
