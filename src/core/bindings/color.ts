import { type BindingHandler, unwrap, utils } from 'knockout';

const added = new WeakMap<Element, string>();

/**
 * Sets classes of an element. The value is either an object of flags by class name, or a single class name, which
 * replaces the previous one.
 */
export const color: BindingHandler = {
  update(element: Element, valueAccessor) {
    const value = unwrap(valueAccessor());
    if (typeof value === 'object' && value) {
      for (const [name, flag] of Object.entries(value))
        utils.toggleDomNodeCssClass(element, name, !!unwrap(flag));
      return;
    }
    utils.toggleDomNodeCssClass(element, added.get(element) ?? '', false);
    utils.toggleDomNodeCssClass(element, value ?? '', true);
    added.set(element, value ?? '');
  },
};
