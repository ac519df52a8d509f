import { Step } from '../step';
import type { StepResult } from '../stepResult';
import type { StepParams } from '../workflowDefinition';

/**
 * The first step, which the engine adds to every workflow. Passes on the result that has started or restarted the
 * workflow.
 */
export class StartStep extends Step {
  readonly stepType = 'startStep';

  constructor() {
    // The step belongs to the engine, so it has no module.
    super(null!, null!, 'start', {});
  }

  execute(_connectionParams: StepParams, previous: StepResult): StepResult {
    return previous;
  }
}
