import { TachoArchiveDriverEvent } from '../data/tachoArchiveDriverEvent';
import { TachoArchiveLog } from '../data/tachoArchiveLog';
import type { Registration } from '../registration';

type Entry = TachoArchiveLog[keyof TachoArchiveLog][number];
type Lists = Record<string, Entry[] | undefined>;

/** The driver's own events have no hash until they come back from the back-end: type and time tell them. */
function isSameEntry(stored: Entry, entry: Entry): boolean {
  if (stored.hash || !(stored instanceof TachoArchiveDriverEvent)) return stored.hash === entry.hash;
  const { type, timestamp } = entry as TachoArchiveDriverEvent;
  return stored.type === type && stored.timestamp.isSame(timestamp);
}

/** Clones and stored entries hold times that were never set as invalid ones: only clones tell what is the same. */
const toText = (entries: Entry[]): string => JSON.stringify(entries.map((entry) => entry.clone()));

/** What the back-end keeps of the driver's tachograph data, on the device. */
export const tachoArchive = {
  /**
   * Adds entries, or puts them in the place of their former selves. Without a log the stored one is emptied.
   *
   * @param isComplete there are no others
   */
  async saveTachoArchiveLogData(log?: Partial<TachoArchiveLog> | null, isComplete = !log): Promise<void> {
    const { driver } = this.record;
    if (isComplete || !driver.tachoArchiveLog) driver.tachoArchiveLog = new TachoArchiveLog();
    const given: Lists = { ...log };
    const lists: Lists = { ...driver.tachoArchiveLog };
    let isChanged = isComplete;
    for (const [name, stored = []] of Object.entries(lists)) {
      const entries = given[name];
      if (!entries || toText(entries) === toText(stored)) continue;
      isChanged = true;
      for (const entry of entries) {
        const index = stored.findIndex((former) => isSameEntry(former, entry));
        stored[index < 0 ? stored.length : index] = entry.clone();
      }
    }
    if (!isChanged) return;
    await this.repository.updateMdDriverData(driver);
    this._signalTachoArchiveLogChange();
  },
} satisfies ThisType<Registration>;
