import { type PureComputed, pureComputed } from 'knockout';

const lists = new WeakMap<object, Record<string, PureComputed>>();

/** A list of relatives that follows the lists which `read` reads. It is made when somebody first asks for it. */
export function relatives<List>(task: object, name: string, read: () => List): PureComputed<List> {
  const own = lists.get(task) ?? {};
  lists.set(task, own);
  own[name] ??= pureComputed(read);
  return own[name];
}

/** The relatives of all elements in order of first appearance, each once. */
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

/** The list of a task's own level. */
export function alone<List extends unknown[]>(list: List, task: List[number]): List {
  list.push(task);
  return list;
}
