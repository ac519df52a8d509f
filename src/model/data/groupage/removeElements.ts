import type { ObservableArray } from 'knockout';

/** Returns the index of the first element that is to be removed. For a single element, `indexOf` is much faster. */
const findFirst = (list: readonly unknown[], gone: ReadonlySet<unknown>): number =>
  gone.size === 1 ? list.indexOf(Array.from(gone)[0]) : list.findIndex((element) => gone.has(element));

/**
 * Removes elements from a list that contains each of them once. The list is searched only once, even for many elements.
 * For a single element of a long `Collection`, `splice` would take thirty times as long.
 */
export function removeElements<Element>(list: Element[], gone: ReadonlySet<unknown>): void {
  let kept = findFirst(list, gone);
  if (kept < 0) return;
  for (let at = kept + 1; at < list.length; at++) {
    const element = list[at]!;
    if (gone.size === 1 || !gone.has(element)) list[kept++] = element;
  }
  list.length = kept;
}

/** Does the same as `removeElements` with an observable list, and notifies its listeners once. */
export function removeObservedElements(list: ObservableArray, gone: ReadonlySet<unknown>): void {
  if (findFirst(list.peek(), gone) < 0) return;
  list.valueWillMutate?.();
  removeElements(list.peek(), gone);
  list.valueHasMutated?.();
}
