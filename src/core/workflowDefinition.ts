import type { BaseVm, CallParams } from '../contracts/baseVm';
import type { TemplateFactory } from './templateEngine/templateEngine';

/** The kinds of steps that a workflow can name. */
export type StepKind = 'functionStep' | 'setStateStep' | 'moduleStep' | 'viewStep' | 'workflowStep';

// biome-ignore lint/suspicious/noExplicitAny: only the workflow knows the members of its view model
type Anything = any;

/** A value, or a function that returns the value each time its step runs. */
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
   * Each kind of step has its own parameters. All of them can have `report`, whose member `values` is added to the log
   * record of the step's result.
   */
  params: StepParams;
  /** The workflow ends with the result of this step. */
  final?: boolean;
  /** "prev" never returns to this step. */
  omitPush?: boolean;
  /**
   * Each visit gets its own copy of the step. The copy keeps the result that led to it, so "prev" shows the step as it
   * was.
   */
  cloneWithInitialResult?: boolean;
}

export interface ConnectionDeclaration {
  /** Step ids, "every", or "type:" with a step kind. */
  steps: string | readonly string[];
  /**
   * The results that lead to the next step. "every" stands for any result, and "success" for any except "error". The
   * text "true" is not the value true.
   */
  results: unknown;
  /**
   * A step id, or one of these words: "result" (the result is the step id), "prev" (back to the previous step),
   * "prev-2" (two steps back), "prev:" with a step id (back to that step), "first" or "self".
   */
  followStep: string;
  /** Parameters that override those of the next step. */
  params?: StepParams;
}

export interface WorkflowSteps {
  steps: StepDeclaration[];
  flow: ConnectionDeclaration[];
}

/** Returns the members that a workflow adds to the view model of its module. */
export type ViewModelExtension = (viewmodel: Anything, callParams: CallParams) => object | undefined;

/** A part that the template editor offers while the workflow runs. */
export interface ViewPart {
  caption: unknown;
  icon: string;
  template: TemplateFactory;
}

/** An action that templates and settings can trigger. */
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

/** A workflow whose steps and connections have expressions as text instead of functions. */
export interface ModuleDefinition extends Omit<WorkflowDefinition, keyof WorkflowSteps | 'viewActions'> {
  defineWorkflow(): WorkflowSteps;
}
