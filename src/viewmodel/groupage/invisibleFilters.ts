import { startLongInterval } from '../../core/longTimer';
import type { RemovalCheck } from '../../model/data/groupage/groupageSet';
import { gather } from '../../model/data/task/relatives';
import { type TaskLevel, taskLevels } from '../../model/data/taskLevel';
import type { GroupageVm } from '../groupageVm';

const MINUTE = 60_000;

interface InvisibleFilter extends RemovalCheck {
  /** Whether the driver can see that something is hidden. */
  isIndicated?: boolean;
}

/**
 * Filters that remove tasks from the module's data: at once, and again at intervals, because tasks can become invisible
 * with time.
 */
export const invisibleFilters = {
  /**
   * @param func returns true for the tasks to hide
   * @param period minutes after which all filters are applied again
   */
  setInvisibleFilter(
    level: TaskLevel,
    func: RemovalCheck['func'],
    params?: unknown,
    period = 0,
    isIndicated = false,
    name = 'default',
  ): true {
    const filter: InvisibleFilter = { func, params, isIndicated };
    this._invisibleFilterFunc[level] = { ...this._invisibleFilterFunc[level], [name]: filter };
    this.reducedVisibilityIndicator(this._listFilters().some((each) => each.isIndicated));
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

  /** Removes a filter, and shows the tasks that it has hidden. */
  clearInvisibleFilter(level: TaskLevel, name = 'default'): void {
    delete this._invisibleFilterFunc[level]?.[name];
    const filters = this._listFilters();
    this.reducedVisibilityIndicator(filters.some(({ isIndicated }) => isIndicated));
    if (filters.length === 0) this._itemInvisibleSupervisionTimer?.cancel();
    this._onDataUpdate(true);
  },

  _listFilters(): InvisibleFilter[] {
    return gather([] as InvisibleFilter[], taskLevels, (level) =>
      Object.values(this._invisibleFilterFunc[level] ?? {}),
    );
  },
} satisfies ThisType<GroupageVm>;
