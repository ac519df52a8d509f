// biome-ignore lint/suspicious/noExplicitAny: steps and flows agree on their values; most are names such as "next"
type Value = any;

/**
 * The outcome of a workflow step. "prev" means back, "error" an expected failure with the error as additional
 * information.
 */
export class StepResult {
  constructor(
    readonly result?: Value,
    /** What the next step is to know besides. */
    readonly addInfo?: Value,
  ) {}

  /** Whether the step still works on its result. */
  isAsync(): boolean {
    const { result } = this;
    return result !== null && /^(object|function)$/.test(typeof result) && typeof result.then === 'function';
  }
}
