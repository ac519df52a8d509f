import type { MasterDataEntry } from '../../masterData/mdArrayManager';
import type { Image } from '../../model/data/image';
import type { DriverEventEntry } from '../../model/registration/tachoArchive';
import type { TachoArchiveLogVm } from '../tachoArchiveLogVm';

/** Without a short description an event has no place of its own. */
function compareDescriptions(a: MasterDataEntry, b: MasterDataEntry): number {
  const [left, right] = [a.ShortDescription, b.ShortDescription];
  return left && right ? String(left).localeCompare(String(right), undefined, { sensitivity: 'base' }) : 0;
}

/** What the driver reports himself, chosen from the master data. */
export const driverEvents = {
  /** Completes when the event is stored. It is sent as soon as possible. */
  async generateNewDriverEvent(images?: readonly Image[]): Promise<void> {
    const event = this.selectedDddDriverEvent();
    if (event) await this.registration.sendInsertDriverEvent(event, this._getCommentText(), images);
  },

  /** From now on the master data have this order, too. */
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

  /** A number and its text are alike. */
  getMasterDataDriverEventByKeyValue(key: string, value: unknown): MasterDataEntry[] {
    return this.mdDddDriverEvent.filterByKeyValue(key, value, true);
  },
} satisfies ThisType<TachoArchiveLogVm>;
