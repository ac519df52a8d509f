import { type BindingHandler, unwrap } from 'knockout';

/** Works on every element: styles and hardware keys read the attribute, on links too. */
export const enable: BindingHandler = {
  update(element: Element, valueAccessor) {
    if (unwrap(valueAccessor())) element.removeAttribute('disabled');
    else element.setAttribute('disabled', 'true');
  },
};
