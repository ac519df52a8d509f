import type { GroupageSet } from '../../data/groupage/groupageSet';
import type { Task } from '../../data/groupage/taskTypes';
import { forLevels, type TaskLevel, taskLevels } from '../../data/taskLevel';
import type { GroupageCache } from '../../tourData/groupageCache';
import { requestOf } from './groupageDataRequestMeta';
import type { MergeRules } from './mergeRules';

/** The ids of replaced tasks, by the ids of the new tasks that replace them. */
type Replacements = Record<TaskLevel, Map<string, string>>;

/** @param news the new tasks of the answer, by level */
export function findReplacements(
  news: Record<TaskLevel, readonly Task[]>,
  cache: GroupageCache,
  { replace }: MergeRules,
): Replacements {
  return forLevels((level) => {
    const found = new Map<string, string>();
    const rule = replace[level];
    if (!rule || news[level].length === 0) return found;
    const held: readonly Task[] = cache.getData([level], level)[level]();
    const known = new Set(held.map(({ hostTaskRefId }) => hostTaskRefId));
    const groups = new Set(held.filter(({ toTime }) => !toTime).map(({ taskGroupId }) => taskGroupId));
    for (const task of news[level]) {
      if (known.has(task.taskRefId) || (task.taskGroupId && groups.has(task.taskGroupId))) continue;
      const replaced: Task | null | undefined = rule(task, held);
      if (replaced) found.set(task.taskRefId, replaced.taskRefId);
    }
    return found;
  });
}

/** Sets `meta.replaced` of new tasks to the tasks that they replace. */
export function noteReplacements(set: GroupageSet, replacements: Replacements): void {
  for (const level of taskLevels) {
    if (replacements[level].size === 0) continue;
    const tasks: readonly Task[] = set[level]();
    for (const task of tasks) {
      const id = requestOf(task).isLocallyUnkown && replacements[level].get(task.taskRefId);
      if (id) task.meta.replaced = tasks.find(({ taskRefId }) => taskRefId === id);
    }
  }
}
