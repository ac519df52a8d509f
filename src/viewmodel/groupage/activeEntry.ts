import { listOf } from '../../core/oneOrMore';
import type { TaskId } from '../../model/data/task/baseTask';
import { Job } from '../../model/data/task/job';
import { Unit } from '../../model/data/task/unit';
import { isLevel } from '../../model/utils/groupage';
import type { GroupageVm } from '../groupageVm';
import { entriesOfLevel, taskOf } from './entriesOfLevel';
import type { Entry } from './findSuccessor';

/** The entry that the driver works on, and functions that choose the first, next or previous one. */
export const activeEntry = {
  setActiveEntry(entry?: Entry | null): true {
    const previous = this.activeData.peek();
    if (previous?.meta) {
      previous.meta.active(false);
      this.prevActiveData(previous);
    }
    entry?.meta?.active(true);
    const task = taskOf(entry);
    if (task && Unit.isUnit(task)) this._unfoldAbove(task);
    this.activeData(entry ?? undefined);
    return true;
  },

  /** Unfolds the entries above a package, so that it is visible. */
  _unfoldAbove(unit: Unit): void {
    const master = this.data.peek().getMasterOfUnit(unit);
    master?.meta?.extended(true);
    if (!master?.refId) for (const { meta } of unit.job.peek()) meta?.extended(true);
  },

  /** Activates the first of these entries that the module has. Returns whether there is one. */
  setActiveEntryById(ids: TaskId | readonly TaskId[], level: string): boolean {
    const held = isLevel(level) ? this.data().getIdMap()[level] : {};
    const id = listOf(ids).find((each) => held[each]);
    return id !== undefined && this.setActiveEntry(held[id]);
  },

  activateFirstEntry(level: string): boolean {
    return this._activateAt(level, 0);
  },

  activateNextEntry(level: string): boolean {
    return !!this.activeData() && this._activateAt(level, this._getActiveIndex(level) + 1);
  },

  stepOneEntryUp(level: string): boolean {
    return !!this.activeData() && this._activateAt(level, this._getActiveIndex(level) - 1);
  },

  stepOneEntryDown(level: string): boolean {
    return this._activateAt(level, this._getActiveIndex(level) + 1);
  },

  isStepUpPossible(level: string): boolean {
    return this._getActiveIndex(level) > 0;
  },

  isStepDownPossible(level: string): boolean {
    return this._getActiveIndex(level) + 1 < entriesOfLevel(this.data(), level).length;
  },

  /** Returns the index of the active entry in the list, or -1 if it is not there. */
  _getActiveIndex(level: string): number {
    return entriesOfLevel(this.data(), level).indexOf(this.activeData()!);
  },

  _activateAt(level: string, index: number): boolean {
    const entry = entriesOfLevel(this.data(), level)[index];
    return !!entry && this.setActiveEntry(entry);
  },

  /** Returns the active consignment, or the consignment of the active package. */
  getActiveJob(): Job | undefined {
    const task = taskOf(this.activeData());
    if (!task) return undefined;
    if (Unit.isUnit(task)) return task.job()[0];
    return Job.isJob(task) ? task : undefined;
  },

  getSelectedIds(): readonly TaskId[] {
    return this.getActiveIds();
  },

  /**
   * Returns a list with the id of the active entry. If this is several stops that are shown as one, the list contains
   * all their ids.
   */
  getActiveIds(): readonly TaskId[] {
    return listOf<TaskId>(this.activeData()?.getId() ?? []);
  },
} satisfies ThisType<GroupageVm>;
