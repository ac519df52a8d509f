import { Service } from '../../core/dependencyInjection';
import { ReportingLevel } from '../../device/reporting';
import { logModel } from '../modelLog';

/** How far a screen defers updates while the driver works on it. */
export enum UpdateLockType {
  None = 0,
  Soft = 1,
  Hard = 2,
}

/** A lock of a screen. To release it, pass the same object with which it was set. */
export interface UpdateLock {
  type: UpdateLockType;
}

export interface DeferredUpdate {
  key: string;
  func(): unknown;
  /** Whether the update does not disturb the driver, so that only a hard lock defers it. */
  soft?: boolean;
}

const isAllowed = ({ soft }: DeferredUpdate, type: UpdateLockType): boolean =>
  type === UpdateLockType.None || (!!soft && type === UpdateLockType.Soft);

/** Lets screens defer updates while the driver works on them. */
@Service()
export class UpdateLocks {
  private locks: readonly UpdateLock[] = [];
  private deferred: readonly DeferredUpdate[] = [];

  getActiveUpdateLock(): UpdateLockType {
    return Math.max(UpdateLockType.None, ...this.locks.map(({ type }) => type));
  }

  lockUpdates(lock: UpdateLock): void {
    if (lock.type === UpdateLockType.None) return;
    const before = this.getActiveUpdateLock();
    this.locks = [...this.locks, lock];
    this.log('lockUpdates', before);
  }

  /** Releases a lock. If no lock is given, all locks are released, even those of other screens. */
  unlockUpdates(lock?: UpdateLock): void {
    const before = this.getActiveUpdateLock();
    this.locks = lock ? this.locks.filter((held) => held !== lock) : [];
    this.log('unlockUpdates', before);

    const type = this.getActiveUpdateLock();
    const { deferred } = this;
    this.deferred = deferred.filter((update) => !isAllowed(update, type));
    for (const update of deferred) if (isAllowed(update, type)) setTimeout(() => update.func());
  }

  /**
   * Runs an update at once, or as soon as the locks allow it.
   *
   * @param keepAll whether deferred updates with the same key are kept. Otherwise, this one replaces them.
   */
  executeWithinUpdateLock(update: DeferredUpdate, keepAll = false): void {
    if (isAllowed(update, this.getActiveUpdateLock())) {
      update.func();
      return;
    }
    const others = keepAll ? this.deferred : this.deferred.filter(({ key }) => key !== update.key);
    this.deferred = [...others, update];
  }

  private log(functionName: string, before: UpdateLockType): void {
    const type = this.getActiveUpdateLock();
    if (type === before) return;
    const text = `Update-Lock changed from ${UpdateLockType[before]} to ${UpdateLockType[type]}`;
    logModel(functionName, text, 'groupage', [], ReportingLevel.IMPORTANT);
  }
}
