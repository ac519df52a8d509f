import { getParentLevel } from '../../utils/groupage';
import type { BaseTask, TaskId } from '../task/baseTask';
import type { GroupageSet } from './groupageSet';
import type { ParentLevel } from './tasks';

/** How the tasks of a set get other ids. Their relations follow. */
export const keys = {
  changeItemId(task: BaseTask, newId: TaskId): void {
    const [level, oldId] = [task.getLevel(), task.getId()];
    if (newId === oldId) return;
    const held = this._idMap[level] as unknown as Record<string, BaseTask>;
    // Another task may have the old key already.
    if (held[oldId] === task) delete held[oldId];
    task._id = newId;
    held[newId] = task;
    for (const relation of task.childRelation ?? [])
      this._relations[level as ParentLevel].rename(relation, '_parentId', newId);
    for (const relation of task.parentRelation ?? [])
      this._relations[getParentLevel(level) as ParentLevel].rename(relation, '_childId', newId);
  },

  /** While several tasks share a value, only the last of them is found by it. The others are still there. */
  changeAllIds(property: 'taskRefId' | 'hostTaskRefId'): void {
    this.forEachItem((task) => this.changeItemId(task, task[property]));
  },
} satisfies ThisType<GroupageSet>;
