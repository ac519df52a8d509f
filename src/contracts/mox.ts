import type { Bridge } from '../../platform/bridge';
import type { Platform, Scan } from '../../platform/plugins';
import type { LanguageFile } from '../translations/languages';

/** Keeps secrets where the database and the files of the app do not reach; it survives their deletion. */
export interface KeyStore {
  /** Gives nothing when no text was saved under the name. */
  load(name: string): Promise<string | undefined>;
  save(name: string, text: string): Promise<void>;
  remove(name: string): Promise<void>;
}

/** The global object that the scripts of the page share. */
export interface Mox {
  /** What the platform script asks for plugins; on a phone the native side puts it here before the page loads. */
  bridge: Bridge;
  platform: Platform;
  /** Absent where the platform has no protected store. */
  keyStore?: KeyStore;
  /** What has started the app. */
  main?: { initializeApplication(): Promise<void> };
  /** For support, who can reach the page from outside: opens a screen, or brings a scan as if it had been read. */
  debug?: { routeTo(route: string, callParams?: object): unknown; onScanDone(scan: Scan): void };
  /** In a browser: opens the database while the page loads the app, with what it said before the plugins were there. */
  databaseWorker?: Worker & { failure?: ErrorEvent; early?: MessageEvent };
  /**
   * Tells the driver on the page that he works on that the start is not over yet, and lets him try again. Gives what ends
   * that.
   */
  showSlowStart?(tryAgain: () => void): () => void;
  /** The driver has the first page of the app before him. */
  hasStarted?: boolean;
  /** Those that the page has loaded. Each language has a script that adds it here. */
  languages?: Record<string, LanguageFile>;
  /** Log records also go to the console. */
  reportToConsole?: boolean;
  /** Requests are sent uncompressed. */
  disableWebserviceCompression?: boolean;
}

/** The start configuration, a literal of the start page. */
export interface BaseConfig {
  /** First path segment of the back-end's services. */
  webservicePrefix: string;
  /** Only on a page that a development back-end serves; there it takes the place of the default address. */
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
    /** With `serviceWorker`, whoever leaves the page is asked before. */
    warnReload?: boolean;
  };
  deviceType: string;
}

declare global {
  interface Window {
    mox: Mox;
    /** The app itself leaves the page: nobody is asked. */
    leaveWebsite?: boolean;
  }
}

const root = globalThis as unknown as { mox?: Mox; baseConfig: BaseConfig };
root.mox ??= {} as Mox;

export const mox: Mox = root.mox;
export const getBaseConfig = (): BaseConfig => root.baseConfig;
