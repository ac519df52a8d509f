// biome-ignore lint/suspicious/noExplicitAny: steps and flows agree on their values; most are names such as "next"
type Value = any;

/**
 * The outcome of a workflow step. "prev" means back, and "error" a failure, usually with the error as additional
 * information.
 */
export class StepResult {
  constructor(
    readonly result?: Value,
    /** Additional information for the next step. */
    readonly addInfo?: Value,
  ) {}

  /** Whether the result is a promise, because the step is still running. */
  isAsync(): boolean {
    const { result } = this;
    return result !== null && /^(object|function)$/.test(typeof result) && typeof result.then === 'function';
  }
}
