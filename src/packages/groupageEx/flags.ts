import type { GroupageModule } from './groupageEx';
import { type Item, type Items, toItems } from './items';

const COLLECTED = 'PROCESSED_COLLECTED';

/** Flags on statuses, which are sent to the back-end. */
export const flags = {
  /** Switches a flag of the current status. Returns whether the flag is set now. */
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

  /** @param withPhotos if true, the photos of the flag are removed, too */
  removeStatusFlag(items: Items, flag: string, withPhotos?: boolean): true {
    return this.signature.removeStatusFlag(toItems(items), flag, withPhotos);
  },

  removeStatusFlagImages(items: Items, contentType: string): true {
    return this.signature.removeStatusFlagImages(toItems(items), contentType);
  },

  /** Flags consignments that are signed for together. Returns whether there are several. */
  addCollectiveProcessingInfo(): boolean {
    const jobs = this.groupage.data().job();
    const isCollected = jobs.length > 1;
    if (isCollected) this.addStatusFlag(jobs, COLLECTED);
    else this.removeStatusFlag(jobs, COLLECTED);
    return isCollected;
  },
} satisfies ThisType<GroupageModule>;
