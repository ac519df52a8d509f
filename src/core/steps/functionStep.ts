import { Step } from '../step';
import { StepResult } from '../stepResult';
import type { StepParams } from '../workflowDefinition';

/**
 * Calls the function in the parameter `func` and ends with the returned value. Without `func`, the step ends with the
 * previous result. With a parameter `result`, it ends with the value of this parameter instead, and does not wait for
 * `func`.
 */
export class FunctionStep extends Step {
  readonly stepType = 'functionStep';

  execute(connectionParams: StepParams, previous: StepResult): StepResult {
    const { func, result, resultAddInfo } = this.mergeStepParams(this.stepParams, connectionParams);
    const value = func === undefined ? previous.result : this.evaluateParam(func, previous);
    return new StepResult(
      result === undefined ? value : this.evaluateParam(result, previous),
      this.evaluateParam(resultAddInfo, previous),
    );
  }
}
