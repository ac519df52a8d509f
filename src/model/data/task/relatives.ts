import { type PureComputed, pureComputed } from 'knockout';

const lists = new WeakMap<object, Record<string, PureComputed>>();

/**
 * Returns a list of a task's relatives. The list is made at the first call. After that, it changes whenever a list that
 * `read` uses changes.
 */
export function relatives<List>(task: object, name: string, read: () => List): PureComputed<List> {
  const own = lists.get(task) ?? {};
  lists.set(task, own);
  own[name] ??= pureComputed(read);
  return own[name];
}

/** Adds the relatives of all elements to the list, each once, and returns it. */
export function gather<Element, Relative, List extends Relative[]>(
  list: List,
  elements: readonly Element[],
  relativesOf: (element: Element) => readonly Relative[],
): List {
  const seen = new Set<Relative>();
  for (const element of elements) {
    for (const relative of relativesOf(element)) {
      if (seen.has(relative)) continue;
      seen.add(relative);
      list.push(relative);
    }
  }
  return list;
}

/**
 * Adds the task to the list and returns the list. Used for the task's own level, where it has no relatives except
 * itself.
 */
export function withTask<List extends unknown[]>(list: List, task: List[number]): List {
  list.push(task);
  return list;
}
