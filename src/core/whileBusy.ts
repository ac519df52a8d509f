import { BusyItem, BusyItemType } from './busyItem';

/**
 * Does some work. A busy marker is set until it has ended or failed.
 *
 * @param sync whether the user waits for the work
 */
export async function whileBusy<T>(sync: boolean | undefined, work: () => T | Promise<T>): Promise<T> {
  const busyItem = new BusyItem(sync ? BusyItemType.SYNC : BusyItemType.BACKGROUND, true);
  try {
    return await work();
  } finally {
    busyItem.remove();
  }
}
