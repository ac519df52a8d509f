import type { Module } from '../core/module';
import type { ViewStepData } from '../core/viewStepData';

// biome-ignore lint/suspicious/noExplicitAny: a route and its workflow agree on the parameters
export type CallParams = Record<string, any>;

/** The view model of a module: its workflow works on it, its pages are bound to it. */
export interface BaseVm {
  readonly callParams: CallParams;
  /** By view step id. */
  readonly stepData: Record<string, ViewStepData>;
  /** What the first step of the module has to wait for; nothing when all is there. */
  getMissingData?(): Promise<unknown> | undefined;
  /** The work that modules belong to which are opened from here. */
  getProcessingRef?(): unknown;
  /** Copies the members of a workflow's extension into the view model. */
  extend(members: object): void;
  /** What an element shares with the view step that shows it; an empty object outside of view steps. */
  getViewStepData(element: Element): Partial<ViewStepData>;
  /** Hands the current step of the module its result. */
  step(result: unknown, addInfo?: unknown): void;
  /** Tells whether its module is the one that the user sees. */
  onModuleTopStateChanged(isTop: boolean): void;
  /** A workflow may bring this: its route was called again while it runs. */
  onRouteTo?(callParams: CallParams): unknown;
  destroy(): void;
}

/** Makes the view model of each module. */
export abstract class ViewModels {
  abstract create(module: Module, callParams: CallParams): BaseVm;
}
