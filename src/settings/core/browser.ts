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

/** Profiles of the companion browser, by name. The browser gets them unchanged. */
export const browser: Record<string, typeof profile> = { default: profile };
