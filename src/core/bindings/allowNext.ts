import { type BindingHandler, unwrap } from 'knockout';
import { onRemoval } from './lifetime';

/** Sets the condition for leaving the page with "next". It is evaluated whenever the app needs it. */
export const allowNext: BindingHandler = {
  init(element, valueAccessor, _allBindings, _viewModel, { $data }) {
    const stepData = $data.getViewStepData(element);
    const isAllowed = () => unwrap(valueAccessor());
    stepData.allowNext = isAllowed;
    // The step may show another page later, which has no condition. So this condition is removed together with its
    // page.
    onRemoval(element, () => {
      if (stepData.allowNext === isAllowed) stepData.allowNext = () => true;
    });
  },
};
