import type { GroupageModule } from './groupageEx';
import { type Item, type Items, toItems } from './items';

const COLLECTED = 'PROCESSED_COLLECTED';

/** Marks on statuses, which the back-end gets. */
export const flags = {
  /** Gives the new state. */
  toggleFlagOnCurrent(task: Item | null | undefined, flag: string): boolean {
    const list = task?.currentStatus?.flagList;
    if (!list) return false;
    const isSet = !list.includes(flag);
    if (isSet) list.push(flag);
    else list.splice(list.indexOf(flag), 1);
    this._showFlag(flag, isSet);
    task!.changed = true;
    return isSet;
  },

  addStatusFlag(items: Items, flag: string): void {
    this.signature.addStatusFlag(toItems(items), flag);
  },

  /** @param withPhotos also the photos that were taken for it */
  removeStatusFlag(items: Items, flag: string, withPhotos?: boolean): true {
    return this.signature.removeStatusFlag(toItems(items), flag, withPhotos);
  },

  removeStatusFlagImages(items: Items, contentType: string): true {
    return this.signature.removeStatusFlagImages(toItems(items), contentType);
  },

  /** Consignments that are signed for together say so. */
  addCollectiveProcessingInfo(): boolean {
    const jobs = this.groupage.data().job();
    const isCollected = jobs.length > 1;
    if (isCollected) this.addStatusFlag(jobs, COLLECTED);
    else this.removeStatusFlag(jobs, COLLECTED);
    return isCollected;
  },
} satisfies ThisType<GroupageModule>;
