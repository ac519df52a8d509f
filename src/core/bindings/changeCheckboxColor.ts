import { type BindingHandler, unwrap } from 'knockout';

/** Marks check boxes whose data nobody has checked. */
export const changeCheckboxColor: BindingHandler = {
  update(element: Element, valueAccessor) {
    const isChecked = unwrap(unwrap(valueAccessor())?.metaChecked);
    if (typeof isChecked === 'boolean') element.classList.toggle('data-noEdit', !isChecked);
  },
};
