/** What a binding starts outside of its element ends with the element. */
import { type Computed, computed, utils } from 'knockout';

export const onRemoval = (element: Node, callback: () => void): void =>
  utils.domNodeDisposal.addDisposeCallback(element, callback);

/** Runs now and again whenever an observable changes that was read. */
export const follow = <T>(element: Node, read: () => T): Computed<T> =>
  computed({ read, disposeWhenNodeIsRemoved: element });

export function listenElsewhere(
  element: Node,
  target: EventTarget,
  type: string,
  listener: (event: Event) => void,
): void {
  target.addEventListener(type, listener);
  onRemoval(element, () => target.removeEventListener(type, listener));
}

/** Runs when the current script task is done, if the element is still there. */
export function runSoon(element: Node, callback: () => void): void {
  const timer = setTimeout(callback);
  onRemoval(element, () => clearTimeout(timer));
}

/** Follows an event of the page that holds the element, such as "pageshow". */
export function onPageEvent(element: Element, type: string, listener: () => void): void {
  const page = element.closest('.mox-page');
  if (page) listenElsewhere(element, page, type, listener);
}
