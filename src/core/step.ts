import type { BaseVm } from '../contracts/baseVm';
import { Container } from './dependencyInjection';
import type { Module } from './module';
import type { StepResult } from './stepResult';
import type { StepParameter, StepParams } from './workflowDefinition';
import type { WorkflowEngine } from './workflowEngine';

export type StepClass = new (
  viewmodel: BaseVm,
  module: Module,
  stepId: string,
  stepParams: StepParams,
) => Step;

/** One step of a running workflow. */
export abstract class Step {
  abstract readonly stepType: string;

  /** The workflow that runs within this step. */
  nestedWorkflow?: WorkflowEngine;

  constructor(
    readonly viewmodel: BaseVm,
    readonly module: Module,
    readonly stepId: string,
    /** The parameters in the definition of the workflow. The connection that leads to the step can override them. */
    readonly stepParams: StepParams,
  ) {
    Container.fillInjectionsOf(this);
  }

  /**
   * Runs the step. Returns a `StepResult`, a plain value as result, or a promise of either.
   *
   * @param previous the result that led to this step
   */
  abstract execute(connectionParams: StepParams, previous: StepResult): unknown;

  /** Accepts a result from outside. Only steps that wait for the user or for another workflow have this method. */
  resolve?(result: StepResult): void;

  /** Returns a copy of the step with another id. */
  clone(stepId: string): Step {
    return new (this.constructor as StepClass)(this.viewmodel, this.module, stepId, this.stepParams);
  }

  mergeStepParams(stepParams: StepParams, connectionParams: StepParams): StepParams {
    return { ...stepParams, ...connectionParams };
  }

  // biome-ignore lint/suspicious/noExplicitAny: the workflow knows what its parameters hold
  evaluateParam(param: StepParameter, previous: StepResult): any {
    return typeof param === 'function' ? param(this.viewmodel, previous.result, previous.addInfo) : param;
  }

  destroy(): void {}
  onActivate(): void {}
  onDeactivate(): void {}
}
