import { moment } from '../../core/date';
import { Container } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { ReportingLevel } from '../../device/reporting';
import { MdStatus } from '../../masterData/mdStatus';
import type { GroupageSet } from '../data/groupage/groupageSet';
import { withDescendants } from '../data/groupage/removing';
import type { Task } from '../data/groupage/tasks';
import type { BaseTaskStatus } from '../data/status/taskStatus';
import { actionsOf } from '../data/task/groupageDataAddRepositoryMeta';
import { note } from '../driverWork/notes';
import type { Model } from '../model';
import { type Decision, decide } from '../tours/tourMerge/decide';
import { closeEmptyStops } from '../tours/tourMerge/emptyStops';
import { type MatchOptions, match } from '../tours/tourMerge/match';
import { compileMergeRules } from '../tours/tourMerge/mergeRules';
import { findDuplicates } from '../tours/tourMerge/permission';
import { takeMaster } from '../tours/tourMerge/statuses';
import type { TourUpdate } from '../webservice/operations/tours';
import type { ProcessingOptions } from '../webservice/processingOptions';

export interface SaveOptions extends ProcessingOptions {
  /** The tasks are only kept in memory, and the back-end is told nothing. */
  online?: boolean;
  noAcknowledgeStatus?: boolean;
}

/**
 * Tours of the back-end become those of the device. From matching them to the change of the stored tours nothing waits:
 * two answers would add the same task twice.
 */
export const tourMerging = {
  /** What has to be loaded before an answer can be merged. */
  async _prepareMerge(): Promise<void> {
    await this.toursToCome?.();
    await this.addressMasterData.load();
    const { enablePausedProcessing } = this.mdSettings.getSettings('core.groupage');
    this._unfinishedWork = await this._repository.loadUnfinishedWork(enablePausedProcessing);
  },

  _prepareGroupageUpdateDataSet(answer: TourUpdate, options?: MatchOptions): GroupageSet {
    for (const set of Object.values(answer)) this._dropNameless(set);
    const rules = compileMergeRules(this.mdSettings.getSettings('core.groupage'));
    const set = match(answer, this.groupageCache, rules, options);
    const { former } = this._unfinishedWork;
    const mdStatus = Container.get(MdStatus);
    set.forEachItem((task, level) => {
      const known = former[level][task.taskRefId];
      if (!known) return;
      const status: BaseTaskStatus = task.createStatus(known.datetime, known.value, known.orderState);
      status.done = known.done;
      takeMaster(task, status, mdStatus);
      task.meta.formerStatus = status;
    });
    return set;
  },

  /** What has no id cannot be stored, nor reported: it goes with all below it, and keeps no other task away. */
  _dropNameless(set: GroupageSet): void {
    const nameless: Task[] = [];
    set.forEachItem((task) => {
      if (!task.taskRefId) nameless.push(task);
    });
    if (nameless.length === 0) return;
    set.removeItems(withDescendants(nameless));
    this.reporting.report(
      ReportingLevel.CRITICAL,
      'groupage',
      'model/model',
      '_prepareGroupageUpdateDataSet',
      'Tasks without an id in groupage update',
      nameless.map((task) => [task.getLevel(), task.target.refIdLabel]),
      'MOXCNTRLSYNC',
    );
  },

  /**
   * Decides what the device takes over of an answer, and has the tasks of the set say so: they get their new statuses,
   * and in `meta.repository` what is to be stored of them.
   *
   * @param isPreload the driver has asked for his tour
   */
  _checkGroupageUpdateActionAllowed(
    set: GroupageSet,
    isPreload = false,
    noAcknowledgeStatus?: boolean,
  ): void {
    const settings = this.mdSettings.getSettings('core.groupage');
    const duplicates = findDuplicates(set);
    if (duplicates.length > 0)
      this.reporting.report(
        ReportingLevel.CRITICAL,
        'groupage',
        'model/model',
        '_checkGroupageUpdateActionAllowed',
        'Duplicate taskGroupIds detected in groupage update',
        duplicates,
        'MOXCNTRLSYNC',
      );
    const { showPickupsToAccept, showPickupsToAcceptAfterPreload } = settings;
    const isPickupToConfirm = showPickupsToAccept && (!isPreload || showPickupsToAcceptAfterPreload);
    const isToConfirm = (checkpoint: string): boolean => {
      if (isPickupToConfirm && checkpoint === 'GROUPAGE_SERVICE_PICKUP') return true;
      const name = isPreload ? 'showConfirmationViewAfterPreload' : 'showConfirmationView';
      const shown = this.mdSettings.getSettings<unknown>(`tourUpdateResult.${checkpoint}.${name}`);
      return isPreload ? !!shown : shown === 'each';
    };
    const decision: Decision = {
      rules: compileMergeRules(settings),
      settings,
      mdStatus: Container.get(MdStatus),
      now: moment(),
      self: this,
      isRefused: duplicates.length > 0,
      isAcknowledged: noAcknowledgeStatus !== true,
      isToConfirm,
      isUnfinished: ({ dbProcessingId }) => this._unfinishedWork.ids.has(dbProcessingId ?? 0),
    };
    decide(set, decision);
  },

  /** Completes when the set is stored. What the back-end is to know of it is sent then. */
  async _saveGroupageUpdate(set: GroupageSet, options?: SaveOptions | null): Promise<void> {
    this._closeEmptyTransactions(set);
    this.addressMasterData.enrich(set.transaction(), set.job());
    if (options?.online) {
      this.groupageCache.updateData(set);
      return;
    }
    const abortOvertakenWork = this.processings.watchPausedWork();
    const registrationId = this.registration.getRegistrationId();
    const write = this._repository.updateServerData(set, registrationId, this.generateUniqueId(), options);
    await this.storedTours.change(write, () => {
      this._followMovedWork(set);
      this.groupageCache.updateData(set);
    });
    this.groupageCache.updateDbIds(set);
    await abortOvertakenWork();
    this._followTours();
    this.triggerDataTransmission().catch(ignoreError);
  },

  /** What went over to other tasks still belongs to the open work in which it was done. */
  _followMovedWork(set: GroupageSet): void {
    const open = new Map(this.openWork.list().map((processing) => [processing.prcId, processing]));
    set.forEachItem((task) => {
      const processing = actionsOf(task)?.statusSource && open.get(task.currentStatus.dbProcessingId ?? 0);
      if (processing) note(processing, task);
    });
  },

  _closeEmptyTransactions(set: GroupageSet): void {
    if (this.mdSettings.getSettings('core.groupage.closeEmptyTransactions')) closeEmptyStops(set, moment());
  },
} satisfies ThisType<Model>;
