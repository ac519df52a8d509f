import { startLongInterval } from '../../core/longTimer';
import type { RemovalCheck } from '../../model/data/groupage/groupageSet';
import { gather } from '../../model/data/task/relatives';
import { type TaskLevel, taskLevels } from '../../model/data/taskLevel';
import type { GroupageVm } from '../groupageVm';

const MINUTE = 60_000;

interface InvisibleFilter extends RemovalCheck {
  /** The driver is told that something is hidden. */
  isTold?: boolean;
}

/** Filters take tasks out of the module's data, now and when time has made them invisible. */
export const invisibleFilters = {
  /**
   * @param func gives true for what is to be hidden
   * @param period of the supervision, in minutes
   */
  setInvisibleFilter(
    level: TaskLevel,
    func: RemovalCheck['func'],
    params?: unknown,
    period = 0,
    isTold = false,
    name = 'default',
  ): true {
    const filter: InvisibleFilter = { func, params, isTold };
    this._invisibleFilterFunc[level] = { ...this._invisibleFilterFunc[level], [name]: filter };
    this.reducedVisibilityIndicator(this._listFilters().some((each) => each.isTold));
    this.data.peek().removeInvisibleItems();
    if (period > 0) {
      this._itemInvisibleSupervisionTimer?.cancel();
      this._itemInvisibleSupervisionTimer = startLongInterval(
        () => this.data.peek().removeInvisibleItems(),
        period * MINUTE,
      );
    }
    return true;
  },

  /** What it has hidden comes back. */
  clearInvisibleFilter(level: TaskLevel, name = 'default'): void {
    delete this._invisibleFilterFunc[level]?.[name];
    const filters = this._listFilters();
    this.reducedVisibilityIndicator(filters.some(({ isTold }) => isTold));
    if (filters.length === 0) this._itemInvisibleSupervisionTimer?.cancel();
    this._onDataUpdate(true);
  },

  _listFilters(): InvisibleFilter[] {
    return gather([] as InvisibleFilter[], taskLevels, (level) =>
      Object.values(this._invisibleFilterFunc[level] ?? {}),
    );
  },
} satisfies ThisType<GroupageVm>;
