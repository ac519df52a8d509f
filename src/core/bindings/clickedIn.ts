import type { BindingHandler } from 'knockout';
import { listenElsewhere } from './lifetime';

/** Writes false for every click outside of the element's parent. */
export const clickedIn: BindingHandler = {
  init(element: Element, valueAccessor) {
    const inside = new WeakSet<Event>();
    listenElsewhere(element, element.parentNode as Node, 'click', (event) => inside.add(event));
    listenElsewhere(element, document, 'click', (event) => {
      if (!inside.has(event)) valueAccessor()(event.target === element);
    });
  },
};
