/*
 * Hides an element through its inline `display` while the value is falsy.
 */
import { type BindingHandler, unwrap } from 'knockout';

export const visible: BindingHandler = {
  update(element: HTMLElement, valueAccessor) {
    element.style.display = unwrap(valueAccessor()) ? '' : 'none';
  },
};
