import { ignoreError } from '../../core/ignoreError';
import { whileBusy } from '../../core/whileBusy';
import type { LogValue } from '../../device/logRecord';
import type { GroupageSet } from '../data/groupage/groupageSet';
import type { Task } from '../data/groupage/tasks';
import type { Image } from '../data/image';
import { GroupageDataAddRepositoryMeta } from '../data/task/groupageDataAddRepositoryMeta';
import { Processing } from '../data/task/processing';
import type { Model } from '../model';
import { SendState } from '../repository/sendState';
import type { ProcessingOptions } from '../webservice/processingOptions';
import type { DbTaskIds } from './storedTours';

/** Stored with the processing; the first member says how it is announced. */
export interface EndOptions extends ProcessingOptions {
  /** Screens read their data anew by themselves. */
  noDataDispatch?: boolean;
}

/** Who waits for the processing hears of a failure. */
export function join(processing: Processing, work: Promise<unknown>): void {
  work.catch(() => undefined);
  processing.promises.push(work);
}

/** Fails with the first failure, once the other writes have come to their ends, too. */
async function completionOf({ promises }: Processing): Promise<void> {
  const failures: unknown[] = [];
  // The list may grow while it is walked.
  for (const work of promises) await work.catch((error) => failures.push(error));
  if (failures.length > 0) throw failures[0];
}

/** Notes what the processing has done to a task. */
export function note(processing: Processing, task: Task): void {
  const { value, orderState, done } = task.currentStatus;
  const { refId, checkpoint } = task;
  processing.tasks[task.taskRefId] = { level: task.getLevel(), refId, checkpoint, value, orderState, done };
}

/**
 * What the driver does in one piece of work is stored at once, and sent, held back or taken back as a whole. The writes
 * follow one another in the order of the calls, whoever waits for them.
 */
export const processings = {
  /**
   * @param preliminary it waits for a confirmation before it is sent
   * @param onlineScan nothing of it is stored
   * @param resumeData with it a screen goes on after a restart
   */
  async beginProcessing(
    preliminary = false,
    onlineScan = false,
    parent?: Processing | null,
    resumeData?: unknown,
    hostProcessingRefId?: string | null,
  ): Promise<Processing> {
    const processing = this._beginProcessing(
      preliminary,
      onlineScan,
      parent,
      resumeData,
      hostProcessingRefId,
    );
    this._begunProcessings = [...this._begunProcessings.filter((begun) => begun.isValid()), processing];
    return processing;
  },

  _beginProcessing(
    preliminary: boolean,
    onlineScan = false,
    parent?: Processing | null,
    resumeData?: unknown,
    hostProcessingRefId?: string | null,
  ): Processing {
    const processing = new Processing(this._repository.nextAutoId('processing'));
    Object.assign(processing, { preliminary, onlineScan });
    if (parent) processing.parentPrcRef = parent;
    if (onlineScan) return processing;
    const insertion = this._repository.beginProcessing(
      processing.prcId,
      this.registration.getRegistrationId(),
      this.generateUniqueId(),
      hostProcessingRefId,
      preliminary,
      parent?.prcId,
      resumeData,
    );
    join(processing, insertion);
    return processing;
  },

  /** Stores the new statuses of the set, and has all others that hold the same tasks take them over. */
  async saveStatusWithinProcessing(set: GroupageSet, processing: Processing, wait = false): Promise<void> {
    if (set.getItemCount() === 0 || !processing.isValid()) return;
    this._trackChangedStatus(set, processing);
    this._keepDeleted(set, ({ changed }) => changed, processing);
    let write: Promise<void> | undefined;
    if (!processing.onlineScan) {
      write = whileBusy(false, () => this._repository.addStatusWithinProcessing(set, processing.prcId));
      join(processing, write);
    }
    this.groupageCache.cloneChanges(set.getChangedIdMap(true), set);
    if (wait) await write;
  },

  /** Stores tasks that were made on the device. */
  async saveNewGroupageItemsWithinProcessing(
    set: GroupageSet,
    taskRefIds: readonly string[],
    processing: Processing,
  ): Promise<void> {
    if (!processing.isValid()) return;
    const added = new Set(taskRefIds);
    const isNew = ({ taskRefId }: Task) => added.has(taskRefId);
    this._keepDeleted(set, (task) => !isNew(task), processing);
    set.forEachItem((task) => {
      const repository = new GroupageDataAddRepositoryMeta();
      task.meta ??= {};
      task.meta.repository = repository;
      if (!isNew(task)) {
        // The back-end has heard it.
        task.status = [];
        return;
      }
      note(processing, task);
      task.meta.allowUpdate = true;
      Object.assign(repository, {
        add: true,
        insertCurrentStatus: true,
        targetProcessing: processing.prcId,
      });
    });
    this._enrichAddresses(set.transaction().filter(isNew), set.job().filter(isNew));
    if (!processing.onlineScan) {
      const registrationId = this.registration.getRegistrationId();
      const write = this._repository.updateServerData(set, registrationId, this.generateUniqueId());
      join(
        processing,
        write.then(() => this.groupageCache.updateDbIds(set)),
      );
    }
    this.groupageCache.updateData(set, processing.onlineScan);
  },

  /**
   * @param confirmPreliminary sends what was held back of the same tasks, too
   * @param isNotCurrent the tasks go back to their former statuses; these ones are sent all the same
   * @param isMultiple other statuses of the same tasks are sent besides these ones
   * @param wait false: the call completes before the driver's work is stored; true: also an inner processing waits
   */
  async endProcessing(
    processing: Processing | null | undefined,
    confirmPreliminary = false,
    isNotCurrent = false,
    isMultiple = false,
    options?: EndOptions | null,
    wait?: boolean,
  ): Promise<void> {
    if (!processing?.isValid()) return;
    const { prcId, parentPrcRef } = processing;
    const parent = parentPrcRef?.isValid() ? parentPrcRef : undefined;
    const images = this._getPoolImages(prcId);
    if (parent) {
      parent.transferInfoFromProcessing(processing);
      this.groupageCache.moveProcessingStatus(prcId, parent.prcId);
    } else this.groupageCache.takeNewTasks(processing);
    if (processing.onlineScan) {
      processing.invalidate();
      return;
    }
    const followUp = confirmPreliminary && !parent ? this._beginProcessing(true) : undefined;
    const abortOvertakenWork = parentPrcRef ? undefined : this._watchPausedWork();
    const end = this._repository.endProcessing(
      prcId,
      parent?.prcId,
      processing.preliminary ? SendState.SEND_STATE_PRELIMINARY : SendState.SEND_STATE_TO_BE_SENT,
      followUp?.prcId,
      isNotCurrent,
      isMultiple,
      options,
      images,
    );
    const isUntouched = isNotCurrent && this.groupageCache.noteStatuses();
    const follow = (former: DbTaskIds) => {
      const restore = async () => {
        await abortOvertakenWork?.();
        if (isUntouched) await this._restoreStatuses(former, isUntouched);
      };
      return this._followEnd(processing, !parent, restore, options);
    };
    join(processing, end.then(follow));
    const completion = whileBusy(false, () => completionOf(processing));
    if (isNotCurrent || wait || (!parentPrcRef && wait !== false)) await completion;
    else if (parent) join(parent, completion);
    else completion.catch(ignoreError);
  },

  /** Takes back all that was done within it. @param force also when it has ended */
  async abortProcessing(processing: Processing | null | undefined, force = false): Promise<void> {
    if (!processing || processing.onlineScan || !(processing.valid || force)) return;
    const { prcId, parentPrcRef } = processing;
    const images = this._getPoolImages(prcId);
    if (images.length > 0) join(processing, this._repository.saveImagesToPool(images));
    const isUntouched = this.groupageCache.noteStatuses();
    const rollBack = async () => {
      const restored = await this._repository.abortProcessing(prcId);
      processing.invalidate();
      await this._restoreStatuses(restored, isUntouched);
      if (this.groupageCache.hasRegisteredTasks(prcId))
        this.groupageCache.deleteRegisteredTasksOfProcessing(prcId);
      this._retriggerTourUpdate('abortProcessing');
    };
    join(processing, rollBack());
    const completion = whileBusy(false, () => completionOf(processing));
    if (parentPrcRef?.isValid()) join(parentPrcRef, completion);
    await completion;
  },

  /**
   * @param isWhole it is no part of another one
   * @param restore where the tasks have their former statuses again
   */
  async _followEnd(
    processing: Processing,
    isWhole: boolean,
    restore: () => Promise<unknown>,
    options?: EndOptions | null,
  ): Promise<void> {
    const { prcId } = processing;
    if (isWhole) this._reportChangedStatus(processing);
    processing.invalidate();
    await restore();
    if (!options?.noDataDispatch && this.groupageCache.hasRegisteredTasks(prcId))
      this.groupageCache.dispatchDataUpdate();
    this._retriggerTourUpdate('endProcessing');
    if (!isWhole) return;
    this._updateGeoFencingStates(processing.tasks);
    // The work has ended and is stored, whatever becomes of its way to the back-end.
    await this._enqueueGroupageProcessings().catch(ignoreError);
    this.webserviceQueue.run().catch(ignoreError);
  },

  /** The photos of the work, where those of work that is taken back wait for the next one. */
  _getPoolImages(prcId: number): Image[] {
    const isUsed = this.mdSettings.getSettings('imageCapture.useImagePool');
    return isUsed ? this.groupageCache.getImagesByPrcId(prcId) : [];
  },

  _trackChangedStatus(set: GroupageSet, processing: Processing): void {
    set.forEachItem((task) => {
      if (task.changed) note(processing, task);
    });
  },

  _reportChangedStatus({ tasks }: Processing): void {
    const values = Object.entries(tasks).map(([taskRefId, { value, orderState, done }]): LogValue => {
      const time = (done as Task['currentStatus']['done'])?.toISOString();
      return [taskRefId, [value, orderState, time].filter((part) => part !== undefined).join('/')];
    });
    this._log('_reportChangedStatus', 'changed groupage items', 'groupage', values);
  },
} satisfies ThisType<Model>;
