import { Service } from '../../core/dependencyInjection';
import { ReportingLevel } from '../../device/reporting';
import { logModel } from '../modelLog';

/** How far a screen keeps updates of the back-end away while somebody works on it. */
export enum UpdateLockType {
  None = 0,
  Soft = 1,
  Hard = 2,
}

/** Its holder makes it and releases the same one. */
export interface UpdateLock {
  type: UpdateLockType;
}

export interface DeferredUpdate {
  key: string;
  func(): unknown;
  /** Disturbs nobody: only a hard lock defers it. */
  soft?: boolean;
}

const isAllowed = ({ soft }: DeferredUpdate, type: UpdateLockType): boolean =>
  type === UpdateLockType.None || (!!soft && type === UpdateLockType.Soft);

/** Screens keep updates away while somebody works on them. */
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

  /** Without a lock all are released, whoever holds them. */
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
   * Runs an update at once, or when the locks allow it; a later one then takes the place of an earlier one with the
   * same key.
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
