/** Helpers for bindings. Listeners, timers and computed values end when their element is removed. */
import { type Computed, computed, utils } from 'knockout';

export const onRemoval = (element: Node, callback: () => void): void =>
  utils.domNodeDisposal.addDisposeCallback(element, callback);

/** Calls `read` now, and again after every change of an observable that it has read. */
export const computedUntilRemoved = <T>(element: Node, read: () => T): Computed<T> =>
  computed({ read, disposeWhenNodeIsRemoved: element });

export function listenUntilRemoved(
  element: Node,
  target: EventTarget,
  type: string,
  listener: (event: Event) => void,
): void {
  target.addEventListener(type, listener);
  onRemoval(element, () => target.removeEventListener(type, listener));
}

/** Runs the callback after the current script task, unless the element has been removed. */
export function runSoon(element: Node, callback: () => void): void {
  const timer = setTimeout(callback);
  onRemoval(element, () => clearTimeout(timer));
}

/** Listens to an event of the page that contains the element, such as "pageshow". */
export function onPageEvent(element: Element, type: string, listener: () => void): void {
  const page = element.closest('.mox-page');
  if (page) listenUntilRemoved(element, page, type, listener);
}
