/*
 * Writes values straight into the tasks that the cache holds, without going through the merge of
 * back-end updates. The methods run with the cache as `this`. The setters for storage room,
 * sorting and shown appointments write to what `_findCopies` yields and do not call
 * `dispatchDataUpdate`. The other setters look tasks up in `_data` and dispatch once after their
 * loop, unless `silent` is set. `restoreTraPositionNo` goes the other way and reads from the
 * cache.
 */
import type { GroupageSet } from '../../data/groupage/groupageSet';
import type { Job } from '../../data/task/job';
import type { EtaData, Transaction } from '../../data/task/transaction';
import type { GroupageCache } from '../groupageCache';

interface OfTask {
  taskRefId: string;
}

/** Sets single values of tasks, which callers store at the same time. Tasks that are not in the cache are skipped. */
export const values = {
  // A missing `palletsStorageRoomActive` is written as undefined and so clears the mark.
  // `copyDeviceValues` then no longer finds a value on this stop and falls back to the update's.
  updateTransactionPalletsStorageRoom(
    list: readonly (OfTask & { palletsStorageRoomActive?: boolean })[],
  ): void {
    for (const { taskRefId, palletsStorageRoomActive } of list)
      for (const stop of this._findCopies('tra', taskRefId) as Transaction[])
        stop.palletsStorageRoomActive(palletsStorageRoomActive);
  },

  updateTransactionSorted(list: readonly (OfTask & { sorted?: boolean })[]): void {
    for (const { taskRefId, sorted } of list)
      for (const stop of this._findCopies('tra', taskRefId) as Transaction[]) stop.sorted(sorted);
  },

  updateJobAppointmentShown(list: readonly (OfTask & { appointmentShown: boolean })[]): void {
    for (const { taskRefId, appointmentShown } of list)
      for (const job of this._findCopies('job', taskRefId) as Job[]) job.appointmentShown = appointmentShown;
  },

  saveTraPositionNo(set: GroupageSet, silent = false): void {
    for (const { taskRefId, positionNo } of set.transaction.peek()) {
      const stop = this._data.getIdMap().tra[taskRefId];
      if (stop) stop.positionNo = positionNo;
    }
    if (!silent) this.dispatchDataUpdate();
  },

  // Changes only the stops in `set`, so there is nothing to dispatch. Stops that the cache lacks
  // keep their own position.
  restoreTraPositionNo(set: GroupageSet): void {
    for (const stop of set.transaction.peek()) {
      const held = this._data.getIdMap().tra[stop.taskRefId];
      if (held) stop.positionNo = held.positionNo;
    }
  },

  updateTaskTraEtaData(
    list: readonly (OfTask & { etaData: EtaData | null; etaShown: boolean })[],
    silent = false,
  ): void {
    for (const { taskRefId, etaData, etaShown } of list) {
      const stop = this._data.getIdMap().tra[taskRefId];
      // Both values are overwritten, so a null `etaData` removes the former one.
      if (stop) Object.assign(stop, { etaData, etaShown });
    }
    if (!silent) this.dispatchDataUpdate();
  },

  /** @param list the values by the `refId` of tours; all tasks with this `refId` get the value */
  saveServerProcessingOpened(
    list: readonly { refId: string; serverProcessingOpened: boolean | null }[],
    silent = false,
  ): void {
    // If a `refId` occurs twice in the list, the later entry wins.
    for (const { refId, serverProcessingOpened } of list)
      for (const tour of this._data.process.peek())
        if (tour.refId === refId) tour.serverProcessingOpened = serverProcessingOpened;
    if (!silent) this.dispatchDataUpdate();
  },

  /** @param labels labels of tours; if several have the same one, only the first is changed */
  saveProcessActiveForTransfer(labels: readonly string[], active: boolean | null, silent = false): void {
    for (const label of labels) {
      const tour = this._data.process.peek().find(({ target }) => target.refIdLabel === label);
      if (tour) tour.activeForTransfer = active;
    }
    if (!silent) this.dispatchDataUpdate();
  },
} satisfies ThisType<GroupageCache>;
