import type { PassedOn } from '../../../platform/plugins';
import { listOf, type OneOrMore } from '../../core/oneOrMore';
import { start } from '../base/start';
import type { SoftwareVm } from '../softwareVm';

/** Which setting names the app for an address, by what it begins with. */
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
  /** Names the settings of the browser. */
  profileName?: string;
  /** Without a profile. */
  useDefaultOptions?: boolean;
}

/** Other apps, opened from this one. */
export const launching = {
  /** The first of the packages is the one wanted most. */
  launchApplication(packageNames: OneOrMore<string>, extras?: unknown): true {
    return start(this.device.launchApplicationByPackageName([...listOf(packageNames)], extras));
  },

  launchNetworkUtility(): true {
    return this.launchApplication(this.mdSettings.getSettings('core.defaultApplications.networkUtility'));
  },

  /** Opens an address with the app that the settings name for it, or with the one that the system takes. */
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
      : start(this.device.launchApplicationByUri(address, mimeType));
  },

  launchSpecificApplicationByUri(packageNames: OneOrMore<string>, uri: string, mimeType?: string): true {
    return start(this.device.launchSpecificApplicationByUri([...listOf(packageNames)], uri, mimeType));
  },

  /** Opens a page in the companion browser. */
  launchQorBrowser(urlOrOptions: string | BrowserOptions, profileName?: string): void {
    const options = typeof urlOrOptions === 'string' ? { url: urlOrOptions, profileName } : urlOrOptions;
    const profile =
      options.profileName || ('useDefaultOptions' in options && options.useDefaultOptions && 'default');
    const settings = profile ? this.mdSettings.getSettings<PassedOn>(`core.browser.${profile}`) : undefined;
    start(this.device.launchQorBrowser(options.profileName ?? '', options.url, settings));
  },

  /** Opens a PDF file of the public storage. */
  openDocument(path: string): true {
    const uri = this.file.getPublicUri(path);
    return uri ? start(this.device.launchApplicationByUri(uri, 'application/pdf')) : true;
  },

  terminateNavigationApplication(): true {
    const { navigationSoftwarePackageName: name } = this;
    return name ? start(this.device.terminateBackgroundApplicationByPackageName(name)) : true;
  },
} satisfies ThisType<SoftwareVm>;
