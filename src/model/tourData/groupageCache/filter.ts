import { listOf, type OneOrMore } from '../../../core/oneOrMore';
import type { Task } from '../../data/groupage/taskTypes';
import type { CustomerReference } from '../../data/status/taskStatus';
import { forLevels, type TaskLevel } from '../../data/taskLevel';

/** Conditions for tasks. A task must meet all that are given. */
export interface TaskFilter {
  dbTaskId?: OneOrMore<number> | null;
  taskRefId?: OneOrMore<string> | null;
  hostTaskRefId?: OneOrMore<string> | null;
  taskGroupId?: OneOrMore<string> | null;
  checkpoint?: OneOrMore<string> | null;
  /** Whether the task is deleted. */
  toTime?: boolean | null;
  /** Whether the driver was reminded of the appointment. Only applies to consignments. */
  appointmentShown?: boolean | null;
  refIdLabel?: OneOrMore<string> | null;
  zel3RefIdLabel?: OneOrMore<string> | null;
  /** A scanned code: a label, or a reference that has to be scanned. */
  barcode?: OneOrMore<string> | null;
  /** Matchcode of the stop's address. Tasks without a matchcode are found, too. */
  stopAddressMatchcode?: OneOrMore<string> | null;
  orderState?: OneOrMore<number> | null;
  minOrderState?: number | null;
  maxOrderState?: number | null;
  done?: boolean | null;
}

/**
 * Conditions for all levels, and for single levels. A condition for a single level replaces the same condition for all
 * levels.
 */
export interface GroupageFilter extends TaskFilter, Partial<Record<TaskLevel, TaskFilter | null>> {
  /** Whether to return the active version instead of a deleted task. */
  activeTasks?: boolean;
  /** If the driver sees several stops as one and one of them is found, whether to return the others, too. */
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

/** Returns the conditions for one level. */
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

/** @param searchesZel3 whether a scanned code can also be a `zel3RefIdLabel` */
export function compileFilter(filters: Record<TaskLevel, TaskFilter>, searchesZel3: boolean): Test {
  const byLevel = forLevels((level) => compileLevel(filters[level], level, searchesZel3));
  return (task) => byLevel[task.getLevel()](task);
}
