import { getObjectValue } from '../../core/objectPath';
import type { GroupageSet } from '../../model/data/groupage/groupageSet';
import type { Task } from '../../model/data/groupage/taskTypes';
import { TransactionMatch } from '../../model/data/groupage/transactionMatch';
import type { Process } from '../../model/data/task/process';
import { gather } from '../../model/data/task/relatives';
import { taskLevels } from '../../model/data/taskLevel';
import type { TaskFilter } from '../../model/tourData/groupageCache/filter';
import type { GroupageVm } from '../groupageVm';
import { entriesOfLevel } from './entriesOfLevel';
import type { Entry } from './findSuccessor';

/** Returns the tasks of the entries. Stops that are shown as one are returned one by one. */
const tasksOf = (entries: readonly Entry[]): Task[] =>
  gather<Entry, Task, Task[]>([], entries, (entry) =>
    TransactionMatch.isTransactionMatch(entry) ? entry : [entry],
  );

/** Sorts, searches and checks the lists of the module. */
export const lists = {
  /** Sets the sort order of the module's data, including data that it gets later. */
  setDataSetSortCriterias(...criteria: Parameters<GroupageSet['setSortCriterias']>): true {
    const set = this.data.peek();
    set.setSortCriterias(...criteria);
    this._sortCriterias = set.sortCriterias;
    return true;
  },

  sortDataSet(): boolean {
    const set = this.data.peek();
    if (!this._sortCriterias) return false;
    set.sortCriterias = this._sortCriterias;
    return set.sort();
  },

  /**
   * Returns the stored stops that match the filter, with all tasks above and below them. Customer and label are
   * compared with the stops of the module.
   */
  async getDataSetForFilter(filter: {
    checkpoint?: string;
    /** If true, the filter only accepts stops at the customers of the module's own stops. */
    stopAddressMatchcode?: boolean;
    refIdLabel?: boolean;
  }): Promise<GroupageSet | undefined> {
    let found: GroupageSet | undefined;
    for (const { target } of this.data().tra()) {
      const wanted: TaskFilter = {
        checkpoint: filter.checkpoint || null,
        stopAddressMatchcode: (filter.stopAddressMatchcode && target.address.matchcode) || null,
        refIdLabel: (filter.refIdLabel && target.refIdLabel) || null,
      };
      if (Object.values(wanted).some(Boolean))
        found = this.model.getGroupageDataForFilter('tra', taskLevels, wanted, found);
    }
    return found?.getItemCount() ? found : undefined;
  },

  /**
   * @param level the name of a list, such as "job". "proTraMatchCon" means the stops of all tours, where stops shown as
   *   one count as one.
   */
  uncheckAllEntries(level: string): true {
    for (const { meta } of this._listEntries(level)) meta?.checked(false);
    return true;
  },

  /** Returns the checked tasks. If `item` is not checked, unchecks all others and returns only this item. */
  getCheckedItems(level: string, item?: Entry | null): Task[] {
    if (item && !item.meta?.checked()) {
      this.uncheckAllEntries(level);
      return tasksOf([item]);
    }
    return tasksOf(this._listEntries(level).filter(({ meta }) => meta?.checked()));
  },

  _listEntries(level: string): readonly Entry[] {
    const set = this.data();
    if (level !== 'proTraMatchCon') return entriesOfLevel(set, level);
    return gather<Process, Entry, Entry[]>([], set.pro(), (tour) => tour.traMatchCon());
  },

  /**
   * Whether a task has this value. Tasks without any value at the path are ignored.
   *
   * @param path the path from the task to the value
   * @param all whether all tasks must have it, not just one
   */
  compareTaskValueForDataSet(path: string, value: unknown, level: string, all?: boolean): boolean {
    const tasks = this.data().getDataForLevel(level);
    if (tasks.length === 0) return false;
    const values = Array.from(tasks, (task) => getObjectValue(task, path)).filter((each) => each != null);
    return all ? values.every((each) => each === value) : values.includes(value);
  },
} satisfies ThisType<GroupageVm>;
