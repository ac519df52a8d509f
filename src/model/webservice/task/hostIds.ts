import type { HostRecord } from '../../../core/objectSerializer';
import type { GroupageSet } from '../../data/groupage/groupageSet';
import { taskLevels } from '../../data/taskLevel';
import { type HostElement, hostListOf } from '../requests/newTasks';

/** Returns the value that the queue keeps under the name. */
export type ReadValue = (name: string) => unknown;

/**
 * Prefixes of the names under which the queue keeps the back-end's ids of a task. The id of the task on the device
 * follows.
 */
const prefixes = { taskRefId: 'taskRefId.', refId: 'refId.', taskGroupId: 'taskGroupId.' };

/** Prefix of the names that mark tasks which the back-end has refused to add. */
const REFUSED = 'refusedTask.';

const allPrefixes = [...Object.values(prefixes), REFUSED];

export const hostIdKeys = (taskRefId: string): string[] => allPrefixes.map((prefix) => prefix + taskRefId);

export const isHostIdKey = (name: string): boolean => allPrefixes.some((prefix) => name.startsWith(prefix));

export const refusedTaskMarks = (taskRefIds: readonly string[]): Record<string, true> => {
  const marks: Record<string, true> = {};
  for (const taskRefId of taskRefIds) marks[REFUSED + taskRefId] = true;
  return marks;
};

/** Whether the back-end has refused to add the task. It would refuse every request that contains this task. */
export const isRefused = (taskRefId: unknown, read: ReadValue): boolean =>
  !!read(REFUSED + taskRefId) && !read(prefixes.taskRefId + taskRefId);

/**
 * Returns the back-end's id of a task.
 *
 * @param known returned if the queue keeps no id; mostly the id on the device
 */
export const hostTaskId = (taskRefId: unknown, read: ReadValue, known = taskRefId): unknown =>
  read(prefixes.taskRefId + taskRefId) ?? known;

/** Returns the back-end's reference id of a task, or `refId` if the queue keeps none. */
export const hostRefId = (taskRefId: unknown, refId: unknown, read: ReadValue): unknown =>
  read(prefixes.refId + taskRefId) ?? refId;

/**
 * Returns the back-end's ids in an answer, by the names under which the queue keeps them.
 *
 * @param set the tasks of the answer, whose `getId` still returns the ids on the device
 */
export function listHostIds(set: GroupageSet): Record<string, string> {
  const ids: Record<string, string> = {};
  set.forEachItem((task) => {
    for (const member of Object.keys(prefixes) as (keyof typeof prefixes)[])
      if (task[member]) ids[prefixes[member] + task.getId()] = task[member];
  });
  return ids;
}

export const elementLists: readonly string[] = taskLevels.map(hostListOf);

export const elementsOf = <Element>(lists: object): Element[] =>
  ([] as Element[]).concat(...elementLists.map((name) => (lists as Record<string, Element[]>)[name] ?? []));

/** Returns a copy of the lists with changed elements. The stored request itself must not change. */
export function changeElements<Lists extends object, Element>(
  lists: Lists,
  change: (element: Element) => object,
): Lists {
  const changed = { ...lists } as Record<string, Element[] | object[]>;
  for (const name of elementLists)
    if (changed[name]) changed[name] = (changed[name] as Element[]).map(change);
  return changed as Lists;
}

/**
 * Inserts ids that the back-end has given since the request was stored. New tasks have no such ids yet, but they may be
 * added to tasks that have got them meanwhile.
 */
export const withHostIds =
  (read: ReadValue) =>
  (element: HostElement & HostRecord): HostElement => ({
    ...element,
    ...(element.TaskId && { TaskId: hostTaskId(element.MappingId, read, element.TaskId) as string }),
    ...(element.RefId ? { RefId: hostRefId(element.MappingId, element.RefId, read) } : {}),
  });
