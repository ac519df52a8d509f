import { Container, Inject, Service } from '../../core/dependencyInjection';
import { parseOr } from '../../core/json';
import { listOf } from '../../core/oneOrMore';
import { Router } from '../../core/router';
import { whileBusy } from '../../core/whileBusy';
import { ReportingLevel } from '../../device/reporting';
import { MdSettings } from '../../masterData/mdSettings';
import { LanguageModule } from '../appearance/languageModule';
import type { GroupageSet } from '../data/groupage/groupageSet';
import { withDescendants } from '../data/groupage/removing';
import type { Task } from '../data/groupage/taskTypes';
import type { Processing } from '../data/task/processing';
import { gather } from '../data/task/relatives';
import { forLevels, type TaskLevel, taskLevels } from '../data/taskLevel';
import { OpenWork } from '../driverWork/openWork';
import { Processings } from '../driverWork/processings';
import { WorkTransmission } from '../driverWork/workTransmission';
import { logModel } from '../modelLog';
import { OnlineTaskCategory } from '../onlineTaskCategory';
import { Registration } from '../registration/registration';
import { Repository } from '../repository/repository';
import { OnlineTasks } from '../sending/onlineTasks';
import { StoredTexts } from '../storedTexts';
import { GroupageCache } from '../tourData/groupageCache';
import { UpdateLocks } from '../tourData/updateLocks';
import type { TourUpdate } from '../webservice/operations/tourOperations';
import type { Checkpoints, TourOptions } from '../webservice/tourRequest';
import { WebService } from '../webservice/webservice';
import { requestOf } from './tourMerge/groupageDataRequestMeta';
import { summarise } from './tourMerge/summarise';
import { TourMerging } from './tourMerging';

const DEFERRED = 'deferredTourUpdate';

interface UpdateSettings {
  relevantCheckpointsForUpdate?: Checkpoints;
  useProcessTourTransferActiveFlag?: boolean;
  useProcessTransferActiveFlag?: boolean;
}

interface AffectedTask {
  refId: string;
  checkpoint: string;
  /** Whether the driver is not notified of the change. */
  silentUpdate: boolean;
}

/** The tasks that an update of the back-end would change. */
export type AffectedTasks = Record<TaskLevel, readonly AffectedTask[]>;

const nameOf = (
  level: TaskLevel,
  { refId, checkpoint }: Pick<AffectedTask, 'refId' | 'checkpoint'>,
): string => JSON.stringify([level, refId, checkpoint]);

/**
 * Fetches the dispatcher's changes during the day. An update is deferred while the driver works on a task that it
 * changes.
 */
@Service()
export class TourUpdates {
  @Inject(() => OnlineTasks) private readonly onlineTasks!: OnlineTasks;
  @Inject(() => WorkTransmission) private readonly workTransmission!: WorkTransmission;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => TourMerging) private readonly tourMerging!: TourMerging;
  @Inject(() => GroupageCache) private readonly groupageCache!: GroupageCache;
  @Inject(() => UpdateLocks) private readonly updateLocks!: UpdateLocks;
  @Inject(() => Router) private readonly router!: Router;
  @Inject(() => Repository) private readonly repository!: Repository;
  @Inject(() => WebService) private readonly webService!: WebService;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => LanguageModule) private readonly languageModule!: LanguageModule;
  @Inject(() => StoredTexts) private readonly texts!: StoredTexts;
  @Inject(() => Processings) private readonly processings!: Processings;
  @Inject(() => OpenWork) private readonly openWork!: OpenWork;

  /** All tasks that the deferred update would change. The driver still works on at least one of them. */
  pendingDeferredUpdateData?: AffectedTasks;
  /** Whether an update is deferred. Stored, so that a restart does not forget it. */
  private isTourUpdateDeferred = false;
  /** The running tour update, or the last one. Never rejects. */
  running: Promise<unknown> = Promise.resolve();

  constructor() {
    Container.fillInjectionsOf(this);
    this.texts.subscribe(DEFERRED, (text) => {
      this.isTourUpdateDeferred = text === 'true';
    });
    this.processings.workLeftEvent.add((functionName) => this.retriggerTourUpdate(functionName));
  }

  /**
   * Fetches the latest changes, and returns those that the driver has to see. If the update is deferred, the set is
   * empty.
   */
  requestGroupageServerDataUpdate(sync = false, isRepeated = false): Promise<GroupageSet> {
    const attempt = () => this.updateTours(sync);
    if (isRepeated) return attempt();
    const options = { replace: true, hasNewData: true };
    return this.onlineTasks.tryUntilDone(OnlineTaskCategory.CATEGORY_GROUPAGE, undefined, attempt, options);
  }

  /**
   * Starts an update when the last one has ended, so that it also sends the work that the driver has ended meanwhile.
   */
  private updateTours(sync: boolean): Promise<GroupageSet> {
    const update = this.running.then(() => this.runTourUpdate(sync));
    this.running = update.catch(() => undefined);
    return update;
  }

  private runTourUpdate(sync: boolean): Promise<GroupageSet> {
    const isOrderManagement = this.mdSettings.getSettings('core.groupage.useOrderManagementInterface');
    const ask = async () => {
      await this.workTransmission.report();
      await this.migrateTaskGroupIds();
      return this.askForChanges(isOrderManagement ? 'OrderManagementProcessing' : 'OrderData', sync);
    };
    return this.tourMerging.ask(ask, (answer) => this.merge(answer, isOrderManagement));
  }

  private async merge(answer: TourUpdate, isOrderManagement: boolean): Promise<GroupageSet> {
    const set = this.tourMerging.match(answer, { isUpdateRun: true, isOrderManagement });
    const affected = this.getAffectedGroupageUpdateData(set);
    const { inUse, silent } = this.isGroupageUpdateDataInUse(affected);
    if (inUse) {
      this.pendingDeferredUpdateData = affected;
      this.notifyOfDeferral(silent);
      await this.rememberDeferral(true);
      return this.groupageCache._makeSet();
    }
    this.pendingDeferredUpdateData = undefined;
    this.tourMerging.decide(set);
    const saving = this.tourMerging.save(set);
    const summary = summarise(set, this.groupageCache._makeSet());
    await saving;
    await this.rememberDeferral(false);
    if (isOrderManagement) await this.followStatusAfterOMStatusSync(set);
    this.updateLocks.executeWithinUpdateLock(
      { key: 'tourUpdateResult', func: () => this.router.routeTo('tourUpdateResult', { data: summary }) },
      true,
    );
    return summary;
  }

  private async askForChanges(name: TourOptions['interface'], sync: boolean): Promise<TourUpdate> {
    return whileBusy(sync, async () => {
      const stored = await this.texts.load('processingCheckpoint');
      const checkpoints = parseOr<Checkpoints>(stored, stored ?? null);
      const [checkpoint] = listOf(checkpoints ?? []);
      const block = checkpoint ? `checkpointPreload.${checkpoint}` : 'tourPreload';
      const settings = this.mdSettings.getSettings<UpdateSettings | undefined>(block);
      return this.webService.getGroupageData(
        false,
        this.registration.getDeviceId(),
        checkpoint ? checkpoints : settings?.relevantCheckpointsForUpdate,
        !!settings?.useProcessTourTransferActiveFlag,
        { interface: name, useProcessTransferActiveFlag: settings?.useProcessTransferActiveFlag },
      );
    });
  }

  /**
   * Opens a screen that can follow the statuses of packages on which other devices have worked, if several devices work
   * at their checkpoint.
   */
  async followStatusAfterOMStatusSync(set: GroupageSet): Promise<void> {
    const followed = Array.from(set.unit()).filter(({ checkpoint, meta }) => {
      if (!meta.allowUpdate || !meta.request.syncRequested || !meta.syncStatus) return false;
      return this.mdSettings.getSettings<unknown>(`processingProcess.${checkpoint}.multipleDevices`);
    });
    if (followed.length === 0) return;
    const data = followed.map(({ taskRefId }) => taskRefId);
    await this.router
      .routeTo('omSyncFollowStatus', { data })
      ?.getPromise()
      .catch(() => undefined);
  }

  /** Fetches missing group ids. Earlier versions of the app did not store which tasks are versions of the same task. */
  private async migrateTaskGroupIds(): Promise<void> {
    const ids = this.groupageCache.getTaskRefIdListWithoutTaskGroupIds();
    if (!ids) return;
    const groups = await this.webService.getTaskGroupIdForTaskId(ids);
    await this.repository.addTaskGroupIds(groups);
    this.groupageCache.addTaskGroupIds(groups);
  }

  private notifyOfDeferral(silent: boolean): void {
    const text = 'The groupage update has been deferred because an affected task is in use';
    const functionName = 'requestGroupageServerDataUpdate';
    logModel(functionName, text, 'groupage', ['silent', silent], ReportingLevel.IMPORTANT);
    if (silent) return;
    const texts = ['caption', 'abortWarning'].map((name) =>
      this.languageModule.translate(`tourPreloadDataView.${name}`),
    );
    this.router.routeTo('resultView', {
      resultViewTitle: 'tourUpdateDataView.title',
      resultViewText: texts.join('<br><br>'),
    });
  }

  /** Stores whether an update is deferred, so that a restart does not forget it. */
  private async rememberDeferral(isDeferred: boolean): Promise<void> {
    if (isDeferred === this.isTourUpdateDeferred) return;
    this.isTourUpdateDeferred = isDeferred;
    await this.texts.save(DEFERRED, isDeferred ? 'true' : null);
  }

  /**
   * Called at the start of the app, when the driver works on nothing. A deferred update is requested with the first
   * transmission.
   */
  async resumeDeferredUpdate(): Promise<void> {
    if (this.isTourUpdateDeferred) await this.onlineTasks.set(OnlineTaskCategory.CATEGORY_GROUPAGE, true);
  }

  /** @param set an answer that was matched with the tasks of the device */
  getAffectedGroupageUpdateData(set: GroupageSet): AffectedTasks {
    const replaced: Task[] = [];
    set.forEachItem(({ meta }) => {
      if (meta.replaced) replaced.push(meta.replaced);
    });
    const lost = withDescendants(replaced);
    return forLevels((level) => {
      const affected: AffectedTask[] = [];
      set.forEachItem((task) => {
        const request = requestOf(task);
        const { refId, checkpoint } = task;
        const { isLocallyUnkown, addRequested, deleteRequested, updateUnchangedTask, syncRequested } =
          request;
        const isChanged = isLocallyUnkown
          ? addRequested
          : deleteRequested || updateUnchangedTask || syncRequested || request.isRevived;
        const isLost = lost.has(task);
        if (isChanged || isLost)
          affected.push({ refId, checkpoint, silentUpdate: request.silentUpdate && !isLost });
      }, level);
      return affected;
    });
  }

  /** Returns whether the driver works on any of these tasks, and whether all changes to the tasks in use are silent. */
  isGroupageUpdateDataInUse(affected: AffectedTasks): { inUse: boolean; silent: boolean } {
    const used = new Set<string>();
    for (const set of this.groupageCache.getSubscribedDataSets()) {
      const { processingRef } = set;
      if (!processingRef?.valid || processingRef.notInUse) continue;
      set.forEachItem((task, level) => {
        used.add(nameOf(level, task));
      });
      for (const task of Object.values(processingRef.tasks)) used.add(nameOf(task.level, task));
    }
    for (const task of this.findResumableTasks()) used.add(nameOf(task.getLevel(), task));
    const found = gather([] as AffectedTask[], taskLevels, (level) =>
      affected[level].filter((task) => task.refId && task.checkpoint && used.has(nameOf(level, task))),
    );
    return { inUse: found.length > 0, silent: found.length > 0 && found.every((task) => task.silentUpdate) };
  }

  /**
   * Returns the tasks that were worked on before a restart, and everything above them. A screen that continues the work
   * will show them, but may not be open yet.
   */
  private findResumableTasks(): Task[] {
    const resumable = this.openWork.getResumableProcessings();
    const open = gather([] as Processing[], resumable, ({ prcRef }) =>
      prcRef.withOuter().filter(({ valid, notInUse }) => valid && !notInUse),
    );
    return this.groupageCache._findTasks(this.groupageCache.findWorked(open));
  }

  /** Fetches the deferred update, if the driver has ended the work for which it has waited. */
  private retriggerTourUpdate(functionName: string): void {
    const affected = this.pendingDeferredUpdateData;
    if (!affected || this.isGroupageUpdateDataInUse(affected).inUse) return;
    const text = 'Retriggering deferred groupage update because the affected tasks are not longer in use';
    logModel(functionName, text, 'groupage', [], ReportingLevel.IMPORTANT);
    this.pendingDeferredUpdateData = undefined;
    this.router.routeTo('tourTriggerUpdate');
  }
}
