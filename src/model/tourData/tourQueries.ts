import { Container, Inject, Service } from '../../core/dependencyInjection';
import { listOf, type OneOrMore } from '../../core/oneOrMore';
import type { GroupageSet } from '../data/groupage/groupageSet';
import type { TaskLevel } from '../data/taskLevel';
import { GroupageCache } from './groupageCache';
import type { GroupageFilter, TaskFilter } from './groupageCache/filter';

/** Further conditions for the tasks that are read. */
export interface TaskReadOptions {
  checkpoint?: { level: TaskLevel; list: OneOrMore<string> } | null;
  minOrderState?: { level: TaskLevel; orderState: number } | null;
  maxOrderState?: { level: TaskLevel; orderState: number } | null;
  done?: boolean | null;
  /** Whether the tasks are deleted. */
  toTime?: boolean | null;
  /** If the driver sees several stops as one and one of them is found, whether to return the others, too. */
  matchingTransactions?: boolean;
  /** Whether to return the active version instead of a deleted task. */
  activeTasks?: boolean;
}

type Levels = readonly string[];
type Target = GroupageSet | null;

/** Reads tasks for screens: copies of the stored ones, with their relatives on the given levels. */
@Service()
export class TourQueries {
  @Inject(() => GroupageCache) private readonly groupageCache!: GroupageCache;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /**
   * @param taskRefIds if there are none, all tasks of the level are read
   * @param target a set to which the tasks are added
   */
  getGroupageDataForTasks(
    level: TaskLevel | null,
    taskRefIds: OneOrMore<string> | null | undefined,
    levels: Levels,
    target?: Target,
    includeDeleted = false,
    options?: TaskReadOptions | null,
  ): GroupageSet {
    const { checkpoint, minOrderState, maxOrderState, done, toTime, matchingTransactions, activeTasks } =
      options ?? {};
    const filter: GroupageFilter = {
      toTime: toTime ?? (includeDeleted ? null : false),
      done,
      matchingTransactions,
      activeTasks,
    };
    const narrow = (at: TaskLevel, condition: TaskFilter) => {
      filter[at] = { ...filter[at], ...condition };
    };
    const ids = listOf(taskRefIds ?? []);
    if (level && ids.length > 0) narrow(level, { taskRefId: ids });
    if (checkpoint) narrow(checkpoint.level, { checkpoint: checkpoint.list });
    if (minOrderState) narrow(minOrderState.level, { minOrderState: minOrderState.orderState });
    if (maxOrderState) narrow(maxOrderState.level, { maxOrderState: maxOrderState.orderState });
    return this.groupageCache.getData(levels, level, filter, target);
  }

  /** @param barcode a label, or a reference that has to be scanned */
  getGroupageDataForBarcode(level: TaskLevel, barcode: string, levels: Levels, target?: Target): GroupageSet {
    return this.getGroupageDataForFilter(level, levels, { barcode }, target);
  }

  getGroupageDataForBarcodeByCheckpoint(
    level: TaskLevel,
    checkpoint: string,
    barcode: string,
    levels: Levels,
    target?: Target,
  ): GroupageSet {
    return this.getGroupageDataForFilter(level, levels, { barcode, checkpoint }, target);
  }

  getGroupageDataNotDone(level: TaskLevel, levels: Levels, target?: Target): GroupageSet {
    return this.getGroupageDataForFilter(level, levels, { done: false }, target);
  }

  getGroupageDataForFilter(
    level: TaskLevel,
    levels: Levels,
    filter: TaskFilter,
    target?: Target,
  ): GroupageSet {
    return this.groupageCache.getData(levels, level, { toTime: false, [level]: filter }, target);
  }

  /** From now on, statuses that are saved in other sets are copied to this one. */
  subscribeForChanges(set: GroupageSet): void {
    this.groupageCache.subscribeForChanges(set);
  }

  unsubscribeForChanges(set: GroupageSet): void {
    this.groupageCache.unsubscribeForChanges(set);
  }

  /**
   * From now on, the listener is called after changes that are not copied to the subscribed sets. These sets then have
   * to be read again.
   */
  registerForGroupageDataUpdate(listener: () => unknown, context?: unknown): void {
    this.groupageCache.registerForDataUpdate(listener, context);
  }

  unregisterForGroupageDataUpdate(listener: () => unknown, context?: unknown): void {
    this.groupageCache.unregisterForDataUpdate(listener, context);
  }
}
