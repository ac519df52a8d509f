/*
 * Shows a title and a text that the caller passes as call parameters. The first step copies them
 * into observables, and only then does the page open, so it has its texts from the start. Each
 * result of the page ends the workflow.
 */
import { observable } from 'knockout';
import type { CallParams } from '../../../contracts/baseVm';
import type { WorkflowDefinition } from '../../../core/workflowDefinition';
import { finalStep, functionSteps, links, viewStep } from '../../../core/workflowTable';
import type { BaseVm } from '../../../viewmodel/baseVm';

const makeResultView = () => {
  const resultViewTitle = observable('');
  const resultViewText = observable('');
  const setResultView = (params: CallParams) => {
    resultViewText(params.resultViewText);
    resultViewTitle(params.resultViewTitle);
  };
  return { resultViewTitle, resultViewText, setResultView };
};

/** A message that any part of the app can show. */
export const resultView: WorkflowDefinition = {
  extendViewmodel: makeResultView,
  steps: [
    ...functionSteps<BaseVm & ReturnType<typeof makeResultView>>({
      // `callParams` is read when the step runs, so each call of the workflow shows its own
      // message.
      setResultView: (viewmodel) => viewmodel.setResultView(viewmodel.callParams),
    }),
    viewStep('resultView', 'modules/resultView'),
    finalStep,
  ],
  flow: links(
    ['start', 'every', 'setResultView'],
    ['setResultView', 'every', 'resultView'],
    ['resultView', 'every', 'finish'],
  ),
};
