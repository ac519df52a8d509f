import { type BindingHandler, computed as createComputed, unwrap } from 'knockout';

/** Gives the view model a computed value, named by the binding `computedName`. */
export const computed: BindingHandler = {
  init(_element, valueAccessor, allBindings, _viewModel, { $data }) {
    $data[unwrap(allBindings.get('computedName'))] = createComputed(() => unwrap(valueAccessor()));
  },
};
