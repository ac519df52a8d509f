import { isLevel } from '../../utils/groupage';
import type { GroupageSet } from './groupageSet';
import { type ChangedMap, type IdMap, makeIdMap, type Task } from './tasks';

/** How a changed status gets from the set in which the driver set it to other copies of the task. */
export const changes = {
  isChanged(): boolean {
    let isChanged = false;
    this.forEachItem((task) => {
      isChanged = task.changed;
      return isChanged;
    });
    return isChanged;
  },

  /** @param reset the tasks no longer count as changed */
  getChangedIdMap(reset = false): IdMap {
    const changed = makeIdMap();
    this.forEachItem((task, level) => {
      if (!task.changed) return;
      (changed[level] as Record<string, Task>)[task.getId()] = task;
      if (reset) task.changed = false;
    });
    if (reset && this.changedTransactionQueue.length > 0) this._lookAtChangesLater();
    return changed;
  },

  resetChanged(): void {
    this.forEachItem((task) => {
      task.changed = false;
    });
  },

  /** The tasks of this set take over the current statuses of those with the same ids. */
  cloneChanges(changed: ChangedMap): void {
    for (const level of Object.keys(changed).filter(isLevel)) {
      const held = this._idMap[level] as Record<string, Task | undefined>;
      for (const [id, task] of Object.entries(changed[level] ?? {}))
        if (task) held[id]?.cloneChanges(task as never);
    }
  },
} satisfies ThisType<GroupageSet>;
