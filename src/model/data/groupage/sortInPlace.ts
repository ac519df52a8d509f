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

/** @param isChanged the elements have changed, so listeners are notified even if none of them moves */
export function sortObserved<Element>(
  list: ObservableArray<Element>,
  compare: Compare<Element>,
  isChanged = false,
): void {
  list.valueWillMutate?.();
  if (sortInPlace(list.peek(), compare) || isChanged) list.valueHasMutated?.();
}
