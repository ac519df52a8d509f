import { type UpdateLock, UpdateLockType } from '../../model/tourData/updateLocks';
import type { GroupageVm } from '../groupageVm';

/** While the module holds a lock, the back-end's updates wait. */
export const updateLocks = {
  /** @param isHard also those wait that disturb nobody */
  lockUpdates(isHard?: boolean): true {
    const lock: UpdateLock = { type: isHard ? UpdateLockType.Hard : UpdateLockType.Soft };
    this.updateLocks.push(lock);
    this.model.lockUpdates(lock);
    return true;
  },

  /** @param all also the locks of other modules end */
  unlockUpdates(all?: boolean): true {
    if (all) this.model.unlockUpdates();
    else for (const lock of this.updateLocks) this.model.unlockUpdates(lock);
    return true;
  },

  areUpdatesLocked(): boolean {
    return this.model.getActiveUpdateLock() !== UpdateLockType.None;
  },
} satisfies ThisType<GroupageVm>;
