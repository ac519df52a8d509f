import type { ObservableArray } from 'knockout';

export type Compare<Element> = (a: Element, b: Element) => number;

/** Sorts a list. Equal elements keep their order, even in old web views. Returns whether any element has moved. */
export function sortInPlace<Element>(list: Element[], compare: Compare<Element>): boolean {
  const sorted = Array.from(list, (element, index) => ({ element, index })).sort(
    (a, b) => compare(a.element, b.element) || a.index - b.index,
  );
  for (const [at, { element }] of sorted.entries()) list[at] = element;
  return sorted.some(({ index }, at) => index !== at);
}

/**
 * Sorts an observable list, and notifies its listeners if any element has moved.
 *
 * @param isChanged whether elements have changed, so that listeners are notified in any case
 */
export function sortObserved<Element>(
  list: ObservableArray<Element>,
  compare: Compare<Element>,
  isChanged = false,
): void {
  list.valueWillMutate?.();
  if (sortInPlace(list.peek(), compare) || isChanged) list.valueHasMutated?.();
}
