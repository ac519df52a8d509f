/*
 * Looks up a workflow by name and runs it in an engine of its own, within the module of this step.
 * The engine's promise becomes the result of the step, and results, activation and deactivation
 * are passed down to the engine while it exists. The engine is destroyed at its end, on a failed
 * start, before a new run and with the step.
 */
import { Inject } from '../dependencyInjection';
import { Step } from '../step';
import { StepResult } from '../stepResult';
import { UserPackage } from '../userPackage';
import type { StepParams } from '../workflowDefinition';
import { WorkflowEngine } from '../workflowEngine';

/** Runs another workflow on the view model of its own module and ends with its result. */
export class WorkflowStep extends Step {
  @Inject(() => UserPackage) private readonly userPackage!: UserPackage;

  readonly stepType = 'workflowStep';

  execute(connectionParams: StepParams, previous: StepResult): StepResult {
    // A step can run again, so an engine left from the previous run has to go before its reference
    // is overwritten.
    this.destroyNestedWorkflow();
    const { workflow, workflowParams } = this.mergeStepParams(this.stepParams, connectionParams);
    const name = this.evaluateParam(workflow, previous);
    const definition = this.userPackage.getWorkflow(name);
    if (!definition) {
      console.warn(`There is no workflow "${name}".`);
      return new StepResult('error', 'Workflow not found');
    }

    const engine = new WorkflowEngine(name);
    this.nestedWorkflow = engine;
    // Observers of the module's own workflow thereby also learn of changes in the nested one.
    engine.addListener((_step, _depth, _innermost, state) => this.module.workflow.signalChange(state));
    try {
      this.module.initializeWorkflow(engine, definition, this.evaluateParam(workflowParams, previous));
      const end = engine.start(new StepResult('start')).then((result) => {
        this.destroyNestedWorkflow();
        return result;
      });
      return new StepResult(end);
    } catch (error) {
      // Reached if preparing or starting the engine throws at once; the caller still gets the
      // error.
      this.destroyNestedWorkflow();
      throw error;
    }
  }

  override resolve(result: StepResult): void {
    this.nestedWorkflow?.resolveCurrentStep(result);
  }

  override onActivate(): void {
    this.nestedWorkflow?.onActivate();
  }

  override onDeactivate(): void {
    this.nestedWorkflow?.onDeactivate();
  }

  override destroy(): void {
    this.destroyNestedWorkflow();
  }

  private destroyNestedWorkflow(): void {
    this.nestedWorkflow?.destroy();
    this.nestedWorkflow = undefined;
  }
}
