import { setObjectValueCheckKo } from '../objectPath';
import { Step } from '../step';
import type { StepResult } from '../stepResult';
import type { StepParams } from '../workflowDefinition';

/**
 * Writes its parameters into the view model. The name of a parameter is the dotted path of the member that gets the
 * value.
 */
export class SetStateStep extends Step {
  readonly stepType = 'setStateStep';

  execute(connectionParams: StepParams, previous: StepResult): string {
    const params = this.mergeStepParams(this.stepParams, connectionParams);
    for (const [path, value] of Object.entries(params))
      setObjectValueCheckKo(this.viewmodel, path, this.evaluateParam(value, previous));
    return 'next';
  }
}
