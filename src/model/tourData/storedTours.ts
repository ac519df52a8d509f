import { Container, Inject, Service } from '../../core/dependencyInjection';
import type { runInSlices } from '../../core/inSlices';
import { MdStatus } from '../../masterData/mdStatus';
import type { GroupageSet } from '../data/groupage/groupageSet';
import { makeIdMap, type Task } from '../data/groupage/tasks';
import { forLevels, type TaskLevel, taskLevels } from '../data/taskLevel';
import { Repository } from '../repository/repository';
import { MAX_VALUES } from '../repository/sql';
import { GroupageCache } from './groupageCache';

/** The ids of rows. */
export type DbTaskIds = Partial<Record<TaskLevel, readonly number[]>>;

/** How tours get from the database into memory. */
@Service()
export class StoredTours {
  @Inject(() => Repository) private readonly repository!: Repository;
  @Inject(() => GroupageCache) private readonly groupageCache!: GroupageCache;

  /** There while the tours of the last run are still to be read. Who needs them has it begin, and waits for its end. */
  toursToCome?: () => Promise<void>;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  async readTours(run?: typeof runInSlices): Promise<void> {
    const stored = await this.repository.loadGroupageData(taskLevels, undefined, run);
    this.groupageCache.initialize(this.complete(stored));
  }

  /**
   * Memory and database change together: nobody sees what lies between. Where the database fails, memory goes back to
   * what is stored.
   *
   * @param write has been started already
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

  /** Completes tasks that come from the database: it does not hold what the master data says of their statuses. */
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
   * The database has given former statuses back to tasks: all that hold them take these over.
   *
   * @param isUntouched not so those that have got a new status meanwhile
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
