import type { HostRecord } from '../../../core/objectSerializer';
import type { GroupageSet } from '../../data/groupage/groupageSet';
import { taskLevels } from '../../data/taskLevel';
import { type HostElement, hostListOf } from '../requests/newTasks';

/** Gives a value that the queue keeps under the name. */
export type ReadValue = (name: string) => unknown;

/** Under these names, followed by the id of a task on the device, the queue keeps those that the back-end has given it. */
const prefixes = { taskRefId: 'taskRefId.', refId: 'refId.', taskGroupId: 'taskGroupId.' };

export const namesOfIds = (taskRefId: string): string[] =>
  Object.values(prefixes).map((prefix) => prefix + taskRefId);

export const isNameOfId = (name: string): boolean =>
  Object.values(prefixes).some((prefix) => name.startsWith(prefix));

/** Those that stay unknown are as they were on the device. */
export const hostTaskId = (taskRefId: unknown, read: ReadValue): unknown =>
  read(prefixes.taskRefId + taskRefId) ?? taskRefId;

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

/** The same lists with other elements; those that were stored stay as they are. */
export function changeElements<Lists extends object, Element>(
  lists: Lists,
  change: (element: Element) => object,
): Lists {
  const changed = { ...lists } as Record<string, Element[] | object[]>;
  for (const name of taskLevels.map(hostListOf))
    if (changed[name]) changed[name] = (changed[name] as Element[]).map(change);
  return changed as Lists;
}

export const countElements = (lists: object): number =>
  taskLevels
    .map((level) => (lists as Record<string, unknown[] | undefined>)[hostListOf(level)]?.length ?? 0)
    .reduce((sum, length) => sum + length);

/** New tasks have no id at the back-end yet. Those to which they are added may have got theirs meanwhile. */
export const withHostIds =
  (read: ReadValue) =>
  (element: HostElement & HostRecord): HostElement => ({
    ...element,
    ...(element.TaskId && { TaskId: hostTaskId(element.MappingId, read) as string }),
    ...(element.RefId ? { RefId: hostRefId(element.MappingId, element.RefId, read) } : {}),
  });
