import type { HostRecord } from '../../../core/objectSerializer';
import type { GroupageSet } from '../../data/groupage/groupageSet';
import { taskLevels } from '../../data/taskLevel';
import { type HostElement, hostListOf } from '../requests/newTasks';

/** Gives a value that the queue keeps under the name. */
export type ReadValue = (name: string) => unknown;

/** Under these names, followed by the id of a task on the device, the queue keeps those that the back-end has given it. */
const prefixes = { taskRefId: 'taskRefId.', refId: 'refId.', taskGroupId: 'taskGroupId.' };

/** And this one marks tasks that the back-end has refused to add. */
const REFUSED = 'refusedTask.';

const allPrefixes = [...Object.values(prefixes), REFUSED];

export const namesOfIds = (taskRefId: string): string[] => allPrefixes.map((prefix) => prefix + taskRefId);

export const isNameOfId = (name: string): boolean => allPrefixes.some((prefix) => name.startsWith(prefix));

export const marksOfRefused = (taskRefIds: readonly string[]): Record<string, true> => {
  const marks: Record<string, true> = {};
  for (const taskRefId of taskRefIds) marks[REFUSED + taskRefId] = true;
  return marks;
};

/** The back-end knows it by no id. A request that names it would be refused as a whole. */
export const isRefused = (taskRefId: unknown, read: ReadValue): boolean =>
  !!read(REFUSED + taskRefId) && !read(prefixes.taskRefId + taskRefId);

/** @param known what stays where the queue knows no other; mostly the id on the device */
export const hostTaskId = (taskRefId: unknown, read: ReadValue, known = taskRefId): unknown =>
  read(prefixes.taskRefId + taskRefId) ?? known;

/** @param taskRefId of the task that has the reference id */
export const hostRefId = (taskRefId: unknown, refId: unknown, read: ReadValue): unknown =>
  read(prefixes.refId + taskRefId) ?? refId;

/** What to keep of an answer. @param set keyed by the ids on the device */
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

/** The same lists with other elements; those that were stored stay as they are. */
export function changeElements<Lists extends object, Element>(
  lists: Lists,
  change: (element: Element) => object,
): Lists {
  const changed = { ...lists } as Record<string, Element[] | object[]>;
  for (const name of elementLists)
    if (changed[name]) changed[name] = (changed[name] as Element[]).map(change);
  return changed as Lists;
}

/** New tasks have no id at the back-end yet. Those to which they are added may have got theirs meanwhile. */
export const withHostIds =
  (read: ReadValue) =>
  (element: HostElement & HostRecord): HostElement => ({
    ...element,
    ...(element.TaskId && { TaskId: hostTaskId(element.MappingId, read, element.TaskId) as string }),
    ...(element.RefId ? { RefId: hostRefId(element.MappingId, element.RefId, read) } : {}),
  });
