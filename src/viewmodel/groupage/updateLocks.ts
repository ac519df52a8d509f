import { type UpdateLock, UpdateLockType } from '../../model/tourData/updateLocks';
import type { GroupageVm } from '../groupageVm';

/** Locks of the module. As long as it has one, updates from the back-end wait. */
export const updateLocks = {
  /** @param isHard also delays updates that do not disturb the driver */
  lockUpdates(isHard?: boolean): true {
    const lock: UpdateLock = { type: isHard ? UpdateLockType.Hard : UpdateLockType.Soft };
    this.updateLocks.push(lock);
    this.model.lockUpdates(lock);
    return true;
  },

  /** @param all also removes the locks of other modules */
  unlockUpdates(all?: boolean): true {
    if (all) this.model.unlockUpdates();
    else for (const lock of this.updateLocks) this.model.unlockUpdates(lock);
    return true;
  },

  areUpdatesLocked(): boolean {
    return this.model.getActiveUpdateLock() !== UpdateLockType.None;
  },
} satisfies ThisType<GroupageVm>;
