import { type BindingHandler, unwrap } from 'knockout';

/** Adds the class "data-noEdit" if `metaChecked` is false, and removes it if `metaChecked` is true. */
export const changeCheckboxColor: BindingHandler = {
  update(element: Element, valueAccessor) {
    const isChecked = unwrap(unwrap(valueAccessor())?.metaChecked);
    if (typeof isChecked === 'boolean') element.classList.toggle('data-noEdit', !isChecked);
  },
};
