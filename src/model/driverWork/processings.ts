import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { Signal } from '../../core/signal';
import { whileBusy } from '../../core/whileBusy';
import type { LogValue } from '../../device/logRecord';
import { MdSettings } from '../../masterData/mdSettings';
import type { GroupageSet } from '../data/groupage/groupageSet';
import type { Task } from '../data/groupage/taskTypes';
import type { Image } from '../data/image';
import { GroupageDataAddRepositoryMeta } from '../data/task/groupageDataAddRepositoryMeta';
import { Processing } from '../data/task/processing';
import { logModel } from '../modelLog';
import { Registration } from '../registration/registration';
import { Repository } from '../repository/repository';
import { SendState } from '../repository/sendState';
import { WebserviceQueue } from '../sending/webserviceQueue';
import { AddressMasterData } from '../tourData/addressMasterData';
import { GroupageCache } from '../tourData/groupageCache';
import { type DbTaskIds, StoredTours } from '../tourData/storedTours';
import { makeUniqueId } from '../uniqueId';
import type { ProcessingOptions } from '../webservice/processingOptions';
import { OpenWork } from './openWork';
import { addWrite, noteStatus, waitForWrites } from './processingProgress';
import { WorkTransmission } from './workTransmission';

/** Options for the end of a processing, which are stored with it. */
export interface EndOptions extends ProcessingOptions {
  /** Whether screens are not notified of new tasks, because they read their data again by themselves. */
  noDataDispatch?: boolean;
}

/**
 * Stores the driver's work at once, and sends, holds back or undoes each processing as a whole. The writes are done in
 * the order of the calls, even if callers do not wait for them.
 */
@Service()
export class Processings {
  @Inject(() => Repository) private readonly repository!: Repository;
  @Inject(() => GroupageCache) private readonly groupageCache!: GroupageCache;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => WebserviceQueue) private readonly webserviceQueue!: WebserviceQueue;
  @Inject(() => OpenWork) private readonly openWork!: OpenWork;
  @Inject(() => StoredTours) private readonly storedTours!: StoredTours;
  @Inject(() => AddressMasterData) private readonly addressMasterData!: AddressMasterData;
  @Inject(() => WorkTransmission) private readonly workTransmission!: WorkTransmission;

  /** Dispatched when work was ended, undone or paused, so that updates which wait for it can continue. */
  readonly workLeftEvent = new Signal<[functionName: string]>();
  /** Dispatched when a processing has ended that is not part of another one. */
  readonly workEndedEvent = new Signal<[tasks: Processing['tasks']]>();

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /**
   * @param preliminary the work waits for a confirmation before it is sent
   * @param onlineScan nothing of the work is stored
   * @param resumeData data with which a screen can continue the work after a restart
   */
  async beginProcessing(
    preliminary = false,
    onlineScan = false,
    parent?: Processing | null,
    resumeData?: unknown,
    hostProcessingRefId?: string | null,
  ): Promise<Processing> {
    const processing = this.begin(preliminary, onlineScan, parent, resumeData, hostProcessingRefId);
    this.openWork.add(processing);
    return processing;
  }

  private begin(
    preliminary: boolean,
    onlineScan = false,
    parent?: Processing | null,
    resumeData?: unknown,
    hostProcessingRefId?: string | null,
  ): Processing {
    const processing = new Processing(this.repository.nextAutoId('processing'));
    Object.assign(processing, { preliminary, onlineScan });
    if (parent) processing.parentPrcRef = parent;
    if (onlineScan) return processing;
    const insertion = this.repository.beginProcessing(
      processing.prcId,
      this.registration.getRegistrationId(),
      makeUniqueId(),
      hostProcessingRefId,
      preliminary,
      parent?.prcId,
      resumeData,
    );
    addWrite(processing, insertion);
    return processing;
  }

  /** Stores the new statuses of the set, and copies them to all other sets with the same tasks. */
  async saveStatusWithinProcessing(set: GroupageSet, processing: Processing, wait = false): Promise<void> {
    if (set.getItemCount() === 0 || !processing.isValid()) return;
    this.trackChangedStatus(set, processing);
    this.openWork.storeMissing(set, ({ changed }) => changed, processing);
    let write: Promise<void> | undefined;
    if (!processing.onlineScan) {
      write = whileBusy(false, () => this.repository.addStatusWithinProcessing(set, processing.prcId));
      addWrite(processing, write);
    }
    this.groupageCache.cloneChanges(set.getChangedIdMap(true), set);
    if (wait) await write;
  }

  /** Stores tasks that were made on the device. */
  async saveNewGroupageItemsWithinProcessing(
    set: GroupageSet,
    taskRefIds: readonly string[],
    processing: Processing,
  ): Promise<void> {
    if (!processing.isValid()) return;
    const added = new Set(taskRefIds);
    const isNew = ({ taskRefId }: Task) => added.has(taskRefId);
    this.openWork.storeMissing(set, (task) => !isNew(task), processing);
    set.forEachItem((task) => {
      const repository = new GroupageDataAddRepositoryMeta();
      task.meta ??= {};
      task.meta.repository = repository;
      if (!isNew(task)) {
        // These statuses were already reported to the back-end.
        task.status = [];
        return;
      }
      noteStatus(processing, task);
      task.meta.allowUpdate = true;
      Object.assign(repository, {
        add: true,
        insertCurrentStatus: true,
        targetProcessing: processing.prcId,
      });
    });
    this.addressMasterData.enrich(set.transaction().filter(isNew), set.job().filter(isNew));
    if (!processing.onlineScan) {
      const registrationId = this.registration.getRegistrationId();
      const write = this.repository.updateServerData(set, registrationId, makeUniqueId());
      addWrite(
        processing,
        write.then(() => this.groupageCache.updateDbIds(set)),
      );
    }
    this.groupageCache.updateData(set, processing.onlineScan);
  }

  /**
   * @param confirmPreliminary also sends the preliminary work on the same tasks
   * @param isNotCurrent the tasks get their former statuses again, but the new ones are still sent
   * @param isMultiple other statuses of the same tasks are sent besides these ones
   * @param wait false: resolves before the driver's work is stored; true: waits for that even in an inner processing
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
    const images = this.getPoolImages(prcId);
    if (parent) {
      parent.transferInfoFromProcessing(processing);
      this.groupageCache.moveProcessingStatus(prcId, parent.prcId);
      // Nothing is stored for an online scan. So new tasks are not moved to it, but stay in the processing that reports
      // them to the back-end.
    } else if (!processing.onlineScan) this.groupageCache.moveNewTasks(processing);
    if (processing.onlineScan) {
      processing.invalidate();
      return;
    }
    const followUp = confirmPreliminary && !parent ? this.begin(true) : undefined;
    const abortOvertakenWork = parentPrcRef ? undefined : this.watchPausedWork();
    const end = this.repository.endProcessing(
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
        if (isUntouched) await this.storedTours.restoreStatuses(former, isUntouched);
      };
      return this.onEnded(processing, !parent, restore, options);
    };
    addWrite(processing, end.then(follow));
    const completion = whileBusy(false, () => waitForWrites(processing));
    if (isNotCurrent || wait || (!parentPrcRef && wait !== false)) await completion;
    else if (parent) addWrite(parent, completion);
    else completion.catch(ignoreError);
  }

  /**
   * Undoes everything that was done in the processing.
   *
   * @param force also undoes a processing that has ended
   */
  async abortProcessing(processing: Processing | null | undefined, force = false): Promise<void> {
    if (!processing || processing.onlineScan || !(processing.valid || force)) return;
    const { prcId, parentPrcRef } = processing;
    const images = this.getPoolImages(prcId);
    if (images.length > 0) addWrite(processing, this.repository.saveImagesToPool(images));
    const isUntouched = this.groupageCache.noteStatuses();
    const rollBack = async () => {
      const abortion = this.repository.abortProcessing(prcId);
      // Memory changes at once, so that nothing more is stored for the deleted tasks.
      await this.storedTours.change(abortion, () => {
        if (this.groupageCache.hasRegisteredTasks(prcId))
          this.groupageCache.deleteRegisteredTasksOfProcessing(prcId);
      });
      processing.invalidate();
      await this.storedTours.restoreStatuses(await abortion, isUntouched);
      this.workLeftEvent.dispatch('abortProcessing');
    };
    addWrite(processing, rollBack());
    const completion = whileBusy(false, () => waitForWrites(processing));
    if (parentPrcRef?.isValid()) addWrite(parentPrcRef, completion);
    await completion;
  }

  /**
   * Watches the paused work from now on. It is no longer valid if one of its tasks gets another status or is deleted.
   *
   * @returns a function that undoes the work that has become invalid
   */
  watchPausedWork(): () => Promise<void> {
    if (!this.mdSettings.getSettings('core.groupage.enablePausedProcessing')) return async () => undefined;
    const before = this.repository.loadOvertakenStatuses();
    before.catch(() => undefined);
    return async () => {
      const [known, overtaken] = [await before, await this.repository.loadOvertakenStatuses()];
      const prcIds = new Set<number>();
      for (const [status, prcId] of overtaken) if (!known.has(status)) prcIds.add(prcId);
      await Promise.all(Array.from(prcIds, (prcId) => this.abortProcessing(new Processing(prcId))));
    };
  }

  /**
   * Completes the end of a processing after it has been stored: notifies listeners, and sends the driver's finished
   * work.
   *
   * @param isWhole whether the processing is not part of another one. Otherwise, the work is sent later, with the outer
   * processing
   * @param restore undoes paused work that has become invalid, and gives the tasks their former statuses again if
   * `endProcessing` was called with `isNotCurrent`
   */
  private async onEnded(
    processing: Processing,
    isWhole: boolean,
    restore: () => Promise<unknown>,
    options?: EndOptions | null,
  ): Promise<void> {
    const { prcId } = processing;
    if (isWhole) this.reportChangedStatus(processing);
    processing.invalidate();
    await restore();
    if (!options?.noDataDispatch && this.groupageCache.hasRegisteredTasks(prcId))
      this.groupageCache.dispatchDataUpdate();
    this.workLeftEvent.dispatch('endProcessing');
    if (!isWhole) return;
    this.workEndedEvent.dispatch(processing.tasks);
    // The work is stored, so it has ended even if it cannot be sent now.
    await this.workTransmission.enqueue().catch(ignoreError);
    this.webserviceQueue.run().catch(ignoreError);
  }

  /**
   * Returns the photos of the work if the device has a photo pool. The pool keeps the photos of cancelled work, so that
   * the driver can use them again.
   */
  private getPoolImages(prcId: number): Image[] {
    const isUsed = this.mdSettings.getSettings('imageCapture.useImagePool');
    return isUsed ? this.groupageCache.getImagesByPrcId(prcId) : [];
  }

  private trackChangedStatus(set: GroupageSet, processing: Processing): void {
    set.forEachItem((task) => {
      if (task.changed) noteStatus(processing, task);
    });
  }

  private reportChangedStatus({ tasks }: Processing): void {
    const values = Object.entries(tasks).map(([taskRefId, { value, orderState, done }]): LogValue => {
      const time = (done as Task['currentStatus']['done'])?.toISOString();
      return [taskRefId, [value, orderState, time].filter((part) => part !== undefined).join('/')];
    });
    logModel('_reportChangedStatus', 'changed groupage items', 'groupage', values);
  }
}
