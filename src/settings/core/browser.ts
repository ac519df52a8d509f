const profile = {
  title: '',
  whitelist: [] as string[],
  acceptInvalidCertificates: false,
  cachingEnabled: true,
  preferredNetworks: [] as string[],
  downloadMode: 'disable',
  progressBar: true,
  keyboardButton: false,
  keyboardButtonPosition: 'right',
  fullscreen: false,
  refreshInterval: 0,
  orientation: -1,
  toolbar: [],
  colors: { toolbarBackground: '', toolbarForeground: '', progressBar: '', keyboardButton: '' },
  scanner: { enabled: true, picklistModeEnabled: false, prefix: '', suffix: '' },
  scripts: { general: '', onPageFinished: '' },
};

/**
 * Settings for the companion browser, another app that shows web pages. Each profile has a name, and is passed to that
 * app unchanged.
 */
export const browser: Record<string, typeof profile> = { default: profile };
