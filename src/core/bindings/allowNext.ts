import { type BindingHandler, unwrap } from 'knockout';
import { onRemoval } from './lifetime';

/** The condition for leaving the page with "next"; it is evaluated each time somebody asks. */
export const allowNext: BindingHandler = {
  init(element, valueAccessor, _allBindings, _viewModel, { $data }) {
    const stepData = $data.getViewStepData(element);
    const isAllowed = () => unwrap(valueAccessor());
    stepData.allowNext = isAllowed;
    // The next page of the step may have no condition.
    onRemoval(element, () => {
      if (stepData.allowNext === isAllowed) stepData.allowNext = () => true;
    });
  },
};
