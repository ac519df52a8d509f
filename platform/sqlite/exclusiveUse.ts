import { PLACE_PATIENCE } from '../../src/device/sqlite/patience';

/** After a reload, the worker of the old page ends its last write first. */
const PATIENCE = 5000;

const PAUSE = 50;

/** Two pages at once would destroy each other's data. The lock ends with this worker. */
export function takeLock(): Promise<void> {
  if (!navigator.locks)
    throw new Error('This browser stores data only for pages with a secure address (https)');
  return new Promise((resolve, reject) => {
    const signal = AbortSignal.timeout(PATIENCE);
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
 * The worker of a page that was just left may hold its files a little longer than its lock, and a memory card that wakes up
 * gives nothing for some seconds.
 */
export async function openWhenFree<Files>(open: () => Promise<Files>): Promise<Files> {
  let isLate = false;
  setTimeout(() => {
    isLate = true;
  }, PLACE_PATIENCE);
  for (;;) {
    try {
      return await open();
    } catch (error) {
      if (isLate) throw error;
      await new Promise((resolve) => setTimeout(resolve, PAUSE));
    }
  }
}
