import { mox } from '../contracts/mox';

/**
 * Whether the browser does not let the page store anything, as in private windows or without cookies. The errors of
 * browsers differ, so this tries it out. Phones have a storage of their own.
 */
export const isStorageBlocked = async (): Promise<boolean> =>
  !!mox.databaseWorker &&
  !!navigator.storage &&
  navigator.storage.getDirectory().then(
    () => false,
    () => true,
  );
