import type { ObservableArray } from 'knockout';
import { compileExpression } from '../../../core/codeBinder';
import { moment } from '../../../core/date';
import { getObjectValue } from '../../../core/objectPath';
import { isLevel } from '../../utils/groupage';
import type { Transaction } from '../task/transaction';
import type { TaskLevel } from '../taskLevel';
import { appointmentTimeOfStop, compareTimes } from './appointments';
import type { GroupageSet } from './groupageSet';
import type { MatchContainers } from './matching';
import { type Compare, sortInPlace, sortObserved } from './sortInPlace';
import type { Task } from './taskTypes';

/** How a set is sorted: by a value of its tasks, or by an expression that compares two of them. */
export interface SortCriteria {
  /** The list that is sorted. */
  sortLevel: string;
  /** The level of the tasks whose values determine the order. */
  searchCriteriaLevel: string;
  searchFunction?: string | null;
  /** The path of the compared value in the task. */
  searchCriteria?: string;
  /** The path of a value in the tours. If it is given, the tours are also sorted, by this value. */
  proSortCriteria?: string | null;
  ascending?: boolean;
  /** Whether the consignments are sorted like their stops. */
  sortSubLevel?: boolean;
  /** A text that the expression can read as `functionName`. */
  searchFunctionName?: string;
}

const APPOINTMENTS = 'target.appointmentList';

/**
 * Returns a function that compares tasks by an expression. If the expression is invalid or throws, the tasks keep their
 * order.
 */
function compareByExpression(text: string, inputs: Record<string, unknown>): Compare<Task> {
  try {
    const compare = compileExpression(text, [...Object.keys(inputs), 'itemA', 'itemB']);
    const values = Object.values(inputs);
    return (a, b) => {
      try {
        return Number(compare(...values, a, b)) || 0;
      } catch {
        return 0;
      }
    };
  } catch {
    return () => 0;
  }
}

const isTime = (value: unknown): boolean => moment.isMoment(value) && value.isValid();

/**
 * Returns a function that compares tasks by their values at the path. The type of the first value determines how the
 * values are compared. Returns undefined if this type cannot be compared.
 */
function compareByValue(
  tasks: readonly Task[],
  path: string,
  isAscending: boolean,
): Compare<Task> | undefined {
  const values = new Map(tasks.map((task) => [task, getObjectValue(task, path)]));
  const sample = Array.from(values.values()).find((value) => value != null);
  const direction = isAscending ? 1 : -1;
  const compareAs =
    <Key>(toKey: (value: unknown) => Key, compare: Compare<Key>): Compare<Task> =>
    (a, b) =>
      compare(toKey(values.get(a)), toKey(values.get(b)));
  if (typeof sample === 'number')
    return compareAs(
      (value) => Number(value) || 0,
      (a, b) => direction * (a - b),
    );
  if (typeof sample === 'string') {
    const { compare } = new Intl.Collator();
    return compareAs(
      (value) => String(value ?? ''),
      (a, b) => direction * compare(a, b),
    );
  }
  if (!moment.isMoment(sample)) return undefined;
  return compareAs(
    (value) => (isTime(value) ? Number(value) : undefined),
    // Tasks without a time come last in both directions.
    (a, b) => (a === undefined || b === undefined ? compareTimes(b, a) : direction * (a - b)),
  );
}

function compareByAppointment(stops: readonly Transaction[], isAscending: boolean): Compare<Transaction> {
  const times = new Map(stops.map((stop) => [stop, appointmentTimeOfStop(stop)]));
  return isAscending
    ? (a, b) => compareTimes(times.get(b), times.get(a))
    : (a, b) => compareTimes(times.get(a), times.get(b));
}

/** Sorts the tasks of a set. The driver sees them in this order. */
export const sorting = {
  setSortCriterias(
    sortLevel: string,
    searchCriteriaLevel: string,
    searchFunction?: string | null,
    searchCriteria?: string,
    proSortCriteria?: string | null,
    ascending?: boolean,
    sortSubLevel?: boolean,
    searchFunctionName?: string,
  ): void {
    this.sortCriterias = {
      sortLevel,
      searchCriteriaLevel,
      searchFunction,
      searchCriteria,
      proSortCriteria,
      ascending,
      sortSubLevel,
      searchFunctionName,
    };
  },

  /** Sorts the set by `sortCriterias`. Returns whether any list was sorted. */
  sort(): boolean {
    const { sortLevel, proSortCriteria } = this.sortCriterias ?? {};
    if (!isLevel(sortLevel) || this[sortLevel].peek().length === 0) return false;
    const isLevelSorted = this._sortLevel(sortLevel);
    const areToursSorted = !!proSortCriteria && this._sortByValue('pro', proSortCriteria, {});
    const isSorted = isLevelSorted || areToursSorted;
    if (isSorted && sortLevel === 'tra') this._followStops();
    return isSorted;
  },

  /** Sorts containers, and the stops in them, in the order that the stops have in the set. */
  sortTraMatchCon(containers: MatchContainers): void {
    const compare = this._compareStops();
    let isChanged = false;
    for (const match of containers.peek()) isChanged = sortInPlace(match, compare) || isChanged;
    sortObserved(containers, (a, b) => (a[0] && b[0] ? compare(a[0], b[0]) : 0), isChanged);
  },

  sortTraGroups(): void {
    const compare = this._compareStops();
    for (const { tra, traMatchCon } of this.traGroups.peek()) {
      sortObserved(tra, compare);
      this.sortTraMatchCon(traMatchCon);
    }
    sortObserved(this.traGroups, (a, b) => compare(a.tra.peek()[0], b.tra.peek()[0]));
  },

  _sortLevel(level: TaskLevel): boolean {
    const { searchCriteriaLevel, searchCriteria = '', searchFunctionName, ascending } = this.sortCriterias!;
    if (level === searchCriteriaLevel)
      return this._sortByValue(level, searchCriteria, { functionName: searchFunctionName });
    if (level !== 'tra' || searchCriteriaLevel !== 'job' || searchCriteria !== APPOINTMENTS) return false;
    sortObserved(this.transaction, compareByAppointment(this.transaction.peek(), !!ascending));
    return true;
  },

  /** @param inputs further values for the expression, besides the two tasks */
  _sortByValue(level: TaskLevel, path: string, inputs: Record<string, unknown>): boolean {
    const { searchFunction, ascending } = this.sortCriterias!;
    const list = this[level] as ObservableArray;
    const compare = searchFunction
      ? compareByExpression(searchFunction, inputs)
      : compareByValue(list.peek(), path, !!ascending);
    if (compare) sortObserved(list, compare);
    return !!compare;
  },

  _followStops(): void {
    this.sortTraMatchCon(this.traMatchCon);
    if (this.sortCriterias?.sortSubLevel) {
      const compare = this._compareStops();
      sortObserved(this.job, (a, b) => compare(a.transaction.peek()[0], b.transaction.peek()[0]));
    }
    for (const { traMatchCon } of this.process.peek()) this.sortTraMatchCon(traMatchCon);
    this.sortTraGroups();
  },

  /** Compares stops by their order in the set. Stops that are not in the set come first. */
  _compareStops(): Compare<Transaction | undefined> {
    const places = new Map(Array.from(this.transaction.peek(), (stop, index) => [stop, index]));
    const placeOf = (stop: Transaction | undefined) => (stop && places.get(stop)) ?? -1;
    return (a, b) => placeOf(a) - placeOf(b);
  },
} satisfies ThisType<GroupageSet>;
