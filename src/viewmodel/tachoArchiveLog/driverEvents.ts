import type { MasterDataEntry } from '../../masterData/mdArrayManager';
import type { Image } from '../../model/data/image';
import type { DriverEventEntry } from '../../model/registration/storedTachoArchive';
import type { TachoArchiveLogVm } from '../tachoArchiveLogVm';

/** Compares events by their short description. An event without one equals all others. */
function compareDescriptions(a: MasterDataEntry, b: MasterDataEntry): number {
  const [left, right] = [a.ShortDescription, b.ShortDescription];
  return left && right ? String(left).localeCompare(String(right), undefined, { sensitivity: 'base' }) : 0;
}

/** Events that the driver reports. They are selected from the master data. */
export const driverEvents = {
  /** Reports the selected event. Resolves when it is stored; it is sent as soon as possible. */
  async generateNewDriverEvent(images?: readonly Image[]): Promise<void> {
    const event = this.selectedDddDriverEvent();
    if (event) await this.registration.sendInsertDriverEvent(event, this._getCommentText(), images);
  },

  /** Sorts the events by their short description, in the list and also in the master data. */
  setDriverEventForListView(): false {
    if (this.useDddDriverEventMasterData()) {
      const events = [...this.mdDddDriverEvent.getData()].sort(compareDescriptions);
      this.mdDddDriverEvent.setData(events);
      this.viewDddDriverEventList([...events]);
    }
    return false;
  },

  getDriverEventFromList(): DriverEventEntry | undefined {
    return this.selectedDddDriverEvent();
  },

  getDriverEvent(field?: string): MasterDataEntry[] {
    return this.mdDddDriverEvent.sorted(field);
  },

  /** Finds events by a value. The text "7" also finds the number 7. */
  getMasterDataDriverEventByKeyValue(key: string, value: unknown): MasterDataEntry[] {
    return this.mdDddDriverEvent.filterByKeyValue(key, value, true);
  },
} satisfies ThisType<TachoArchiveLogVm>;
