/*
 * Looks up tasks by barcode or filter, either in the data that the module holds or, through the
 * model, in stored data. The search in the module's data tries labels first and customer
 * references last. The searches in stored data all end in `_findStored`, which turns a set without
 * tasks into undefined, so callers need to test only for that.
 */
import type { OneOrMore } from '../../core/oneOrMore';
import type { GroupageSet } from '../../model/data/groupage/groupageSet';
import type { TaskCollection } from '../../model/data/groupage/taskCollection';
import type { Task } from '../../model/data/groupage/taskTypes';
import { isInitialized } from '../../model/data/lazy';
import type { JobStatus } from '../../model/data/status/jobStatus';
import type { TaskLevel } from '../../model/data/taskLevel';
import type { TaskFilter } from '../../model/tourData/groupageCache/filter';
import type { GroupageVm } from '../groupageVm';

type Found = GroupageSet | undefined;

/**
 * A task whose reference list is not initialized counts as no match, and the list is not read.
 */
const hasReference = (task: Task, id: string): boolean =>
  isInitialized(task.target, 'customerRefList') &&
  (task.target as JobStatus).customerRefList.some(({ customerRefId }) => customerRefId === id);

/** Finds tasks by scanned codes, in the module's data or in all stored tours. */
export const barcodes = {
  findBarcodeInData(barcode: string, level: string): TaskCollection<Task> | undefined {
    if (!barcode) return undefined;
    // Gives undefined instead of an empty collection, because `??` below moves on to the next
    // search only then.
    const find = (test: (task: Task) => boolean) => {
      const found = this.data().getDataForLevel(level).filter(test) as TaskCollection<Task>;
      return found.length > 0 ? found : undefined;
    };
    const searchesZel3 = this.mdSettings.getSettings('core.groupage.searchZel3ForScannedBarcode');
    const found =
      find(({ target }) => target.refIdLabel === barcode) ??
      (searchesZel3 ? find(({ target }) => target.zel3RefIdLabel === barcode) : undefined);
    if (found) return found;
    const referring = find((task) => hasReference(task, barcode));
    const target = referring?.firstItem?.target as JobStatus | undefined;
    // The first match decides for the whole collection: unless its CUSTOMNO reference includes the
    // barcode, none of the matches is returned.
    return target?.getCustomerRefId('CUSTOMNO', true).includes(barcode) ? referring : undefined;
  },

  async findBarcodeInDatabase(barcode: string, level: TaskLevel, levels: readonly string[]): Promise<Found> {
    return barcode ? this._findStored(level, levels, { barcode }) : undefined;
  },

  /** @param isSynchronous returns the set itself, not a promise */
  findBarcodeInDatabaseByCheckpoint(
    checkpoint: OneOrMore<string>,
    barcode: OneOrMore<string>,
    level: TaskLevel,
    levels: readonly string[],
    isSynchronous?: boolean,
  ): Found | Promise<Found> {
    // The length check covers both an empty string and an empty list.
    const found = barcode?.length ? this._findStored(level, levels, { barcode, checkpoint }) : undefined;
    // The search has already run here in both modes, so an error from it is thrown directly and
    // not as a rejected promise.
    return isSynchronous ? found : Promise.resolve(found);
  },

  async findDataInDatabaseByFilter(
    filter: TaskFilter | null | undefined,
    level: TaskLevel,
    levels: readonly string[],
  ): Promise<Found> {
    return filter ? this._findStored(level, levels, filter) : undefined;
  },

  _findStored(level: TaskLevel, levels: readonly string[], filter: TaskFilter): Found {
    const set = this.model.getGroupageDataForFilter(level, levels, filter);
    // Only the tasks of `levels` count, so an empty list of levels gives undefined.
    return levels.some((name) => set.getDataForLevel(name).length > 0) ? set : undefined;
  },
} satisfies ThisType<GroupageVm>;
