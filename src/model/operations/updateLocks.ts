import { ReportingLevel } from '../../device/reporting';
import type { Model } from '../model';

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

export const updateLocks = {
  getActiveUpdateLock(): UpdateLockType {
    return Math.max(UpdateLockType.None, ...this._updateLock.locks.map(({ type }) => type));
  },

  lockUpdates(lock: UpdateLock): void {
    if (lock.type === UpdateLockType.None) return;
    const before = this.getActiveUpdateLock();
    this._updateLock.locks.push(lock);
    this._logUpdateLock('lockUpdates', before);
  },

  /** Without a lock all are released, whoever holds them. */
  unlockUpdates(lock?: UpdateLock): void {
    const before = this.getActiveUpdateLock();
    this._updateLock.locks = lock ? this._updateLock.locks.filter((held) => held !== lock) : [];
    this._logUpdateLock('unlockUpdates', before);

    const type = this.getActiveUpdateLock();
    const { funcs } = this._updateLock;
    this._updateLock.funcs = funcs.filter((update) => !isAllowed(update, type));
    for (const update of funcs) if (isAllowed(update, type)) setTimeout(() => update.func());
  },

  /**
   * Runs an update at once, or when the locks allow it; a later one then takes the place of an earlier one with the
   * same key.
   */
  executeWithinUpdateLock(update: DeferredUpdate, keepAll = false): void {
    if (isAllowed(update, this.getActiveUpdateLock())) {
      update.func();
      return;
    }
    const others = keepAll
      ? this._updateLock.funcs
      : this._updateLock.funcs.filter(({ key }) => key !== update.key);
    this._updateLock.funcs = [...others, update];
  },

  _logUpdateLock(functionName: string, before: UpdateLockType): void {
    const type = this.getActiveUpdateLock();
    if (type === before) return;
    const text = `Update-Lock changed from ${UpdateLockType[before]} to ${UpdateLockType[type]}`;
    this._log(functionName, text, 'groupage', [], ReportingLevel.IMPORTANT);
  },
} satisfies ThisType<Model>;
