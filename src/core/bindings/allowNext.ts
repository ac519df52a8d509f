import { type BindingHandler, unwrap } from 'knockout';

/** The condition for leaving the page with "next"; it is evaluated each time somebody asks. */
export const allowNext: BindingHandler = {
  init(element, valueAccessor, _allBindings, _viewModel, { $data }) {
    $data.getViewStepData(element).allowNext = () => unwrap(valueAccessor());
  },
};
