import type { ObservableArray } from 'knockout';

export type Compare<Element> = (a: Element, b: Element) => number;

/** Elements that compare equal keep their order, also in old web views. Gives whether any element has moved. */
export function sortInPlace<Element>(list: Element[], compare: Compare<Element>): boolean {
  const sorted = Array.from(list, (element, index) => ({ element, index })).sort(
    (a, b) => compare(a.element, b.element) || a.index - b.index,
  );
  for (const [at, { element }] of sorted.entries()) list[at] = element;
  return sorted.some(({ index }, at) => index !== at);
}

/** @param isChanged what the elements hold has changed, so that whoever watches the list is told in any case */
export function sortObserved<Element>(
  list: ObservableArray<Element>,
  compare: Compare<Element>,
  isChanged = false,
): void {
  list.valueWillMutate?.();
  if (sortInPlace(list.peek(), compare) || isChanged) list.valueHasMutated?.();
}
