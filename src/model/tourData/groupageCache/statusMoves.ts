import { makeIdMap, type Task } from '../../data/groupage/taskTypes';
import type { Processing } from '../../data/task/processing';
import { forLevels, type TaskLevel } from '../../data/taskLevel';
import type { GroupageCache } from '../groupageCache';

/** Moves statuses between processings. */
export const statusMoves = {
  /** Remembers the present status of each task. Returns a function that checks whether a task still has this status. */
  noteStatuses(): (task: Task) => boolean {
    const noted = forLevels(() => new Map<string, number>());
    this._data.forEachItem(({ taskRefId, currentStatus }, level) => {
      noted[level].set(taskRefId, currentStatus.dbId);
    });
    return (task) => {
      const level = task.getLevel();
      const held: Task | undefined = this._data.getIdMap()[level][task.taskRefId];
      return !held || held.currentStatus.dbId === noted[level].get(task.taskRefId);
    };
  },

  moveProcessingStatus(fromPrcId: number, toPrcId: number): void {
    this._moveStatuses(() => fromPrcId, toPrcId);
  },

  /**
   * Assigns tasks that the back-end does not know yet to the processing that reports on them, so that a task is sent
   * together with its status. Tasks that an online scan has left in memory are not included.
   */
  moveNewTasks(processing: Processing): void {
    for (const { target, hostTaskRefId, dbInserted } of this._findTasks(this.findWorked([processing])))
      if (target.value === 'REG' && !hostTaskRefId && dbInserted) target.dbProcessingId = processing.prcId;
  },

  /** @param from the present processings of the tasks, by `taskRefId` */
  continueProcessing(from: Partial<Record<TaskLevel, Record<string, number> | null>>, toPrcId: number): void {
    this._moveStatuses((task) => from[task.getLevel()]?.[task.taskRefId], toPrcId);
  },

  _moveStatuses(getSource: (task: Task) => number | undefined, toPrcId: number): void {
    const changed = makeIdMap();
    this._data.forEachItem((task, level) => {
      const source = getSource(task);
      if (source === undefined) return;
      const { currentStatus, target } = task;
      if (currentStatus.dbProcessingId === source) {
        currentStatus.dbProcessingId = toPrcId;
        (changed[level] as Record<string, Task>)[task.taskRefId] = task;
      }
      if (target.dbProcessingId === source) target.dbProcessingId = toPrcId;
    });
    this.cloneChanges(changed);
  },
} satisfies ThisType<GroupageCache>;
