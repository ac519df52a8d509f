import { Step } from '../step';
import { StepResult } from '../stepResult';
import type { StepParams } from '../workflowDefinition';

/**
 * Gives the value of its parameter `func`, without one the previous result. A parameter `result` takes the place of
 * that value, which is then not waited for.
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
