import type { StepParams } from './workflowDefinition';

/** Leads from one or more steps to the next step. It is followed if a step ends with one of the given results. */
export class Connection {
  readonly results: readonly unknown[];

  /** @param results one result or a list of them */
  constructor(
    results: unknown,
    readonly followStepId: string,
    readonly params: StepParams = {},
  ) {
    this.results = Array.isArray(results) ? results : [results];
  }

  /** Results are compared by identity: true is not "true". */
  fitsResult(result: unknown): boolean {
    return this.results.some(
      (taken) => taken === result || taken === 'every' || (taken === 'success' && result !== 'error'),
    );
  }
}
