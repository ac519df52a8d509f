import { Container } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { runInSlices } from '../../core/inSlices';
import { MdStatus } from '../../masterData/mdStatus';
import type { GroupageSet } from '../data/groupage/groupageSet';
import { makeIdMap, type Task } from '../data/groupage/tasks';
import { forLevels, type TaskLevel, taskLevels } from '../data/taskLevel';
import type { Model } from '../model';
import { MAX_VALUES } from '../repository/sql';

/** The ids of rows. */
export type DbTaskIds = Partial<Record<TaskLevel, readonly number[]>>;

/** How tours get from the database into memory. */
export const storedTours = {
  /** For the start of the app. Most devices that check vehicles have no tours, and are not to wait for any. */
  async fillGroupageCache(): Promise<void> {
    if (!(await this._repository.hasTours())) return;
    await this.check4ResumableProcessings().catch(ignoreError);
    await this._readTours(runInSlices);
  },

  async _readTours(run?: typeof runInSlices): Promise<void> {
    const stored = await this._repository.loadGroupageData(taskLevels, undefined, run);
    this.groupageCache.initialize(this._prepareGroupageData(stored));
  },

  /**
   * Memory and database change together: nobody sees what lies between. Where the database fails, memory goes back to
   * what is stored.
   *
   * @param write has been started already
   */
  async _changeTours(write: Promise<unknown>, changeMemory: () => void): Promise<void> {
    write.catch(() => undefined);
    changeMemory();
    try {
      await write;
    } catch (error) {
      await this._readTours();
      throw error;
    }
  },

  /** Completes tasks that come from the database: it does not hold what the master data says of their statuses. */
  _prepareGroupageData(set: GroupageSet): GroupageSet {
    set.finalizeInsert();
    const mdStatus = Container.get(MdStatus);
    const unknown = mdStatus.getEmptyStatusProps();
    set.forEachItem((task, level) => {
      const { currentStatus: status, checkpoint } = task;
      if (status.master.flags) return;
      status.master = mdStatus.getStatus(checkpoint, level, status.value) ?? unknown;
      status.calcEditState();
      task.changed = false;
    });
    return set;
  },

  /**
   * The database has given former statuses back to tasks: all that hold them take these over.
   *
   * @param isUntouched not so those that have got a new status meanwhile
   */
  async _restoreStatuses(dbTaskIds: DbTaskIds, isUntouched: (task: Task) => boolean): Promise<void> {
    const levels = taskLevels.filter((level) => dbTaskIds[level]?.length);
    if (levels.length === 0) return;
    const { qb } = this._repository;
    const filters = forLevels((level) => qb.filterTaskId(level, dbTaskIds[level] ?? [], MAX_VALUES));
    const set = this._prepareGroupageData(await this._repository.loadGroupageData(levels, filters));
    const restored = makeIdMap();
    set.forEachItem((task, level) => {
      if (isUntouched(task)) Object.assign(restored[level], { [task.taskRefId]: task });
    });
    this.groupageCache.cloneChanges(restored);
  },
} satisfies ThisType<Model>;
