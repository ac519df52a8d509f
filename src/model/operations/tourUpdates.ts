/*
 * Fetches the changes to the tour and either merges them or defers them while the driver works on
 * an affected task. Updates run one after the other through the promise in _tourUpdate. Each
 * reports finished work, asks the back-end, matches the answer and checks whether something in it
 * is in use. A deferral is kept as a stored flag, which _resumeDeferredUpdate turns into a new
 * request at the start.
 */
import { parseOr } from '../../core/json';
import { listOf } from '../../core/oneOrMore';
import { whileBusy } from '../../core/whileBusy';
import { ReportingLevel } from '../../device/reporting';
import type { GroupageSet } from '../data/groupage/groupageSet';
import type { Model } from '../model';
import { OnlineTaskCategory } from '../sending/onlineTaskCategory';
import { summarise } from '../tours/tourMerge/summarise';
import type { TourUpdate } from '../webservice/operations/tours';
import type { Checkpoints, TourOptions } from '../webservice/tourRequest';

/**
 * The key under which the flag of a deferred update is stored.
 */
export const DEFERRED = 'deferredTourUpdate';

interface UpdateSettings {
  relevantCheckpointsForUpdate?: Checkpoints;
  useProcessTourTransferActiveFlag?: boolean;
  useProcessTransferActiveFlag?: boolean;
}

/** What the dispatcher changes during the day. */
export const tourUpdates = {
  /** Gives what has changed for the driver: nothing while he works on something that would change. */
  requestGroupageServerDataUpdate(sync = false, isRepeated = false): Promise<GroupageSet> {
    const attempt = () => this._updateTours(sync);
    // A repeated call makes one attempt directly; otherwise _tryUntilDone is given the attempt.
    if (isRepeated) return attempt();
    const options = { replace: true, isNews: true };
    return this._tryUntilDone(OnlineTaskCategory.CATEGORY_GROUPAGE, undefined, attempt, options);
  },

  /** One after the other. What the driver has ended while the one in front ran is at the back-end before it is asked. */
  _updateTours(sync: boolean): Promise<GroupageSet> {
    const update = this._tourUpdate.then(async () => {
      await this.workTransmission.report();
      return this._runTourUpdate(sync);
    });
    // The chain swallows the failure, or one failed update would block all that follow. The caller
    // still sees it, as he gets the promise without the catch.
    this._tourUpdate = update.catch(() => undefined);
    return update;
  },

  async _runTourUpdate(sync: boolean): Promise<GroupageSet> {
    await this._migrateTaskGroupIds();
    const isOrderManagement = this.mdSettings.getSettings('core.groupage.useOrderManagementInterface');
    const answer = await this._requestGroupageDataUpdate(
      { interface: isOrderManagement ? 'OrderManagementProcessing' : 'OrderData' },
      sync,
    );
    await this._prepareMerge();

    const set = this._prepareGroupageUpdateDataSet(answer, { isUpdateRun: true, isOrderManagement });
    const affected = this.getAffectedGroupageUpdateData(set);
    const { inUse, silent } = this.isGroupageUpdateDataInUse(affected);
    // The answer is neither decided on nor saved here. The affected tasks are kept in the field,
    // and the flag makes the deferral outlast a restart.
    if (inUse) {
      this.pendingDeferredUpdateData = affected;
      this._tellOfDeferral(silent);
      await this._rememberDeferral(true);
      return this.groupageCache._makeSet();
    }
    this.pendingDeferredUpdateData = undefined;
    this._checkGroupageUpdateActionAllowed(set);
    // The save is started but not awaited yet, so the summary is built before this method waits
    // again. The steps of the save before its first wait, such as closing empty stops, have run by
    // then.
    const saving = this._saveGroupageUpdate(set);
    const summary = summarise(set, this.groupageCache._makeSet());
    await saving;
    // Cleared after the save has succeeded: if it fails, an earlier deferral stays on record.
    await this._rememberDeferral(false);
    if (isOrderManagement) await this.followStatusAfterOMStatusSync(set);
    this.executeWithinUpdateLock(
      { key: 'tourUpdateResult', func: () => this.router.routeTo('tourUpdateResult', { data: summary }) },
      true,
    );
    return summary;
  },

  async _requestGroupageDataUpdate(
    options: Pick<TourOptions, 'interface'>,
    sync: boolean,
  ): Promise<TourUpdate> {
    return whileBusy(sync, async () => {
      const stored = await this.loadPersistantData('processingCheckpoint');
      // The stored value may be JSON or a bare name; text that does not parse is taken as it is.
      const checkpoints = parseOr<Checkpoints>(stored, stored ?? null);
      // The first checkpoint picks the block of settings, but all are sent. With ["A","B"] the
      // block is checkpointPreload.A and the request names A and B; with nothing stored,
      // tourPreload supplies the checkpoints.
      const [checkpoint] = listOf(checkpoints ?? []);
      const block = checkpoint ? `checkpointPreload.${checkpoint}` : 'tourPreload';
      const settings = this.mdSettings.getSettings<UpdateSettings | undefined>(block);
      return this.webService.getGroupageData(
        false,
        this.registration.getDeviceId(),
        checkpoint ? checkpoints : settings?.relevantCheckpointsForUpdate,
        !!settings?.useProcessTourTransferActiveFlag,
        { ...options, useProcessTransferActiveFlag: settings?.useProcessTransferActiveFlag },
      );
    });
  },

  /** Packages that others have worked on at checkpoints where several devices do: a screen may follow them. */
  async followStatusAfterOMStatusSync(set: GroupageSet): Promise<void> {
    // A package counts if it may be updated, a sync was requested, it has a sync status, and its
    // checkpoint is set up for several devices.
    const followed = Array.from(set.unit()).filter(({ checkpoint, meta }) => {
      if (!meta.allowUpdate || !meta.request.syncRequested || !meta.syncStatus) return false;
      return this.mdSettings.getSettings<unknown>(`processingProcess.${checkpoint}.multipleDevices`);
    });
    if (followed.length === 0) return;
    const data = followed.map(({ taskRefId }) => taskRefId);
    // The update waits until the workflow ends. If its promise rejects, the update goes on all the
    // same.
    await this.router
      .routeTo('omSyncFollowStatus', { data })
      ?.getPromise()
      .catch(() => undefined);
  },

  /** Earlier versions of the app did not know which tasks are versions of one. */
  async _migrateTaskGroupIds(): Promise<void> {
    const ids = this.groupageCache.getTaskRefIdListWithoutTaskGroupIds();
    if (!ids) return;
    const groups = await this.webService.getTaskGroupIdForTaskId(ids);
    // The repository comes first: if its write fails, the cache still lacks the ids, and the next
    // update asks for them again.
    await this._repository.addTaskGroupIds(groups);
    this.groupageCache.addTaskGroupIds(groups);
  },

  _tellOfDeferral(silent: boolean): void {
    const text = 'The groupage update has been deferred because an affected task is in use';
    const functionName = 'requestGroupageServerDataUpdate';
    this._log(functionName, text, 'groupage', ['silent', silent], ReportingLevel.IMPORTANT);
    if (silent) return;
    const texts = ['caption', 'abortWarning'].map((name) =>
      this.languageModule.translate(`tourPreloadDataView.${name}`),
    );
    this.router.routeTo('resultView', {
      resultViewTitle: 'tourUpdateDataView.title',
      resultViewText: texts.join('<br><br>'),
    });
  },

  /** A restart must not forget an update that waits for the driver. */
  async _rememberDeferral(isDeferred: boolean): Promise<void> {
    // An unchanged flag causes no write, so repeated deferrals store it once.
    if (isDeferred === this._isTourUpdateDeferred) return;
    this._isTourUpdateDeferred = isDeferred;
    await this._storeOrDelete(DEFERRED, isDeferred ? 'true' : null);
  },

  /** For the start: nobody works on anything any more. The request is made with the first transmission. */
  async _resumeDeferredUpdate(): Promise<void> {
    if (this._isTourUpdateDeferred) await this.onlineTasks.set(OnlineTaskCategory.CATEGORY_GROUPAGE, true);
  },
} satisfies ThisType<Model>;
