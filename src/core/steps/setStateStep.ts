import { setObjectValueCheckKo } from '../objectPath';
import { Step } from '../step';
import type { StepResult } from '../stepResult';
import type { StepParams } from '../workflowDefinition';

/** Writes each parameter to the member of the view model that it is named after, a dotted path. */
export class SetStateStep extends Step {
  readonly stepType = 'setStateStep';

  execute(connectionParams: StepParams, previous: StepResult): string {
    const params = this.mergeStepParams(this.stepParams, connectionParams);
    for (const [path, value] of Object.entries(params))
      setObjectValueCheckKo(this.viewmodel, path, this.evaluateParam(value, previous));
    return 'next';
  }
}
