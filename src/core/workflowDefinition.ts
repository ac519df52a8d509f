import type { BaseVm, CallParams } from '../contracts/baseVm';
import type { TemplateFactory } from './templateEngine/templateEngine';

/** The kinds of steps that a workflow can name. */
export type StepKind = 'functionStep' | 'setStateStep' | 'moduleStep' | 'viewStep' | 'workflowStep';

// biome-ignore lint/suspicious/noExplicitAny: what the members of a view model are is known to its workflow only
type Anything = any;

/** A function gives the value anew each time its step runs; everything else is the value itself. */
export type StepParameter =
  | ((viewmodel: Anything, prevResult: Anything, prevResultAddInfo: Anything) => unknown)
  | string
  | number
  | boolean
  | object
  | null
  | undefined;

export type StepParams = Record<string, StepParameter>;

export interface StepDeclaration {
  id: string;
  type: StepKind;
  /**
   * Each kind reads its own. All know `report`: the member `values` of its value goes into the log record of the
   * step's result.
   */
  params: StepParams;
  /** The workflow ends with the result of this step. */
  final?: boolean;
  /** "prev" never returns to this step. */
  omitPush?: boolean;
  /** Each visit gets a copy that keeps the result that led there, so that "prev" shows it as it was. */
  cloneWithInitialResult?: boolean;
}

export interface ConnectionDeclaration {
  /** Step ids, "every", or "type:" with a step kind. */
  steps: string | readonly string[];
  /** Compared by identity; "every" takes any result, "success" any but "error". */
  results: unknown;
  /** A step id, "result", "prev", "prev-2", "prev:" with a step id, "first" or "self". */
  followStep: string;
  /** Lie over the parameters of the next step. */
  params?: StepParams;
}

export interface WorkflowSteps {
  steps: StepDeclaration[];
  flow: ConnectionDeclaration[];
}

/** Gives the members that a workflow adds to the view model of its module. */
export type ViewModelExtension = (viewmodel: Anything, callParams: CallParams) => object | undefined;

/** What the template editor offers while the workflow runs. */
export interface ViewPart {
  caption: unknown;
  icon: string;
  template: TemplateFactory;
}

/** What templates and settings can trigger. */
export interface ViewAction {
  icon: string;
  attributes: Record<
    string,
    { type: string; value?: unknown; expressionType?: string; options?: readonly unknown[] }
  >;
  execute(this: BaseVm, attributes: Record<string, Anything>): unknown;
}

export interface WorkflowDefinition extends WorkflowSteps {
  extendViewmodel?: ViewModelExtension;
  viewParts?: Record<string, ViewPart>;
  viewActions?: Record<string, ViewAction>;
}

/** A workflow whose step and connection parameters hold expression texts in place of functions. */
export interface ModuleDefinition extends Omit<WorkflowDefinition, keyof WorkflowSteps | 'viewActions'> {
  defineWorkflow(): WorkflowSteps;
}
