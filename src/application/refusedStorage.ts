import { mox } from '../contracts/mox';

/**
 * A browser lets no page keep anything in a private window or without cookies. Each says so in other words, and first
 * where it likes. A phone has a storage of its own.
 */
export const isStorageRefused = async (): Promise<boolean> =>
  !!mox.databaseWorker &&
  !!navigator.storage &&
  navigator.storage.getDirectory().then(
    () => false,
    () => true,
  );
