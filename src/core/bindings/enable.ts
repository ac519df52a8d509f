import { type BindingHandler, unwrap } from 'knockout';

/** Sets the attribute "disabled" on any element, even on links, because styles and hardware keys read it. */
export const enable: BindingHandler = {
  update(element: Element, valueAccessor) {
    if (unwrap(valueAccessor())) element.removeAttribute('disabled');
    else element.setAttribute('disabled', 'true');
  },
};
