import { type BindingHandler, computed as createComputed, unwrap } from 'knockout';

/** Adds a computed value to the view model, under the name in the binding `computedName`. */
export const computed: BindingHandler = {
  init(_element, valueAccessor, allBindings, _viewModel, { $data }) {
    $data[unwrap(allBindings.get('computedName'))] = createComputed(() => unwrap(valueAccessor()));
  },
};
