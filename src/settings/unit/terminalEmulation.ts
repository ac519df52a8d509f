import { noText, off } from '../forms/values';

/** How the app for a terminal's host is started. */
export const terminalEmulation = () => ({
  packageName: 'com.wavelink.velocity',
  ...noText('launchUri', 'profileName'),
  ...off('showView', 'terminateNavigation'),
  rdpPassword: '',
  followWorkflow: [],
});
