import { CodeBinder, nameBinding } from './codeBinder';
import { Container } from './dependencyInjection';
import type {
  ModuleDefinition,
  StepDeclaration,
  StepParameter,
  StepParams,
  WorkflowDefinition,
} from './workflowDefinition';

/** Parameters of a view step that are not for its page. */
const OWN_VIEW_PARAMS = ['template', 'includes', 'settingsName', 'report', 'viewParams'];

/** Compiles an expression to a function. The expression can use members of the view model like variables. */
function compileParameter(text: string): StepParameter {
  const names = ['viewmodel', 'prevResult', 'prevResultAddInfo'];
  const bind = Container.get(CodeBinder).createBindingFunction(text, names, true, ['viewmodel']);
  return (viewmodel: object, ...previous: unknown[]) => bind(viewmodel)(viewmodel, ...previous);
}

/** Returns a function that evaluates all parameters for the page of a view step. It is called at each run. */
function collectViewParams(params: StepParams): StepParameter {
  const forPage = Object.entries(params).filter(([name]) => !OWN_VIEW_PARAMS.includes(name));
  return (...inputs: [unknown, unknown, unknown]) => {
    const values: Record<string, unknown> = {};
    for (const [name, value] of forPage)
      values[name] = typeof value === 'function' ? value(...inputs) : value;
    return values;
  };
}

/**
 * Makes the workflow of a module definition.
 *
 * @param report called with the error of each text that does not compile; the parameter with this text is left out
 */
export function compileModule(
  workflowName: string,
  module: ModuleDefinition,
  report: (error: Error) => void,
): WorkflowDefinition {
  const compile = (params: StepParams): StepParams => {
    const compiled: StepParams = {};
    for (const [name, value] of Object.entries(params)) {
      try {
        compiled[name] = typeof value === 'string' ? compileParameter(value) : value;
      } catch (error) {
        nameBinding(error, value as string, workflowName);
        report(error as Error);
      }
    }
    return compiled;
  };
  const compileStep = (step: StepDeclaration): StepDeclaration => {
    const params = compile(step.params);
    if (step.type === 'viewStep') params.viewParams = collectViewParams(params);
    return { ...step, params };
  };

  const { steps, flow } = module.defineWorkflow();
  return {
    extendViewmodel: module.extendViewmodel,
    viewParts: module.viewParts,
    steps: steps.map(compileStep),
    flow: flow.map((connection) =>
      connection.params ? { ...connection, params: compile(connection.params) } : connection,
    ),
  };
}
