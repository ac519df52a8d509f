import { listOf, type OneOrMore } from '../../../core/oneOrMore';
import type { Task } from '../../data/groupage/tasks';
import type { CustomerReference } from '../../data/status/taskStatus';
import { forLevels, type TaskLevel } from '../../data/taskLevel';

/** A task passes when all that is given holds. */
export interface TaskFilter {
  dbTaskId?: OneOrMore<number> | null;
  taskRefId?: OneOrMore<string> | null;
  hostTaskRefId?: OneOrMore<string> | null;
  taskGroupId?: OneOrMore<string> | null;
  checkpoint?: OneOrMore<string> | null;
  /** It was deleted. */
  toTime?: boolean | null;
  /** Only of consignments. */
  appointmentShown?: boolean | null;
  refIdLabel?: OneOrMore<string> | null;
  zel3RefIdLabel?: OneOrMore<string> | null;
  /** What was scanned: a label, or a reference that is to be scanned. */
  barcode?: OneOrMore<string> | null;
  /** Tasks without an address pass. */
  stopAddressMatchcode?: OneOrMore<string> | null;
  orderState?: OneOrMore<number> | null;
  minOrderState?: number | null;
  maxOrderState?: number | null;
  done?: boolean | null;
}

/** Its own members hold for every level that does not give the same one itself. */
export interface GroupageFilter extends TaskFilter, Partial<Record<TaskLevel, TaskFilter | null>> {
  /** A deleted task stands for its active version. */
  activeTasks?: boolean;
  /** Stops bring those with which they are shown as one. */
  matchingTransactions?: boolean;
}

type Test = (task: Task) => boolean;
type Condition<Value> = (wanted: Value, level: TaskLevel, searchesZel3: boolean) => Test;

const isIn =
  (read: (task: Task) => unknown): Condition<OneOrMore<unknown>> =>
  (wanted) => {
    const values = new Set(listOf(wanted));
    return (task) => values.has(read(task));
  };

const is =
  (read: (task: Task) => unknown): Condition<boolean> =>
  (wanted) =>
  (task) =>
    typeof wanted !== 'boolean' || !!read(task) === wanted;

const referencesOf = ({ target }: Task): CustomerReference[] =>
  (target as { customerRefList?: CustomerReference[] }).customerRefList ?? [];

const matchcodeOf = ({ target }: Task): string | undefined =>
  (target as { address?: { matchcode: string } }).address?.matchcode;

const conditions: { [Name in keyof Required<TaskFilter>]: Condition<NonNullable<TaskFilter[Name]>> } = {
  dbTaskId: isIn((task) => task.dbTaskId),
  taskRefId: isIn((task) => task.taskRefId),
  hostTaskRefId: isIn((task) => task.hostTaskRefId),
  taskGroupId: isIn((task) => task.taskGroupId),
  checkpoint: isIn((task) => task.checkpoint),
  toTime: is((task) => task.toTime),
  appointmentShown: (wanted, level) =>
    level === 'job'
      ? is((task) => (task as { appointmentShown?: boolean }).appointmentShown)(wanted, level, false)
      : () => true,
  refIdLabel: isIn((task) => task.target.refIdLabel),
  zel3RefIdLabel: isIn((task) => task.target.zel3RefIdLabel),
  barcode: (wanted, _level, searchesZel3) => {
    const codes = new Set(listOf(wanted));
    return (task) =>
      codes.has(task.target.refIdLabel) ||
      (searchesZel3 && codes.has(task.target.zel3RefIdLabel)) ||
      referencesOf(task).some(
        ({ recType, scan, customerRefId }) => recType === 'CUSTOMNO' && scan && codes.has(customerRefId),
      );
  },
  stopAddressMatchcode: (wanted) => {
    const matchcodes = new Set(listOf(wanted));
    return (task) => {
      const matchcode = matchcodeOf(task);
      return !matchcode || matchcodes.has(matchcode);
    };
  },
  orderState: isIn((task) => task.currentStatus.orderState),
  minOrderState: (least) => (task) => task.currentStatus.orderState >= least,
  maxOrderState: (most) => (task) => task.currentStatus.orderState <= most,
  done: is((task) => task.currentStatus.done),
};

/** What the filter says of one level. */
export function filterOfLevel(filter: GroupageFilter, level: TaskLevel): TaskFilter {
  const given: Record<string, unknown> = {};
  for (const name of Object.keys(conditions) as (keyof TaskFilter)[])
    given[name] = filter[level]?.[name] ?? filter[name];
  return given;
}

function compileLevel(filter: TaskFilter, level: TaskLevel, searchesZel3: boolean): Test {
  const tests = (Object.keys(conditions) as (keyof TaskFilter)[])
    .filter((name) => filter[name] != null)
    .map((name) => (conditions[name] as Condition<unknown>)(filter[name]!, level, searchesZel3));
  return (task) => tests.every((test) => test(task));
}

/** @param searchesZel3 a scanned code can also be the second label */
export function compileFilter(filters: Record<TaskLevel, TaskFilter>, searchesZel3: boolean): Test {
  const byLevel = forLevels((level) => compileLevel(filters[level], level, searchesZel3));
  return (task) => byLevel[task.getLevel()](task);
}
