import { noText, off } from '../builders/values';

/** Settings for starting the terminal emulation, which is another app. */
export const terminalEmulation = () => ({
  packageName: 'com.wavelink.velocity',
  ...noText('launchUri', 'profileName'),
  ...off('showView', 'terminateNavigation'),
  rdpPassword: '',
  followWorkflow: [],
});
