import { BusyItem, BusyItemType } from './busyItem';

/**
 * Does a piece of work under a busy marker, which goes when the work has ended or failed.
 *
 * @param sync the user waits for it
 */
export async function whileBusy<T>(sync: boolean | undefined, work: () => Promise<T>): Promise<T> {
  const busyItem = new BusyItem(sync ? BusyItemType.SYNC : BusyItemType.BACKGROUND, true);
  try {
    return await work();
  } finally {
    busyItem.remove();
  }
}
