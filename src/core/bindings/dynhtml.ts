import { applyBindingsToDescendants, type BindingHandler, ignoreDependencies, unwrap, utils } from 'knockout';
import { keepAttributesAsText } from './markupExtensions';

/** Shows markup and binds it. */
export const dynhtml: BindingHandler = {
  init: () => ({ controlsDescendantBindings: true }),

  update(element: Element, valueAccessor, _allBindings, _viewModel, context) {
    utils.setHtml(element, unwrap(valueAccessor()) ?? '');
    ignoreDependencies(() => applyBindingsToDescendants(keepAttributesAsText(context), element));
  },
};
