import { listOf } from '../../core/oneOrMore';
import type { TaskId } from '../../model/data/task/baseTask';
import { Job } from '../../model/data/task/job';
import { Unit } from '../../model/data/task/unit';
import { isLevel } from '../../model/utils/groupage';
import type { GroupageVm } from '../groupageVm';
import { entriesOfLevel, taskOf } from './entriesOfLevel';
import type { Entry } from './findSuccessor';

/** What the driver works on, and how he goes through a list. */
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

  /** So that the package is seen. */
  _unfoldAbove(unit: Unit): void {
    const master = this.data.peek().getMasterOfUnit(unit);
    master?.meta?.extended(true);
    if (!master?.refId) for (const { meta } of unit.job.peek()) meta?.extended(true);
  },

  /** Takes the first id that is there. */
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

  /** -1 when it is not in the list, or nothing is active. */
  _getActiveIndex(level: string): number {
    return entriesOfLevel(this.data(), level).indexOf(this.activeData()!);
  },

  _activateAt(level: string, index: number): boolean {
    const entry = entriesOfLevel(this.data(), level)[index];
    return !!entry && this.setActiveEntry(entry);
  },

  /** The consignment, also when one of its packages is active. */
  getActiveJob(): Job | undefined {
    const task = taskOf(this.activeData());
    if (!task) return undefined;
    if (Unit.isUnit(task)) return task.job()[0];
    return Job.isJob(task) ? task : undefined;
  },

  getSelectedIds(): readonly TaskId[] {
    return this.getActiveIds();
  },

  /** Stops that are shown as one have an id each. */
  getActiveIds(): readonly TaskId[] {
    return listOf<TaskId>(this.activeData()?.getId() ?? []);
  },
} satisfies ThisType<GroupageVm>;
