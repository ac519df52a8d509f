import { type DateTime, moment } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { type LongTimer, startLongInterval } from '../../core/longTimer';
import { whileBusy } from '../../core/whileBusy';
import { MdSettings } from '../../masterData/mdSettings';
import type { GroupageSet } from '../data/groupage/groupageSet';
import { withDescendants } from '../data/groupage/removing';
import type { Task } from '../data/groupage/taskTypes';
import { forLevels, type TaskLevel, taskLevels } from '../data/taskLevel';
import { OpenWork } from '../driverWork/openWork';
import { Processings } from '../driverWork/processings';
import { WorkTransmission } from '../driverWork/workTransmission';
import { TourGeofences } from '../geofences/tourGeofences';
import { logModel } from '../modelLog';
import { OnlineTaskCategory } from '../onlineTaskCategory';
import { Repository } from '../repository/repository';
import { MAX_VALUES } from '../repository/sql';
import { WebserviceQueue } from '../sending/webserviceQueue';
import { GroupageCache } from '../tourData/groupageCache';
import type { IdsByLevel } from '../tourData/groupageCache/deleting';
import { StoredTours } from '../tourData/storedTours';
import { DeleteGroupageDataTask } from '../webservice/task/wsqTaskDeleteGroupageData';
import { TourMerging } from './tourMerging';
import { TourUpdates } from './tourUpdates';

const MINUTE = 60_000;

/** Deletes tours from the device. The driver's finished work is put into the queue before. */
@Service()
export class TourDeletion {
  @Inject(() => Repository) private readonly repository!: Repository;
  @Inject(() => StoredTours) private readonly storedTours!: StoredTours;
  @Inject(() => GroupageCache) private readonly groupageCache!: GroupageCache;
  @Inject(() => TourMerging) private readonly tourMerging!: TourMerging;
  @Inject(() => TourUpdates) private readonly tourUpdates!: TourUpdates;
  @Inject(() => OpenWork) private readonly openWork!: OpenWork;
  @Inject(() => Processings) private readonly processings!: Processings;
  @Inject(() => WebserviceQueue) private readonly webserviceQueue!: WebserviceQueue;
  @Inject(() => TourGeofences) private readonly tourGeofences!: TourGeofences;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => WorkTransmission) private readonly workTransmission!: WorkTransmission;

  private updateGroupageDeleteTimer?: LongTimer;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** Marks the tasks as deleted, and everything below them. */
  async markGroupageDataAsDeleted(ids: IdsByLevel, time: DateTime): Promise<void> {
    const { qb } = this.repository;
    const filters = forLevels((level) => qb.filterTaskRefId(level, ids[level] ?? [], MAX_VALUES));
    await this.storedTours.change(this.repository.markGroupageDataAsDeleted(filters, time), () =>
      this.groupageCache.markTasksAsDeleted(ids, time),
    );
  }

  /**
   * Deletes all tours. Open, paused and preliminary work can still be continued, and is sent when the driver ends it.
   */
  async deleteGroupageData(): Promise<void> {
    await this.storedTours.toursToCome?.();
    await this.tourUpdates.running;
    await this.deleteTours(null, (worked, time) =>
      this.storedTours.change(this.repository.deleteGroupageData(worked, time), () =>
        this.groupageCache.deleteData(worked, time),
      ),
    );
  }

  /**
   * Deletes the tours of training mode, without sending any work on them. After that, the database has the real data
   * again.
   */
  async deletePractisedTours(): Promise<void> {
    await this.storedTours.toursToCome?.();
    await this.tourMerging.ignorePendingAnswers();
    for (const processing of this.openWork.list()) {
      // Work that cannot be undone is deleted with its tasks.
      await this.processings.abortProcessing(processing).catch(ignoreError);
      processing.invalidate();
    }
    const ending = this.repository.restoreRealData(OnlineTaskCategory.CATEGORY_REAL_TOURS);
    await this.storedTours.change(ending, () => this.groupageCache.deleteData());
    await this.webserviceQueue.enqueue(DeleteGroupageDataTask.createForPractice());
  }

  /** Deletes the tasks and everything below them. */
  async deleteGroupageDataTasks(ids: Partial<Record<TaskLevel, readonly string[]>>): Promise<void> {
    await this.deleteTours(ids, () =>
      this.storedTours.change(this.repository.deleteGroupageDataTasks(ids), () =>
        this.groupageCache.deleteDataTasks(ids),
      ),
    );
  }

  /**
   * Deletes the stops of a checkpoint, and the tours that have no other stops. Unsent work on them can be continued, as
   * in `deleteGroupageData`.
   *
   * @param checkpoint if it is empty, all stops are deleted
   * @param set a further set from which the tasks are removed
   */
  async deleteGroupageDataByCheckpoint(checkpoint?: string | null, set?: GroupageSet | null): Promise<void> {
    const ids = this.groupageCache.getTasksToDeleteByCheckpoint(checkpoint);
    if (ids.pro.length + ids.tra.length === 0) return;
    if (set) {
      const gone = new Set([...ids.pro, ...ids.tra]);
      const tasks: Task[] = [...set.pro(), ...set.tra()];
      set.removeItems(withDescendants(tasks.filter(({ taskRefId }) => gone.has(taskRefId))));
    }
    await this.deleteTours(ids, (worked, time) =>
      this.storedTours.change(this.repository.deleteGroupageDataTasks(ids, worked, time), () =>
        this.groupageCache.deleteDataTasks(ids, worked, time),
      ),
    );
  }

  /**
   * Deletes tasks that are finished, sent and not shown on any screen.
   *
   * @param useMaxAge keeps tasks that were finished recently
   */
  async checkDoneGroupageDataDeletion(useMaxAge = false): Promise<void> {
    const minutes = useMaxAge ? this.mdSettings.getSettings('core.groupage.maxAgeOfDoneGroupageData') : 0;
    const shown = this.groupageCache.getSubscribedDataSets();
    const ids = await this.repository.getDoneGroupageDataTaskRefIdList(
      moment().subtract(minutes, 'minutes'),
      (level, id) => shown.some((set) => set.getIdMap()[level][id]),
    );
    const count = taskLevels.reduce((sum, level) => sum + ids[level].length, 0);
    const text = `Number of tasks to be deleted: ${count}`;
    logModel('checkDoneGroupageDataDeletion', text, 'groupage', ['tasks', JSON.stringify(ids)]);
    if (count > 0) await this.deleteGroupageDataTasks(ids);
  }

  startDoneGroupageDataDeleteTimer(): void {
    this.stopDoneGroupageDataDeleteTimer();
    const minutes = this.mdSettings.getSettings('core.groupage.checkDbForDeletingDoneGroupageDataPeriod');
    if (!(minutes > 0)) return;
    this.updateGroupageDeleteTimer = startLongInterval(
      () => this.checkDoneGroupageDataDeletion(true).catch(ignoreError),
      minutes * MINUTE,
    );
  }

  stopDoneGroupageDataDeleteTimer(): void {
    this.updateGroupageDeleteTimer?.cancel();
    this.updateGroupageDeleteTimer = undefined;
  }

  /**
   * Puts the driver's finished work into the queue, then deletes tasks.
   *
   * @param ids null for all tasks
   * @param remove deletes the tasks. Its argument contains the tasks with unsent work, and all tasks above them.
   */
  private async deleteTours(
    ids: Partial<Record<TaskLevel, readonly string[]>> | null,
    remove: (worked: Record<TaskLevel, string[]>, time: DateTime) => Promise<void>,
  ): Promise<void> {
    try {
      await whileBusy(false, async () => {
        await this.workTransmission.enqueue();
        const unsent = await this.repository.loadUnsentTaskRefIds();
        // Entries that the driver makes from now on are not in `unsent`, but in the open work.
        const worked = this.groupageCache.findWorked(this.openWork.list(), unsent);
        const needed = this.groupageCache.findNewToBackend(worked);
        await remove(worked, moment());
        await this.webserviceQueue.enqueue(DeleteGroupageDataTask.create(ids, needed));
      });
    } finally {
      this.tourGeofences.updateGeoFencing();
    }
  }
}
