import { compileExpression, type Evaluator } from '../../core/codeBinder';
import { type DateTime, moment } from '../../core/date';
import { copied } from '../../model/data/copy';
import type { ChildTask, ParentTask, Task } from '../../model/data/groupage/taskTypes';
import { OrderState } from '../../model/data/orderState';
import type { JobStatus } from '../../model/data/status/jobStatus';
import type { Job } from '../../model/data/task/job';
import type { Unit } from '../../model/data/task/unit';
import { type TaskLevel, taskLevels } from '../../model/data/taskLevel';
import { isLevel } from '../../model/utils/groupage';
import type { GroupageVm } from '../groupageVm';
import { isTimedByArrival, setBack } from './statusTime';

/** The names of the tasks in the expressions of the master data. */
const names: Record<TaskLevel, string> = { pro: 'process', tra: 'transaction', job: 'job', uni: 'unit' };

type Rules = Partial<Record<TaskLevel, Evaluator>>;

/**
 * Compiles the expressions by which tasks inherit a status from a task of `level`. Returns them by the level of the
 * inheriting tasks. Their arguments are the task of `level`, the inheriting task and all tasks between them.
 */
function compileRules(level: TaskLevel, inheritance: Record<string, unknown>): Rules {
  const rules: Rules = {};
  for (const [name, text] of Object.entries(inheritance)) {
    if (!isLevel(name) || typeof text !== 'string') continue;
    const levels = taskLevels.slice(taskLevels.indexOf(level), taskLevels.indexOf(name) + 1);
    rules[name] = compileExpression(
      text,
      Array.from(levels, (each) => names[each]),
    );
  }
  return rules;
}

const childrenOf = (task: Task): readonly ChildTask[] =>
  task.getLevel() === 'uni' ? [] : (task as ParentTask).child();

/** Yields every task below, together with the tasks above it. A task with several parents is yielded once for each. */
function* walk(chain: readonly Task[]): Generator<readonly Task[]> {
  for (const child of childrenOf(chain[chain.length - 1]!)) {
    const longer = [...chain, child];
    yield longer;
    yield* walk(longer);
  }
}

/** Copies the details of a status to the status of a task below. */
function copyStatusDetails(parent: Task, child: Task): void {
  const { addInfo, reasonCode, remark } = parent.currentStatus;
  Object.assign(child.currentStatus, { addInfo, reasonCode, remark });
  if (child.getLevel() !== 'job') return;
  const { dateList, timestampList } = parent.currentStatus as JobStatus;
  Object.assign(child.currentStatus, { dateList: copied(dateList) });
  if (timestampList?.length) Object.assign(child.currentStatus, { timestampList: copied(timestampList) });
}

/** Passes statuses on to the tasks below, by the rules of the master data. */
export const inheritance = {
  /**
   * Sets the statuses of the tasks below. It works on the stored tasks, so call `saveData` before. The data of the
   * module are updated automatically.
   *
   * @param value the new status of the tasks of `level`
   * @param withDetails also copies signer, reasons, remark and times
   * @param isCopying whether each task keeps some data of its former status, as with `setStatus`
   */
  async inheritStatus(
    level: TaskLevel,
    value: string,
    withDetails = false,
    isCopying = false,
    arrivalTime?: DateTime | null,
    time?: DateTime | null,
    isInternal = false,
  ): Promise<void> {
    const processing = this._getProcessing();
    const [first] = this.data().getDataForLevel(level);
    if (!first) return;
    const rules = compileRules(level, this.mdStatus.getInheritance(first.checkpoint, level, value));
    const depth = taskLevels.reduce((deepest, name, index) => (rules[name] ? index : deepest), 0);
    const levels = taskLevels.slice(taskLevels.indexOf(level), depth + 1);
    if (levels.length === 0) return;

    const now = time ?? moment();
    const ids = this.data().getIdsForLevel(level) as string[];
    const set = this.model.getGroupageDataForTasks(level, ids, levels);
    for (const task of Array.from(set.getDataForLevel(level))) {
      for (const chain of walk([task])) {
        const [parent, child] = chain.slice(-2) as [Task, Task];
        const found = rules[child.getLevel()]?.apply(this, chain as Task[]);
        const own = found && this.getInheritStatusForPackingUnit(child, found);
        if (!own) continue;
        const setTime = isTimedByArrival(this.mdSettings, value, arrivalTime)
          ? arrivalTime
          : setBack(this.mdSettings, own, now);
        this._enterStatus(child, own, { time: setTime, isCopying, isInternal });
        if (withDetails) copyStatusDetails(parent, child);
      }
      this._countUnits(task);
    }
    this.appendArrivalDateToCustomerDoneJobs(set);
    await this.model.saveStatusWithinProcessing(set, processing);
  },

  /** Returns the status that a task inherits. Packages that represent load carriers can have a special one. */
  getInheritStatusForPackingUnit(task: Task, value: string): string {
    if (task.getLevel() !== 'uni' || !task.target.hasFlag('IS_PACKING_UNIT')) return value;
    const expression = this.mdStatus.getInheritance(task.checkpoint, 'uni', value).PUN;
    return expression === undefined ? value : compileExpression(expression, ['item', 'self'])(task, this);
  },

  /** Sets the number of moved packages in a finished consignment, or in all consignments of a finished stop. */
  _countUnits(task: Task): void {
    const { getUnitCounterFromProcessing, countEmptyJobAsOneUnit } =
      this.mdSettings.getSettings('core.groupage');
    if (!getUnitCounterFromProcessing || task.currentStatus.orderState < OrderState.FINISHED) return;
    const isMoved = ({ checkpoint, currentStatus }: Task, level: TaskLevel) =>
      !!this.mdStatus.getStatus(checkpoint, level, currentStatus.value)?.server.flags.movement;
    const level = task.getLevel();
    const jobs: readonly Job[] = level === 'tra' || level === 'job' ? task.job() : [];
    for (const job of jobs) {
      const units: readonly Unit[] = job.unit();
      const isOneUnit = units.length === 0 && countEmptyJobAsOneUnit && isMoved(job, 'job');
      const count = units.filter((unit) => isMoved(unit, 'uni')).length + (isOneUnit ? 1 : 0);
      if (job.currentStatus.unitCounter === count) continue;
      job.currentStatus.unitCounter = count;
      job.changed = true;
    }
  },
} satisfies ThisType<GroupageVm>;
