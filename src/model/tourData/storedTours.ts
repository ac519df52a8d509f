import { Container, Inject, Service } from '../../core/dependencyInjection';
import type { runInSlices } from '../../core/inSlices';
import { MdStatus } from '../../masterData/mdStatus';
import type { GroupageSet } from '../data/groupage/groupageSet';
import { makeIdMap, type Task } from '../data/groupage/taskTypes';
import { forLevels, type TaskLevel, taskLevels } from '../data/taskLevel';
import { Repository } from '../repository/repository';
import { MAX_VALUES } from '../repository/sql';
import { GroupageCache } from './groupageCache';

/** The row ids of tasks on each level. */
export type DbTaskIds = Partial<Record<TaskLevel, readonly number[]>>;

/** Reads tours from the database into memory, and changes them in both. */
@Service()
export class StoredTours {
  @Inject(() => Repository) private readonly repository!: Repository;
  @Inject(() => GroupageCache) private readonly groupageCache!: GroupageCache;

  /** Reads the tours of the last run and resolves when they are in memory. Undefined if there are none left to read. */
  toursToCome?: () => Promise<void>;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  async readTours(run?: typeof runInSlices): Promise<void> {
    const stored = await this.repository.loadGroupageData(taskLevels, undefined, run);
    this.groupageCache.initialize(this.complete(stored));
  }

  /**
   * Changes memory at once and waits for the database. If that fails, memory is read again from the stored tours.
   *
   * @param write the write to the database, which has already been started
   */
  async change(write: Promise<unknown>, changeMemory: () => void): Promise<void> {
    write.catch(() => undefined);
    changeMemory();
    try {
      await write;
    } catch (error) {
      await this.readTours();
      throw error;
    }
  }

  /**
   * Adds the definitions of the statuses to tasks from the database, because the database does not store these
   * definitions.
   */
  complete(set: GroupageSet): GroupageSet {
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
  }

  /**
   * Copies former statuses, which the database has restored, to all sets with these tasks.
   *
   * @param isUntouched whether the task has not got a new status meanwhile
   */
  async restoreStatuses(dbTaskIds: DbTaskIds, isUntouched: (task: Task) => boolean): Promise<void> {
    const levels = taskLevels.filter((level) => dbTaskIds[level]?.length);
    if (levels.length === 0) return;
    const { qb } = this.repository;
    const filters = forLevels((level) => qb.filterTaskId(level, dbTaskIds[level] ?? [], MAX_VALUES));
    const set = this.complete(await this.repository.loadGroupageData(levels, filters));
    const restored = makeIdMap();
    set.forEachItem((task, level) => {
      if (isUntouched(task)) Object.assign(restored[level], { [task.taskRefId]: task });
    });
    this.groupageCache.cloneChanges(restored);
  }
}
