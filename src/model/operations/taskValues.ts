/*
 * Writes single values of stops and jobs through the repository and into the cache, and passes two
 * kinds of request on to the web service. The plain writers give storedTours.change the
 * repository's promise and a function that changes the cache. The order of stops has a second
 * path, in which the write is joined to a processing that also carries a status for each stop.
 */
import { moment } from '../../core/date';
import { whileBusy } from '../../core/whileBusy';
import type { GroupageSet } from '../data/groupage/groupageSet';
import type { Task } from '../data/groupage/tasks';
import type { Job } from '../data/task/job';
import type { Transaction } from '../data/task/transaction';
import { join } from '../driverWork/notes';
import type { EndOptions } from '../driverWork/processings';
import type { Model } from '../model';
import { toWebService } from './toWebService';

/** Single values of tasks that screens set or ask for, apart from their statuses. */
export const taskValues = {
  ...toWebService({ getNewOrderingOfStops: 'requestNewOrderingOfStops' }),

  /** @param withStatus the back-end learns of the order, too */
  async saveTraPositionNo(set: GroupageSet, withStatus = false, options?: EndOptions | null): Promise<void> {
    const { groupageCache, _repository } = this;
    if (!withStatus) {
      // Without statuses there is no processing either, so the repository gets null for both.
      await this.storedTours.change(_repository.saveTargetPositionNo(null, set, null), () =>
        groupageCache.saveTraPositionNo(set),
      );
      return;
    }
    // The cache takes the new order before the first wait, so what runs while the processing
    // begins can already read it.
    groupageCache.saveTraPositionNo(set);
    const processing = await this.beginProcessing();
    const statuses = Array.from(set.tra(), (stop) =>
      Object.assign(stop.createStatus(moment(), 'CHO', 0), { groupFlags: ['NOT_CURRENT'] }),
    );
    // The write needs the id of the begun processing, and it has to be joined before endProcessing
    // is called.
    join(processing, _repository.saveTargetPositionNo(processing.prcId, set, statuses));
    await this.endProcessing(processing, false, false, false, options);
  },

  /** The stops of the set have the order again that was saved last. */
  restoreTraPositionNo(set: GroupageSet): void {
    this.groupageCache.restoreTraPositionNo(set);
  },

  updatePalletsStorageRoomIsActive(stops: readonly Transaction[]): Promise<void> {
    // The values are read out at the call, so a stop that changes during the write does not change
    // what the cache is given.
    const list = stops.map(({ taskRefId, palletsStorageRoomActive }) => ({
      taskRefId,
      palletsStorageRoomActive: palletsStorageRoomActive.peek(),
    }));
    return this.storedTours.change(this._repository.updateTransactionPalletsStorageRoom(stops), () =>
      this.groupageCache.updateTransactionPalletsStorageRoom(list),
    );
  },

  updateTransactionSorted(stops: readonly Transaction[]): Promise<void> {
    const list = stops.map(({ taskRefId, sorted }) => ({ taskRefId, sorted: sorted.peek() }));
    return this.storedTours.change(this._repository.updateTransactionSorted(stops), () =>
      this.groupageCache.updateTransactionSorted(list),
    );
  },

  updateJobAppointmentShown(jobs: readonly Job[]): Promise<void> {
    return this.storedTours.change(this._repository.updateJobAppointmentShown(jobs), () =>
      this.groupageCache.updateJobAppointmentShown(jobs),
    );
  },

  /** The electronic consignment note, or nothing when the back-end has none. */
  requestECMR({ hostTaskRefId, taskRefId }: Task): Promise<Uint8Array | null> {
    return whileBusy(false, () => this.webService.getECMR(hostTaskRefId || taskRefId));
  },
} satisfies ThisType<Model>;
