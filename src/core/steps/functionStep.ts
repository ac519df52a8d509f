import { Step } from '../step';
import { StepResult } from '../stepResult';
import type { StepParams } from '../workflowDefinition';

/**
 * Ends with the value of its parameter `func`, or with the previous result if there is none. A parameter `result`
 * replaces that value. The step then does not wait for `func`.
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
