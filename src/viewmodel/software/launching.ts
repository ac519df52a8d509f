import type { OpaqueRecord } from '../../../platform/plugins';
import { listOf, type OneOrMore } from '../../core/oneOrMore';
import { runInBackground } from '../base/runInBackground';
import type { SoftwareVm } from '../softwareVm';

/**
 * Names of the settings that contain the app for an address. The type of the content or the beginning of the address
 * decides which setting is used.
 */
type AppSetting = 'browser' | 'email' | 'phone' | 'pdfViewer';

const appsByScheme: [scheme: RegExp, app: AppSetting][] = [
  [/^https?:/, 'browser'],
  [/^mailto:/, 'email'],
  [/^tel:/, 'phone'],
];

const appsByMimeType: Partial<Record<string, AppSetting>> = {
  'application/pdf': 'pdfViewer',
  'text/html': 'browser',
};

const COMPANION_BROWSER = 'de.moxgmbh.karvel.mobile.browser';

interface BrowserOptions {
  url: string;
  /** The name of the browser settings to use. */
  profileName?: string;
  /** Whether the default settings are used if there is no profile. */
  useDefaultOptions?: boolean;
}

/** Opens other apps. */
export const launching = {
  /** Opens an app. `packageNames` can contain alternatives, the preferred one first. */
  launchApplication(packageNames: OneOrMore<string>, extras?: unknown): true {
    return runInBackground(this.device.launchApplicationByPackageName([...listOf(packageNames)], extras));
  },

  launchNetworkUtility(): true {
    return this.launchApplication(this.mdSettings.getSettings('core.defaultApplications.networkUtility'));
  },

  /** Opens an address in the app that the settings name for it, or else in the app that the system chooses. */
  launchApplicationByUri(uri: string, mimeType?: string): true {
    const app = appsByMimeType[mimeType ?? ''] ?? appsByScheme.find(([scheme]) => scheme.test(uri))?.[1];
    const packages = (app && this.mdSettings.getSettings('core.defaultApplications')[app]) || '';
    const address = uri.replace(/^tel:\s+/, 'tel:');
    if (packages === COMPANION_BROWSER) {
      this.launchQorBrowser({ url: address, useDefaultOptions: true });
      return true;
    }
    const packageNames = packages
      .split(',')
      .map((name) => name.trim())
      .filter(Boolean);
    return packageNames.length > 0
      ? this.launchSpecificApplicationByUri(packageNames, address, mimeType)
      : runInBackground(this.device.launchApplicationByUri(address, mimeType));
  },

  launchSpecificApplicationByUri(packageNames: OneOrMore<string>, uri: string, mimeType?: string): true {
    return runInBackground(
      this.device.launchSpecificApplicationByUri([...listOf(packageNames)], uri, mimeType),
    );
  },

  /** Opens a page in the companion browser. */
  launchQorBrowser(urlOrOptions: string | BrowserOptions, profileName?: string): void {
    const options = typeof urlOrOptions === 'string' ? { url: urlOrOptions, profileName } : urlOrOptions;
    const profile =
      options.profileName || ('useDefaultOptions' in options && options.useDefaultOptions && 'default');
    const settings = profile
      ? this.mdSettings.getSettings<OpaqueRecord>(`core.browser.${profile}`)
      : undefined;
    runInBackground(this.device.launchQorBrowser(options.profileName ?? '', options.url, settings));
  },

  /** Opens a PDF file of the public storage. */
  openDocument(path: string): true {
    const uri = this.file.getPublicUri(path);
    return uri ? runInBackground(this.device.launchApplicationByUri(uri, 'application/pdf')) : true;
  },

  terminateNavigationApplication(): true {
    const { navigationSoftwarePackageName: name } = this;
    return name ? runInBackground(this.device.terminateBackgroundApplicationByPackageName(name)) : true;
  },
} satisfies ThisType<SoftwareVm>;
