import type { ConnectionDeclaration, StepDeclaration, StepParameter, StepParams } from './workflowDefinition';

/** What a step computes, from the view model of its module and the result that led to the step. */
// biome-ignore lint/suspicious/noExplicitAny: the step before it decides what its result is
export type StepFunction<Vm> = (viewmodel: Vm, prevResult: any, prevResultAddInfo: any) => unknown;

/** From which steps, with which results, to which step. A fourth entry is the result of that step. */
export type Link = [
  steps: string | readonly string[],
  results: unknown,
  followStep: string,
  result?: string | StepFunction<unknown>,
];

/** Texts in the parameters of a registered module are expressions; a function is a function everywhere. */
const fixed = (value: StepParameter): StepParameter => (typeof value === 'string' ? () => value : value);

export const links = (...table: Link[]): ConnectionDeclaration[] =>
  table.map(([steps, results, followStep, result]) => ({
    steps,
    results,
    followStep,
    ...(result !== undefined && { params: { result: fixed(result as StepParameter) } }),
  }));

/** Steps by id that compute something. "prev" passes them by. */
export const functionSteps = <Vm>(functions: Record<string, StepFunction<Vm>>): StepDeclaration[] =>
  Object.entries(functions).map(([id, func]) => ({
    id,
    type: 'functionStep',
    params: { func },
    omitPush: true,
  }));

interface ViewOptions<Vm> {
  /** What the page reads with `getViewStepParam`. */
  viewParams?: Record<string, string | StepFunction<Vm>>;
  settingsName?: string | StepFunction<Vm>;
  includes?: StepFunction<Vm>;
  /** Adds values to the record of the step's result. */
  report?: StepFunction<Vm>;
  omitPush?: boolean;
  /** The result is "error" when the page cannot be bound. Otherwise the page blocks input until it can. */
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

/** The last step: gives the result that its link names, else the result that led to it. */
export const finalStep: StepDeclaration = { id: 'finish', type: 'functionStep', params: {}, final: true };
