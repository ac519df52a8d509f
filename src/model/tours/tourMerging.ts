import { Model } from '../../contracts/model';
import { moment } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { Reporting, ReportingLevel } from '../../device/reporting';
import { MdSettings } from '../../masterData/mdSettings';
import { MdStatus } from '../../masterData/mdStatus';
import type { GroupageSet } from '../data/groupage/groupageSet';
import { withDescendants } from '../data/groupage/removing';
import type { Task } from '../data/groupage/taskTypes';
import type { BaseTaskStatus } from '../data/status/taskStatus';
import { actionsOf, GroupageDataAddRepositoryMeta } from '../data/task/groupageDataAddRepositoryMeta';
import { forLevels } from '../data/taskLevel';
import { OpenWork } from '../driverWork/openWork';
import { noteStatus } from '../driverWork/processingProgress';
import { Processings } from '../driverWork/processings';
import { Transmission } from '../driverWork/transmission';
import { Registration } from '../registration/registration';
import type { UnfinishedWork } from '../repository/pausedProcessingQueries';
import { Repository } from '../repository/repository';
import { AddressMasterData } from '../tourData/addressMasterData';
import { GroupageCache } from '../tourData/groupageCache';
import { StoredTours } from '../tourData/storedTours';
import { makeUniqueId } from '../uniqueId';
import type { TourUpdate } from '../webservice/operations/tourOperations';
import type { ProcessingOptions } from '../webservice/processingOptions';
import { Reminders } from './reminders';
import { type Decision, decide } from './tourMerge/decide';
import { closeEmptyStops } from './tourMerge/emptyStops';
import { type MatchOptions, match } from './tourMerge/match';
import { setMasterData } from './tourMerge/mergedStatuses';
import { compileMergeRules } from './tourMerge/mergeRules';
import { findDuplicates } from './tourMerge/permission';

export interface SaveOptions extends ProcessingOptions {
  /** Whether the tasks are only kept in memory, and nothing is reported to the back-end. */
  online?: boolean;
  noAcknowledgeStatus?: boolean;
}

/**
 * Merges tours of the back-end into those of the device. Nothing may be awaited between matching an answer and changing
 * the stored tours: otherwise, two answers could add the same task twice.
 */
@Service()
export class TourMerging {
  @Inject(() => StoredTours) private readonly storedTours!: StoredTours;
  @Inject(() => AddressMasterData) private readonly addressMasterData!: AddressMasterData;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Repository) private readonly repository!: Repository;
  @Inject(() => GroupageCache) private readonly groupageCache!: GroupageCache;
  @Inject(() => Reporting) private readonly reporting!: Reporting;
  @Inject(() => Processings) private readonly processings!: Processings;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => Reminders) private readonly reminders!: Reminders;
  @Inject(() => Transmission) private readonly transmission!: Transmission;
  @Inject(() => OpenWork) private readonly openWork!: OpenWork;

  /** The unfinished work that was stored when the last answer was about to be merged. */
  private unfinishedWork: UnfinishedWork = { ids: new Set(), former: forLevels(() => ({})) };

  /**
   * Identifies the questions to the back-end since practised tours were last deleted. Answers to earlier questions are
   * ignored.
   */
  private questionRound = {};
  /** How many answers have changed the stored tours. */
  private mergedAnswers = 0;
  /** Resolves when no answer is being stored. Never rejects. */
  private storing: Promise<unknown> = Promise.resolve();

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /**
   * Asks the back-end and merges its answer. If another answer was merged meanwhile, this one may have an older plan,
   * so the back-end is asked again.
   *
   * @param merge is not called if practised tours were deleted meanwhile
   */
  async ask<Answer>(
    question: () => Promise<Answer>,
    merge: (answer: Answer) => Promise<GroupageSet>,
  ): Promise<GroupageSet> {
    const { questionRound } = this;
    for (;;) {
      const { mergedAnswers } = this;
      const answer = await question();
      await this.prepare();
      if (questionRound !== this.questionRound) return this.groupageCache._makeSet();
      if (mergedAnswers === this.mergedAnswers) return merge(answer);
    }
  }

  /**
   * Ignores the answers to all questions until now, without waiting for them. Resolves when no answer is being stored.
   */
  async ignorePendingAnswers(): Promise<void> {
    this.questionRound = {};
    await this.storing;
  }

  /** Loads everything that is needed to merge an answer. */
  private async prepare(): Promise<void> {
    await this.storedTours.toursToCome?.();
    await this.addressMasterData.load();
    const { enablePausedProcessing } = this.mdSettings.getSettings('core.groupage');
    this.unfinishedWork = await this.repository.loadUnfinishedWork(enablePausedProcessing);
  }

  match(answer: TourUpdate, options?: MatchOptions): GroupageSet {
    for (const set of Object.values(answer)) this.removeTasksWithoutId(set);
    const rules = compileMergeRules(this.mdSettings.getSettings('core.groupage'));
    const set = match(answer, this.groupageCache, rules, options);
    const { former } = this.unfinishedWork;
    const mdStatus = Container.get(MdStatus);
    set.forEachItem((task, level) => {
      const known = former[level][task.taskRefId];
      if (!known) return;
      const status: BaseTaskStatus = task.createStatus(known.datetime, known.value, known.orderState);
      status.done = known.done;
      setMasterData(task, status, mdStatus);
      task.meta.formerStatus = status;
    });
    return set;
  }

  /**
   * Removes tasks without an id and everything below them, because they can be neither stored nor reported. All other
   * tasks are merged.
   */
  private removeTasksWithoutId(set: GroupageSet): void {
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
  }

  /**
   * Decides which parts of an answer the device accepts. The tasks of the set get their new statuses, and in
   * `meta.repository` the changes that are to be stored.
   *
   * @param isPreload the driver has asked for the tour
   */
  decide(set: GroupageSet, isPreload = false, noAcknowledgeStatus?: boolean): void {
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
      self: Container.get(Model),
      isRefused: duplicates.length > 0,
      isAcknowledged: noAcknowledgeStatus !== true,
      isToConfirm,
      isUnfinished: ({ dbProcessingId }) => this.unfinishedWork.ids.has(dbProcessingId ?? 0),
    };
    decide(set, decision);
  }

  /** Resolves when the set is stored. The reports for the back-end are sent after that. */
  save(set: GroupageSet, options?: SaveOptions | null): Promise<void> {
    const saving = this.store(set, options);
    const { storing } = this;
    this.storing = saving.then(
      () => storing,
      () => storing,
    );
    return saving;
  }

  private async store(set: GroupageSet, options?: SaveOptions | null): Promise<void> {
    this.closeEmptyTransactions(set);
    this.addressMasterData.enrich(set.transaction(), set.job());
    if (options?.online) {
      this.skipStoredTasks(set);
      this.groupageCache.updateData(set);
      return;
    }
    if (set.getItemCount() > 0) this.mergedAnswers++;
    const abortOvertakenWork = this.processings.watchPausedWork();
    const registrationId = this.registration.getRegistrationId();
    const write = this.repository.updateServerData(set, registrationId, makeUniqueId(), options);
    await this.storedTours.change(write, () => {
      this.followMovedWork(set);
      this.groupageCache.updateData(set);
    });
    this.groupageCache.updateDbIds(set);
    await abortOvertakenWork();
    this.reminders.onToursChanged();
    this.transmission.triggerDataTransmission().catch(ignoreError);
  }

  /**
   * Makes sure that an answer that is not stored changes no stored tasks in memory. Otherwise, these tasks would differ
   * from the stored data, with which the next start and the next update continue.
   */
  private skipStoredTasks(set: GroupageSet): void {
    set.forEachItem((task) => {
      if (task.dbInserted) task.meta.repository = new GroupageDataAddRepositoryMeta();
      else if (task.meta.activeTask?.dbInserted)
        Object.assign(actionsOf(task)!, { remapChilds: false, remapParents: false });
    });
  }

  /**
   * Updates open processings after some of their statuses were moved to other tasks: each processing gets the tasks
   * that have its statuses now.
   */
  private followMovedWork(set: GroupageSet): void {
    const open = new Map(this.openWork.list().map((processing) => [processing.prcId, processing]));
    set.forEachItem((task) => {
      const processing = actionsOf(task)?.statusSource && open.get(task.currentStatus.dbProcessingId ?? 0);
      if (processing) noteStatus(processing, task);
    });
  }

  private closeEmptyTransactions(set: GroupageSet): void {
    if (this.mdSettings.getSettings('core.groupage.closeEmptyTransactions')) closeEmptyStops(set, moment());
  }
}
