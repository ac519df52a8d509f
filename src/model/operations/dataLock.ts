import { ignoreError } from '../../core/ignoreError';
import { whileBusy } from '../../core/whileBusy';
import type { Model } from '../model';
import { OnlineTaskCategory, OnlineTaskPriority } from '../sending/onlineTaskCategory';

/** While web requests are locked, only those that cannot wait are sent. */
export const dataLock = {
  getDataLock(): boolean {
    return this.webService.getDataLock();
  },

  /** Sets or lifts the lock on behalf of the back-end. */
  invokeDataLock(locked: boolean): void {
    if (locked === this.getDataLock()) return;
    this.webService.setDataLock(locked);
    this._keepDataLock(locked);
    if (!locked) this.triggerTransmission().catch(ignoreError);
  },

  /** Reports the lock to the back-end, now or as soon as possible. */
  sendDataLock(lock: boolean): Promise<unknown> {
    const uniqueDeviceId = this.device.getUniqueDeviceId();
    const deviceId = this.registration.getDeviceId();
    return this._tryUntilDone(
      OnlineTaskCategory.CATEGORY_DATALOCK,
      { uniqueDeviceId, deviceId, lock },
      () => whileBusy(false, () => this.webService.sendDataLock(uniqueDeviceId, deviceId, lock)),
      { replace: true, priority: OnlineTaskPriority.PRIORITY_IMPORTANT },
    );
  },

  /** The device has locked itself, after too many requests. */
  _onLockedChanged(locked: boolean): void {
    if (!locked) return;
    this.sendDataLock(true).catch(ignoreError);
    this._keepDataLock(true);
  },

  _keepDataLock(locked: boolean): void {
    this.savePersistantData('lockWebrequests', String(locked)).catch(ignoreError);
    this.dataLockEvent.dispatch(this.getDataLock());
  },

  unlockDisplay(): void {
    if (this.isWorkflowActive('lockDisplay')) this.router.routeTo('lockDisplay', { unlock: true });
  },
} satisfies ThisType<Model>;
