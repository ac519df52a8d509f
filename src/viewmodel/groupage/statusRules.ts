import { listOf, type OneOrMore } from '../../core/oneOrMore';
import { FLAG } from '../../masterData/mdCheckStatus';
import type { MdStatus } from '../../masterData/mdStatus';
import type { GroupageSet } from '../../model/data/groupage/groupageSet';
import type { Task } from '../../model/data/groupage/taskTypes';
import { OrderState } from '../../model/data/orderState';
import type { TaskLevel } from '../../model/data/taskLevel';
import type { GroupageVm } from '../groupageVm';
import { tasksOfLevel } from './entriesOfLevel';
import type { Entry } from './findSuccessor';
import { countForFollowUp } from './followUpCounter';

const isPartlyDone = (tasks: readonly Task[]): boolean => {
  const isDone = ({ currentStatus }: Task) => currentStatus.orderState >= OrderState.FINISHED;
  return tasks.some(isDone) && !tasks.every(isDone);
};

const isDemand = (value: unknown): value is (typeof FLAG)[keyof typeof FLAG] =>
  Object.values<unknown>(FLAG).includes(value);

/** Rules and properties of the statuses of the module's tasks, from the master data. */
export const statusRules = {
  /**
   * Finds the statuses that an entry can have, by the statuses of the tasks below it. Returns whether at least two
   * statuses are possible, or at least one if `minimum` is 0.
   */
  getStatusRules(level: TaskLevel, childLevel: TaskLevel, item?: Entry | null, minimum?: number): boolean {
    const children = (item && tasksOfLevel(item, childLevel)) ?? [];
    const counter = countForFollowUp(this.mdStatus, childLevel, children);
    const rule = item && this.mdStatus.getStatusGroupRule((item as Task).checkpoint, level, counter);
    const isFound = !!rule && rule.status.length > (minimum === 0 ? 0 : 1);
    this.activeDataStatusRules(isFound ? rule.status : []);
    return isFound;
  },

  // biome-ignore lint/suspicious/noExplicitAny: each flag has its own type, which only the caller knows
  getStatusFlag(checkpoint: string, level: TaskLevel, value: string, flag: string): any {
    return this.mdStatus.getStatus(checkpoint, level, value)?.flags[flag];
  },

  /**
   * @param orderState the order state that the entry must exceed. By default, the driver must have done something with
   * it.
   */
  itemHasStatus(item?: Entry | null, orderState?: number | null): boolean {
    const { currentStatus } = (item ?? {}) as Partial<Task>;
    return !!currentStatus && currentStatus.orderState > (orderState ?? OrderState.WORKING);
  },

  /** Returns false if any stop or consignment is only partly finished. */
  checkProcessedTransactionsComplete(): boolean {
    return !this.data()
      .tra()
      .some((stop) => isPartlyDone(stop.job()) || stop.job().some((job) => isPartlyDone(job.unit())));
  },

  /**
   * Counts the tasks by how strictly their statuses demand something: a photo may be mandatory for 3 tasks and optional
   * for 2.
   */
  countStatusFlag(
    flag: string,
    levels: OneOrMore<string>,
  ): ReturnType<MdStatus['getEmptyStatusFlagCounter']> {
    const counter = this.mdStatus.getEmptyStatusFlagCounter();
    this.data().forEachItem(({ currentStatus }) => {
      counter.items++;
      const { flags } = currentStatus.master;
      const demand = flags && (flags[flag] ?? FLAG.NO);
      if (isDemand(demand)) counter[demand]++;
    }, listOf(levels));
    return counter;
  },

  /**
   * Whether the status of any task has this flag in the master data.
   *
   * @param holder a set or a task. Its tasks of the level are checked, or the task itself if it has no such list.
   * @param ofTarget checks the targets instead of the current statuses
   * @param ofServer checks the flags for the back-end
   */
  findMasterStatusFlag(
    holder: GroupageSet | Task,
    level: string,
    ofTarget: boolean,
    ofServer: boolean,
    flag: string,
  ): boolean {
    const tasks = tasksOfLevel(holder, level) ?? [holder as Task];
    return tasks.some((task) => {
      const { master } = ofTarget ? task.target : task.currentStatus;
      return !!(ofServer ? master.server?.flags : master.flags)?.[flag];
    });
  },
} satisfies ThisType<GroupageVm>;
