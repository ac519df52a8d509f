import { Step } from '../step';
import type { StepResult } from '../stepResult';
import type { StepParams } from '../workflowDefinition';

/** The implicit first step of every workflow hands on what started or restarted it. */
export class StartStep extends Step {
  readonly stepType = 'startStep';

  constructor() {
    // It belongs to the engine, not to a module.
    super(null!, null!, 'start', {});
  }

  execute(_connectionParams: StepParams, previous: StepResult): StepResult {
    return previous;
  }
}
