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
    for (const item of toItems(items)) {
      const { flagList } = item.currentStatus;
      if (!flagList || flagList.includes(flag)) continue;
      flagList.push(flag);
      item.changed = true;
    }
  },

  /** @param withPhotos also the photos that were taken for it */
  removeStatusFlag(items: Items, flag: string, withPhotos?: boolean): true {
    if (withPhotos) this.removeStatusFlagImages(items, flag);
    for (const item of toItems(items)) {
      const { flagList } = item.currentStatus;
      if (!flagList?.includes(flag)) continue;
      flagList.splice(0, flagList.length, ...flagList.filter((own) => own !== flag));
      item.changed = true;
    }
    return true;
  },

  removeStatusFlagImages(items: Items, contentType: string): true {
    const list = toItems(items);
    this.image.deleteImageByContentType(list, contentType);
    for (const item of list) item.changed = true;
    return true;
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
