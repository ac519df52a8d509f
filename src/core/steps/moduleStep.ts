/*
 * Starts another module through the router and hands its promise on as the result of the step.
 * While that module is open, results from outside go to its current step. It is destroyed when it
 * ends or when this step is destroyed.
 */
import { Inject } from '../dependencyInjection';
import type { Module } from '../module';
import { Router } from '../router';
import { Step } from '../step';
import { StepResult } from '../stepResult';
import type { StepParams } from '../workflowDefinition';

/** Opens another module and ends with its result. */
export class ModuleStep extends Step {
  @Inject(() => Router) private readonly router!: Router;

  readonly stepType = 'moduleStep';
  private calledModule?: Module;

  execute(connectionParams: StepParams, previous: StepResult): StepResult {
    const { route, moduleParams } = this.mergeStepParams(this.stepParams, connectionParams);
    // The previous step's additional information wins over `moduleParams`: `{ a: 1 }` and `{ a: 2
    // }` give `a: 2`.
    const callParams = { ...this.evaluateParam(moduleParams, previous), ...previous.addInfo };
    // A key that is present counts even if its value is undefined.
    if (!('processingRef' in callParams)) callParams.processingRef = this.viewmodel.getProcessingRef?.();

    const name = this.evaluateParam(route, previous);
    const called = name ? this.router.routeTo(name, callParams, this.module) : null;
    if (!called) return new StepResult(null);
    this.calledModule = called;
    const end = called.getPromise().then((result) => {
      this.destroyCalledModule();
      return result;
    });
    return new StepResult(end);
  }

  override resolve(result: StepResult): void {
    this.calledModule?.workflow.resolveCurrentStep(result);
  }

  override destroy(): void {
    this.destroyCalledModule();
  }

  private destroyCalledModule(): void {
    // Clearing the reference makes a second call harmless.
    this.calledModule?.destroy();
    this.calledModule = undefined;
  }
}
