import { runWithoutPauses } from '../../../core/inSlices';
import { getParentLevel } from '../../utils/groupage';
import type { BaseTask, TaskId } from '../task/baseTask';
import { taskLevels } from '../taskLevel';
import type { GroupageSet } from './groupageSet';
import type { ParentLevel, Task } from './taskTypes';

/** Changes the ids of tasks in a set, including those in their relations. */
export const idChanges = {
  changeItemId(task: BaseTask, newId: TaskId): void {
    const [level, oldId] = [task.getLevel(), task.getId()];
    if (newId === oldId) return;
    const held = this._idMap[level] as unknown as Record<string, BaseTask>;
    // Another task may already use the old id, and must still be found by it.
    if (held[oldId] === task) delete held[oldId];
    task._id = newId;
    held[newId] = task;
    for (const relation of task.childRelation ?? [])
      this._relations[level as ParentLevel].rename(relation, '_parentId', newId);
    for (const relation of task.parentRelation ?? [])
      this._relations[getParentLevel(level) as ParentLevel].rename(relation, '_childId', newId);
  },

  /**
   * Uses another property as the id of all tasks. If several tasks have the same value, the id only finds the last of
   * them, but all of them stay in the set.
   */
  changeAllIds(property: 'taskRefId' | 'hostTaskRefId'): void {
    runWithoutPauses(this._changeIdsInSteps(property));
  },

  *_changeIdsInSteps(property: 'taskRefId' | 'hostTaskRefId'): Generator<boolean> {
    let isChanged = false;
    for (const level of taskLevels) {
      const tasks: readonly Task[] = this[level].peek();
      if (tasks.every((task) => task._id === task[property])) continue;
      isChanged = true;
      const held: Record<string, Task> = Object.create(null);
      for (const task of tasks) {
        const id = task[property];
        task._id = id;
        held[id] = task;
        for (const relation of task.childRelation ?? []) relation._parentId = id;
        for (const relation of task.parentRelation ?? []) relation._childId = id;
      }
      Object.assign(this._idMap, { [level]: held });
      yield true;
    }
    if (!isChanged) return;
    for (const relations of Object.values(this._relations)) {
      relations.rebuildIndexes();
      yield true;
    }
  },
} satisfies ThisType<GroupageSet>;
