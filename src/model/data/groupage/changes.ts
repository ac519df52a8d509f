import { isLevel } from '../../utils/groupage';
import type { GroupageSet } from './groupageSet';
import { type ChangedMap, type IdMap, makeIdMap, type Task } from './taskTypes';

/** Passes changed statuses from the set in which the driver works to the copies of the same tasks in other sets. */
export const changes = {
  isChanged(): boolean {
    let isChanged = false;
    this.forEachItem((task) => {
      isChanged = task.changed;
      return isChanged;
    });
    return isChanged;
  },

  /**
   * Returns the changed tasks.
   *
   * @param reset marks them as unchanged
   */
  getChangedIdMap(reset = false): IdMap {
    const changed = makeIdMap();
    this.forEachItem((task, level) => {
      if (!task.changed) return;
      (changed[level] as Record<string, Task>)[task.getId()] = task;
      if (reset) task.changed = false;
    });
    if (reset && this.changedTransactionQueue.length > 0) this._recheckChangesLater();
    return changed;
  },

  resetChanged(): void {
    this.forEachItem((task) => {
      task.changed = false;
    });
  },

  /** Copies the current statuses to the tasks of this set that have the same ids. */
  cloneChanges(changed: ChangedMap): void {
    for (const level of Object.keys(changed).filter(isLevel)) {
      const held = this._idMap[level] as Record<string, Task | undefined>;
      for (const [id, task] of Object.entries(changed[level] ?? {}))
        if (task) held[id]?.cloneChanges(task as never);
    }
  },
} satisfies ThisType<GroupageSet>;
