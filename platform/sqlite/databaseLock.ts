import { SECTOR_TIMEOUT } from '../../src/device/sqlite/timeouts';

/** Milliseconds to wait for the lock. After a reload, the worker of the old page first finishes its last write. */
const LOCK_TIMEOUT = 5000;

const PAUSE = 50;

/** Locks the databases until this worker ends, because two pages at once would destroy each other's data. */
export function acquireLock(): Promise<void> {
  if (!navigator.locks)
    throw new Error('This browser stores data only for pages with a secure address (https)');
  return new Promise((resolve, reject) => {
    const signal = AbortSignal.timeout(LOCK_TIMEOUT);
    const holdForEver = () => {
      resolve();
      return new Promise(() => undefined);
    };
    navigator.locks
      .request('databases', { signal }, holdForEver)
      .catch((error) => reject(signal.aborted ? new Error('The app is open in another tab') : error));
  });
}

/**
 * Opens files. If that fails, tries again for some seconds: the worker of the last page may keep its files open a
 * little longer than its lock, and a sleeping memory card needs time to wake up.
 */
export async function openWithRetries<Files>(open: () => Promise<Files>): Promise<Files> {
  let isLate = false;
  setTimeout(() => {
    isLate = true;
  }, SECTOR_TIMEOUT);
  for (;;) {
    try {
      return await open();
    } catch (error) {
      if (isLate) throw error;
      await new Promise((resolve) => setTimeout(resolve, PAUSE));
    }
  }
}
