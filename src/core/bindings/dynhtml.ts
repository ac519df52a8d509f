import { applyBindingsToDescendants, type BindingHandler, ignoreDependencies, unwrap, utils } from 'knockout';

/** Shows markup and binds it. */
export const dynhtml: BindingHandler = {
  init: () => ({ controlsDescendantBindings: true }),

  update(element: Element, valueAccessor, _allBindings, _viewModel, context) {
    utils.setHtml(element, unwrap(valueAccessor()) ?? '');
    ignoreDependencies(() => applyBindingsToDescendants(context, element));
  },
};
