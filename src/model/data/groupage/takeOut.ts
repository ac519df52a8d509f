import type { ObservableArray } from 'knockout';

/** Takes elements out of a list in one walk, however many they are. */
export function takeOut<Element>(list: Element[], gone: ReadonlySet<unknown>): void {
  let kept = 0;
  for (const element of list) {
    if (!gone.has(element)) list[kept++] = element;
  }
  list.length = kept;
}

/** The same, and whoever watches the list is told once. */
export function takeOutObserved(list: ObservableArray, gone: ReadonlySet<unknown>): void {
  const elements = list.peek();
  if (!elements.some((element) => gone.has(element))) return;
  list.valueWillMutate?.();
  takeOut(elements, gone);
  list.valueHasMutated?.();
}
