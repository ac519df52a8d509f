import type { Module } from '../core/module';
import type { ViewStepData } from '../core/viewStepData';

// biome-ignore lint/suspicious/noExplicitAny: a route and its workflow agree on the parameters
export type CallParams = Record<string, any>;

/** The view model of a module. The module's workflow works on it, and the module's pages are bound to it. */
export interface BaseVm {
  readonly callParams: CallParams;
  /** Data of the view steps, by step id. */
  readonly stepData: Record<string, ViewStepData>;
  /** Resolves when the module can start its workflow. Returns undefined if it can start at once. */
  getMissingData?(): Promise<unknown> | undefined;
  /**
   * Returns the current processing. Modules that are opened from this one get it in their call parameters, as
   * `processingRef`.
   */
  getProcessingRef?(): unknown;
  /** Copies the members of a workflow's extension into the view model. */
  extend(members: object): void;
  /** Returns the data of the view step that shows the element, or an empty object if there is none. */
  getViewStepData(element: Element): Partial<ViewStepData>;
  /** Passes a result to the current step of the module. */
  step(result: unknown, addInfo?: unknown): void;
  /** Called with true when the module comes to the top, and with false when another one covers it. */
  onModuleTopStateChanged(isTop: boolean): void;
  /** Called when the module's route is called again while the module runs. Workflows can add this method. */
  onRouteTo?(callParams: CallParams): unknown;
  destroy(): void;
}

/** Makes the view model of each module. */
export abstract class ViewModels {
  abstract create(module: Module, callParams: CallParams): BaseVm;
}
