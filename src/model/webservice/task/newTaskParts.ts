import type { HostElement, HostTasks } from '../requests/newTasks';
import { chooseElements, splitList } from './divideRequest';
import { changeElements, elementLists, elementsOf } from './hostIds';

/**
 * Connects a task with its parent. Both are named by their ids within the request, which are usually their ids on the
 * device (`taskRefId`).
 */
interface Link {
  Parent: { MappingId: string };
  Child: { MappingId: string };
}

const linksOf = (tasks: HostTasks) => tasks.MappingElementList as unknown as Link[];

export const listNewIds = (tasks: HostTasks): string[] =>
  elementsOf<HostElement>(tasks)
    .filter(({ TaskId }) => TaskId === null)
    .map(({ MappingId }) => MappingId);

/** Returns the ids of these tasks and of all tasks that are added below them. */
export function withDescendants(tasks: HostTasks, ids: readonly string[]): Set<string> {
  const found = new Set(ids);
  for (let count = 0; count < found.size; ) {
    count = found.size;
    for (const { Parent, Child } of linksOf(tasks))
      if (found.has(Parent.MappingId)) found.add(Child.MappingId);
  }
  return found;
}

/**
 * Returns a request that adds only these tasks. Their parents are included as known tasks, not as new ones, because
 * another request adds them before.
 */
export function pickNewTasks(tasks: HostTasks, ids: ReadonlySet<string>): HostTasks {
  const links = linksOf(tasks).filter(({ Child }) => ids.has(Child.MappingId));
  const parents = new Set(links.map(({ Parent }) => Parent.MappingId));
  const chosen = chooseElements(
    tasks,
    elementLists,
    ({ MappingId }: HostElement) => ids.has(MappingId) || parents.has(MappingId),
  );
  const picked = changeElements(chosen, (element: HostElement) => {
    const { MappingId, TaskId } = element;
    return TaskId === null && !ids.has(MappingId) ? { MappingId, TaskId: MappingId } : element;
  });
  return { ...picked, MappingElementList: links as never };
}

/**
 * Divides new tasks among several requests, none of which adds a task before its parent. A single task is not divided.
 */
export function divideNewTasks(tasks: HostTasks): HostTasks[] {
  const newIds = new Set(listNewIds(tasks));
  const parentOf = new Map(linksOf(tasks).map(({ Parent, Child }) => [Child.MappingId, Parent.MappingId]));
  const roots = [...newIds].filter((id) => !newIds.has(parentOf.get(id) ?? ''));
  if (roots.length > 1)
    return splitList(roots).map((part) => pickNewTasks(tasks, withDescendants(tasks, part)));
  const others = [...newIds].filter((id) => !roots.includes(id));
  return [new Set(roots), ...(others.length > 0 ? [new Set(others)] : [])].map((ids) =>
    pickNewTasks(tasks, ids),
  );
}
