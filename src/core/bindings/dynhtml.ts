import { applyBindingsToDescendants, type BindingHandler, ignoreDependencies, unwrap, utils } from 'knockout';

/** Shows a text as markup, and binds the elements in it. */
export const dynhtml: BindingHandler = {
  init: () => ({ controlsDescendantBindings: true }),

  update(element: Element, valueAccessor, _allBindings, _viewModel, context) {
    utils.setHtml(element, unwrap(valueAccessor()) ?? '');
    ignoreDependencies(() => applyBindingsToDescendants(context, element));
  },
};
