import type { ConnectionDeclaration, StepDeclaration, StepParameter, StepParams } from './workflowDefinition';

/** Computes a value for a step, from the view model of its module and the result that led to the step. */
// biome-ignore lint/suspicious/noExplicitAny: the step before it decides what its result is
export type StepFunction<Vm> = (viewmodel: Vm, prevResult: any, prevResultAddInfo: any) => unknown;

/**
 * A connection: the steps from which it leads on, the results that these steps must have, and the next step. With a
 * fourth entry, the next step ends with that result.
 */
export type Link = [
  steps: string | readonly string[],
  results: unknown,
  followStep: string,
  result?: string | StepFunction<unknown>,
];

/**
 * Wraps a text in a function, because texts are expressions in the parameters of a registered module. Other values stay
 * as they are.
 */
const fixed = (value: StepParameter): StepParameter => (typeof value === 'string' ? () => value : value);

export const links = (...table: Link[]): ConnectionDeclaration[] =>
  table.map(([steps, results, followStep, result]) => ({
    steps,
    results,
    followStep,
    ...(result !== undefined && { params: { result: fixed(result as StepParameter) } }),
  }));

/** Returns a function step for each function, by step id. "prev" never returns to these steps. */
export const functionSteps = <Vm>(functions: Record<string, StepFunction<Vm>>): StepDeclaration[] =>
  Object.entries(functions).map(([id, func]) => ({
    id,
    type: 'functionStep',
    params: { func },
    omitPush: true,
  }));

interface ViewOptions<Vm> {
  /** Values that the page reads with `getViewStepParam`. */
  viewParams?: Record<string, string | StepFunction<Vm>>;
  settingsName?: string | StepFunction<Vm>;
  includes?: StepFunction<Vm>;
  /** Returns values for the log record of the step's result. */
  report?: StepFunction<Vm>;
  omitPush?: boolean;
  /**
   * Whether the step ends with "error" if the page cannot be bound, so that the workflow can take another way.
   * Otherwise, the page blocks input until it can be bound.
   */
  skipsFaultyPage?: boolean;
}

export function viewStep<Vm>(
  id: string,
  template: string | StepFunction<Vm>,
  { viewParams = {}, omitPush = false, ...options }: ViewOptions<Vm> = {},
): StepDeclaration {
  const params: StepParams = { template: fixed(template) };
  for (const [name, value] of Object.entries({ ...viewParams, ...options }))
    params[name] = fixed(value as StepParameter);
  params.viewParams = (...inputs: Parameters<StepFunction<Vm>>) => {
    const values: Record<string, unknown> = {};
    for (const [name, value] of Object.entries(viewParams))
      values[name] = typeof value === 'function' ? value(...inputs) : value;
    return values;
  };
  return { id, type: 'viewStep', params, omitPush };
}

/** The last step. Ends the workflow with the result that its link names, or else with the result that led to it. */
export const finalStep: StepDeclaration = { id: 'finish', type: 'functionStep', params: {}, final: true };
