import { moment, parseDateTime } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { MdSettings } from '../../masterData/mdSettings';
import type { GroupageSet } from '../data/groupage/groupageSet';
import { withAncestors } from '../data/groupage/removing';
import type { Task } from '../data/groupage/taskTypes';
import type { Image } from '../data/image';
import { GroupageDataAddRepositoryMeta, isNewToBackend } from '../data/task/groupageDataAddRepositoryMeta';
import type { Processing } from '../data/task/processing';
import { gather } from '../data/task/relatives';
import { taskLevels } from '../data/taskLevel';
import { Registration } from '../registration/registration';
import { Repository } from '../repository/repository';
import { SendState } from '../repository/sendState';
import { GroupageCache } from '../tourData/groupageCache';
import { makeUniqueId } from '../uniqueId';
import { addWrite } from './processingProgress';
import { findResumable, type ResumableProcessing } from './resumable';

/** Whether the task was made on the device, and no stored work adds it at the back-end yet. */
const isUnreported = (task: Task): boolean =>
  isNewToBackend(task) && task.target.value === 'REG' && !task.target.dbProcessingId;

/** The driver's open work. If tours are deleted while the driver works on them, the work still reaches the back-end. */
@Service()
export class OpenWork {
  @Inject(() => Repository) private readonly repository!: Repository;
  @Inject(() => GroupageCache) private readonly groupageCache!: GroupageCache;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Registration) private readonly registration!: Registration;

  /** Processings that were begun in this run of the app. Some may have ended. */
  private begun: readonly Processing[] = [];
  /** Processings from before a restart, which a screen can continue. */
  private resumable: readonly ResumableProcessing[] = [];

  constructor() {
    Container.fillInjectionsOf(this);
  }

  add(processing: Processing): void {
    this.begun = [...this.begun.filter((begun) => begun.isValid()), processing];
  }

  /** Forgets the open work, as a restart does. Only tests use this. */
  forget(): void {
    this.begun = [];
    this.resumable = [];
  }

  /** Whether the driver works on something that was begun since the app was started. */
  hasBegun(): boolean {
    return this.begun.some((processing) => processing.isValid());
  }

  /** Returns the processings in which the driver works, and those that a screen can continue. */
  list(): Processing[] {
    const known = [...this.begun, ...this.resumable.map(({ prcRef }) => prcRef)];
    const open = new Set(gather([] as Processing[], known, (processing) => processing.withOuter()));
    return Array.from(open).filter((processing) => processing.isValid() && !processing.onlineScan);
  }

  /** Whether a screen works in the processing. */
  isOpenOnScreen(processing: Processing): boolean {
    return this.groupageCache.getSubscribedDataSets().some((set) => set.processingRef === processing);
  }

  /**
   * Stores tasks of a screen whose rows are missing, because statuses need these rows. Tasks that are no longer on the
   * device are stored as deleted tasks. Tasks that were only looked at, or added by an online scan, are stored together
   * with all tasks above them, such as their stop and tour.
   */
  storeMissing(set: GroupageSet, isNeeded: (task: Task) => boolean, processing: Processing): void {
    if (processing.onlineScan) return;
    const held = this.groupageCache._data.getIdMap();
    const gone: Task[] = [];
    const unstored: Task[] = [];
    set.forEachItem((task, level) => {
      if (!isNeeded(task)) return;
      const known = held[level][task.taskRefId];
      if (!known) gone.push(task);
      else if (!known.dbInserted) unstored.push(known);
    });
    if (gone.length > 0) this.storeDeleted(gone, processing);
    if (unstored.length > 0) this.storeLive(unstored, processing);
  }

  private storeDeleted(tasks: readonly Task[], processing: Processing): void {
    const held = this.groupageCache._data.getIdMap();
    const set = this.groupageCache._makeSet();
    // Tasks of an online scan that the back-end does not know are added with this work, to their former parents.
    const unreported = tasks.filter(isUnreported);
    for (const task of new Set([...tasks, ...withAncestors(unreported)])) set.addItem(task, true);
    for (const task of unreported)
      for (const relation of task.parentRelation ?? []) set.addRel(relation, null, task.getLevel(), true);
    set.forEachItem((task, level) => {
      const known = held[level][task.taskRefId];
      const isMissing = !known?.dbInserted;
      const actions = {
        add: isMissing,
        insertCurrentStatus: isMissing,
        markDeleted: !known,
        toTime: moment(),
        targetProcessing: isUnreported(task) ? processing.prcId : null,
      };
      task.meta = { repository: Object.assign(new GroupageDataAddRepositoryMeta(), actions) };
      // Resets the current status to the target, because the driver's entries are stored with the processing.
      task._currentStatus(task.target as never);
    });
    this.store(set, processing);
  }

  private storeLive(tasks: readonly Task[], processing: Processing): void {
    const set = this.groupageCache._makeSet();
    const all = withAncestors(tasks);
    for (const task of all) set.addItem(task, true);
    for (const task of all)
      for (const relation of task.parentRelation ?? []) set.addRel(relation, null, task.getLevel(), true);
    set.forEachItem((task) => {
      const isMissing = !task.dbInserted;
      const actions = {
        add: isMissing,
        insertCurrentStatus: isMissing,
        // A task that was deleted meanwhile is stored as a deleted one.
        markDeleted: isMissing && !!task.toTime,
        toTime: task.toTime ? parseDateTime(task.toTime) : null,
        // The back-end gets a new task together with the reports on it.
        targetProcessing: isNewToBackend(task) ? processing.prcId : null,
      };
      task.status = [];
      task.meta = { repository: Object.assign(new GroupageDataAddRepositoryMeta(), actions) };
    });
    this.store(set, processing);
  }

  private store(set: GroupageSet, processing: Processing): void {
    const registrationId = this.registration.getRegistrationId();
    const write = this.repository.updateServerData(set, registrationId, makeUniqueId());
    addWrite(
      processing,
      write.then(() => this.groupageCache.updateDbIds(set)),
    );
    this.groupageCache.updateData(set, true);
  }

  /** Undoes work that was open when the app ended, unless a screen can continue it. */
  async check4ResumableProcessings(): Promise<void> {
    let lost: readonly number[];
    if (this.mdSettings.getSettings('core.groupage.resumeAfterReboot')) {
      const found = findResumable(await this.repository.loadUnfinishedProcessings());
      this.resumable = found.resumable;
      lost = found.lost;
    } else {
      lost = await this.repository.getProcessingsBySendState(SendState.SEND_STATE_IN_PROGRESS);
    }
    // The app has to start even if the work cannot be undone.
    await this.savePhotosOf(lost).catch(ignoreError);
    for (const prcId of lost) await this.repository.abortProcessing(prcId).catch(ignoreError);
  }

  /** Keeps the photos of undone work for the driver's next work. The same happens if the driver undoes work. */
  private async savePhotosOf(prcIds: readonly number[]): Promise<void> {
    if (prcIds.length === 0 || !this.mdSettings.getSettings('imageCapture.useImagePool')) return;
    const images = new Map<unknown, Image>();
    (await this.repository.loadGroupageData(taskLevels)).forEachItem(({ currentStatus }) => {
      if (!prcIds.includes(currentStatus.dbProcessingId ?? 0)) return;
      for (const image of currentStatus.image) images.set(image.id, image);
    });
    await this.repository.saveImagesToPool(Array.from(images.values()));
  }

  getResumableProcessings(): readonly ResumableProcessing[] {
    return this.resumable;
  }
}
