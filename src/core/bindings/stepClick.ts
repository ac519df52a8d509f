import type { BindingHandler } from 'knockout';
import { callOnOwner } from './markupExtensions';

/**
 * Lets the workflow run the handler. The click ends the view step, and a later step calls the handler under the name
 * `func`.
 */
export const stepClick: BindingHandler = {
  preprocess: callOnOwner,
  init(element: HTMLElement, valueAccessor, _allBindings, _viewModel, context) {
    element.addEventListener('click', (event) => {
      const handler = valueAccessor();
      if (!handler) return;
      event.preventDefault();
      event.stopPropagation();
      // If a hardware key has caused the click, the event ends before the workflow continues, and would lose its
      // `currentTarget`.
      Object.defineProperty(event, 'currentTarget', { value: element });
      const { $root, $data } = context;
      $root.step('stepClick', { func: () => handler.call($data, $data, event) });
    });
  },
};
