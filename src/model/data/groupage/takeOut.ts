import type { ObservableArray } from 'knockout';

/** One element is found much faster than the first of several. */
const findFirst = (list: readonly unknown[], gone: ReadonlySet<unknown>): number =>
  gone.size === 1 ? list.indexOf(Array.from(gone)[0]) : list.findIndex((element) => gone.has(element));

/**
 * Takes elements out of a list that has each once, in one walk, however many they are. Where one leaves a long
 * `Collection`, `splice` takes thirty times as long.
 */
export function takeOut<Element>(list: Element[], gone: ReadonlySet<unknown>): void {
  let kept = findFirst(list, gone);
  if (kept < 0) return;
  for (let at = kept + 1; at < list.length; at++) {
    const element = list[at]!;
    if (gone.size === 1 || !gone.has(element)) list[kept++] = element;
  }
  list.length = kept;
}

/** The same, and whoever watches the list is told once. */
export function takeOutObserved(list: ObservableArray, gone: ReadonlySet<unknown>): void {
  if (findFirst(list.peek(), gone) < 0) return;
  list.valueWillMutate?.();
  takeOut(list.peek(), gone);
  list.valueHasMutated?.();
}
