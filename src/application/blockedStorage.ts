import { mox } from '../contracts/mox';

/**
 * Whether the browser refuses to store data for the page, for example in a private window or without cookies. Browsers
 * report different errors then, so any error means yes. On phones, the app does not store its data in a browser.
 */
export const isStorageBlocked = async (): Promise<boolean> =>
  !!mox.databaseWorker &&
  !!navigator.storage &&
  navigator.storage.getDirectory().then(
    () => false,
    () => true,
  );
