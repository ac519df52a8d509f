import { moment, parseDateTime } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { MdSettings } from '../../masterData/mdSettings';
import type { GroupageSet } from '../data/groupage/groupageSet';
import { withAncestors } from '../data/groupage/removing';
import type { Task } from '../data/groupage/tasks';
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
import { join } from './notes';
import { findResumable, type ResumableProcessing } from './resumable';

/** It was made on the device, and no work that is stored adds it. */
const isUnheard = (task: Task): boolean =>
  isNewToBackend(task) && task.target.value === 'REG' && !task.target.dbProcessingId;

/** Tours can leave the device while the driver works on them. What he does there reaches the back-end all the same. */
@Service()
export class OpenWork {
  @Inject(() => Repository) private readonly repository!: Repository;
  @Inject(() => GroupageCache) private readonly groupageCache!: GroupageCache;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Registration) private readonly registration!: Registration;

  /** Begun in this run. Some may have ended. */
  private begun: readonly Processing[] = [];
  /** Begun before the app ended. A screen can go on with them. */
  private resumable: readonly ResumableProcessing[] = [];

  constructor() {
    Container.fillInjectionsOf(this);
  }

  add(processing: Processing): void {
    this.begun = [...this.begun.filter((begun) => begun.isValid()), processing];
  }

  /** Work that was begun in this run goes on without its screens, as after a restart. */
  forget(): void {
    this.begun = [];
    this.resumable = [];
  }

  /** Whether the driver works on something that was begun in this run. */
  hasBegun(): boolean {
    return this.begun.some((processing) => processing.isValid());
  }

  /** In which the driver works, or with which a screen can go on. */
  list(): Processing[] {
    const known = [...this.begun, ...this.resumable.map(({ prcRef }) => prcRef)];
    const open = new Set(gather([] as Processing[], known, (processing) => processing.withOuter()));
    return Array.from(open).filter((processing) => processing.isValid() && !processing.onlineScan);
  }

  /** Whether a screen works within it. */
  isTakenUp(processing: Processing): boolean {
    return this.groupageCache.getSubscribedDataSets().some((set) => set.processingRef === processing);
  }

  /**
   * What is done on a screen needs the rows of its tasks. Those that are no longer on the device come back as deleted ones.
   * Those that were only looked at, or added by an online scan, are stored with all above them.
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
    // What was added by an online scan of which the back-end has not heard is added with this work, to what was above it.
    const unheard = tasks.filter(isUnheard);
    for (const task of new Set([...tasks, ...withAncestors(unheard)])) set.addItem(task, true);
    for (const task of unheard)
      for (const relation of task.parentRelation ?? []) set.addRel(relation, null, task.getLevel(), true);
    set.forEachItem((task, level) => {
      const known = held[level][task.taskRefId];
      const isMissing = !known?.dbInserted;
      const actions = {
        add: isMissing,
        insertCurrentStatus: isMissing,
        markDeleted: !known,
        toTime: moment(),
        targetProcessing: isUnheard(task) ? processing.prcId : null,
      };
      task.meta = { repository: Object.assign(new GroupageDataAddRepositoryMeta(), actions) };
      // What the driver has entered comes with his work.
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
        // It may have ended meanwhile.
        markDeleted: isMissing && !!task.toTime,
        toTime: task.toTime ? parseDateTime(task.toTime) : null,
        // It is added with what is reported on it.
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
    join(
      processing,
      write.then(() => this.groupageCache.updateDbIds(set)),
    );
    this.groupageCache.updateData(set, true);
  }

  /** Takes back what was open when the app ended, unless a screen can go on with it. */
  async check4ResumableProcessings(): Promise<void> {
    let lost: readonly number[];
    if (this.mdSettings.getSettings('core.groupage.resumeAfterReboot')) {
      const found = findResumable(await this.repository.loadUnfinishedProcessings());
      this.resumable = found.resumable;
      lost = found.lost;
    } else {
      lost = await this.repository.getProcessingsBySendState(SendState.SEND_STATE_IN_PROGRESS);
    }
    // What cannot be taken back must not keep the app from starting.
    await this.savePhotosOf(lost).catch(ignoreError);
    for (const prcId of lost) await this.repository.abortProcessing(prcId).catch(ignoreError);
  }

  /** As when the driver takes work back himself: its photos wait for the next one. */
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
