import { type BindingHandler, unwrap } from 'knockout';
import { callHandler } from './handlers';

const log = (event: FocusEvent): void => console.log(event.type, event.relatedTarget, document.activeElement);

/** Calls `in` when the element or one inside it gets the focus, and `out` when the focus has left both. */
export const focus: BindingHandler = {
  init(element: HTMLElement, valueAccessor, _allBindings, _viewModel, context) {
    const handlers = unwrap(valueAccessor()) ?? {};
    const listen = (type: 'focus' | 'blur', handler: typeof handlers.in, isWanted = () => true): void => {
      if (!handler) return;
      const listener = (event: FocusEvent): void => {
        if (!isWanted()) return;
        log(event);
        callHandler(handler, context, event);
      };
      element.addEventListener(type, listener, true);
    };
    listen('focus', handlers.in);
    listen('blur', handlers.out, () => !element.contains(document.activeElement));
  },
};
