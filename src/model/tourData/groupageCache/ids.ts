import type { GroupageSet } from '../../data/groupage/groupageSet';
import type { Task } from '../../data/groupage/taskTypes';
import { forLevels, type TaskLevel, taskLevels } from '../../data/taskLevel';
import type { GroupageCache } from '../groupageCache';

/** Sets the ids that tasks only get later from the database and the back-end. */
export const ids = {
  updateDbIds(set: GroupageSet): void {
    set.changeAllIds('taskRefId');
    set.forEachItem(({ dbTaskId, taskRefId }, level) => {
      if (!dbTaskId) return;
      for (const task of this._findCopies(level, taskRefId)) {
        task.dbInserted = true;
        for (const row of [task, task.currentStatus, task.target]) row.dbTaskId = dbTaskId;
      }
    });
  },

  /**
   * @param set the tasks with their ids from the back-end. The set finds them by the ids that the device has given
   * them.
   */
  updateHostTaskIds(set: GroupageSet): void {
    for (const level of taskLevels) {
      for (const [id, update] of Object.entries<Task>(set.getIdMap()[level])) {
        const { refId, hostTaskRefId, taskGroupId } = update;
        for (const task of this._findCopies(level, id))
          Object.assign(task, { refId, hostTaskRefId, taskGroupId });
      }
    }
  },

  /** @param groups the group ids of tasks; `taskRefId` is the back-end's id of the task here */
  addTaskGroupIds(
    groups: Partial<Record<TaskLevel, readonly { taskRefId: string; taskGroupId: string }[] | null>>,
  ): void {
    for (const level of taskLevels) {
      const byTask = new Map((groups[level] ?? []).map((entry) => [entry.taskRefId, entry.taskGroupId]));
      for (const task of byTask.size > 0 ? this._data[level].peek() : [])
        if (task.hostTaskRefId) task.taskGroupId = byTask.get(task.hostTaskRefId) ?? task.taskGroupId;
    }
  },

  /** Returns the back-end's ids of the tasks whose group is unknown, or null if there are none. */
  getTaskRefIdListWithoutTaskGroupIds(): Record<TaskLevel, string[]> | null {
    const found = forLevels((): string[] => []);
    this._data.forEachItem(({ hostTaskRefId, taskGroupId }, level) => {
      if (hostTaskRefId && !taskGroupId) found[level].push(hostTaskRefId);
    });
    return taskLevels.some((level) => found[level].length > 0) ? found : null;
  },
} satisfies ThisType<GroupageCache>;
