import type { BindingHandler } from 'knockout';
import { listenUntilRemoved } from './lifetime';

/** Sets its observable to false after every click outside of the element's parent. */
export const clickedIn: BindingHandler = {
  init(element: Element, valueAccessor) {
    const inside = new WeakSet<Event>();
    listenUntilRemoved(element, element.parentNode as Node, 'click', (event) => inside.add(event));
    listenUntilRemoved(element, document, 'click', (event) => {
      if (!inside.has(event)) valueAccessor()(event.target === element);
    });
  },
};
