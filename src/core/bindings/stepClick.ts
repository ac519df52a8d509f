import type { BindingHandler } from 'knockout';
import { callOnOwner } from './markupExtensions';

/** Leaves it to the workflow to run the handler: the click ends the view step, a later step calls `func`. */
export const stepClick: BindingHandler = {
  preprocess: callOnOwner,
  init(element: HTMLElement, valueAccessor, _allBindings, _viewModel, context) {
    element.addEventListener('click', (event) => {
      const handler = valueAccessor();
      if (!handler) return;
      event.preventDefault();
      event.stopPropagation();
      // The click of a key is over before the workflow goes on, and would no longer tell what was clicked.
      Object.defineProperty(event, 'currentTarget', { value: element });
      const { $root, $data } = context;
      $root.step('stepClick', { func: () => handler.call($data, $data, event) });
    });
  },
};
