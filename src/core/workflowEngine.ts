import { mox } from '../contracts/mox';
import type { LogValues } from '../device/logRecord';
import { Reporting, ReportingLevel } from '../device/reporting';
import { Connection } from './connection';
import { Container, Inject } from './dependencyInjection';
import { ErrorHandler } from './errorHandler';
import { PromiseHolder } from './promiseHolder';
import { Signal } from './signal';
import type { Step } from './step';
import { StepResult } from './stepResult';
import type { StepParams } from './workflowDefinition';
import { type NextStep, type StepEntry, toPlainText, WorkflowGraph } from './workflowGraph';

/** "preparing" before a step runs, "executing" when it has returned its result or a promise of it. */
export type StepState = 'preparing' | 'executing';

export type WorkflowListener = (
  currentStepId: string | undefined,
  stackDepth: number,
  innermostStepId: string | undefined,
  state: StepState,
) => unknown;

/** Returns a value for the log. Objects are not written out, because they can be large or contain private data. */
const describe = (value: unknown): string =>
  typeof value === 'string' ? JSON.stringify(value) : toPlainText(value);

function toJson(value: unknown): string | undefined {
  try {
    return JSON.stringify(value);
  } catch {
    return toPlainText(value);
  }
}

/**
 * Runs one workflow: executes a step, chooses the next one by its result, and waits if a step waits. `start` runs all
 * steps up to the first one that waits.
 */
export class WorkflowEngine {
  @Inject(() => Reporting) private readonly reporting!: Reporting;
  @Inject(() => ErrorHandler) private readonly errorHandler!: ErrorHandler;

  private readonly flow = new WorkflowGraph((fault) =>
    this.logFault(ReportingLevel.CRITICAL, `Configuration error: ${fault}`, 'MOXCNTRLSYNC'),
  );
  private currentStepId?: string;
  private finished = false;
  private destroyed = false;
  private readonly end = new PromiseHolder<StepResult>();
  private readonly changed = new Signal<Parameters<WorkflowListener>>();

  constructor(public name: string) {
    Container.fillInjectionsOf(this);
    this.log(ReportingLevel.VERBOSE, 'created');
  }

  setName(name: string): void {
    this.name = name;
  }

  addStep(
    stepId: string,
    stepType: string,
    step: Step,
    final = false,
    omitPush = false,
    cloneWithInitialResult = false,
  ): void {
    this.flow.addStep(stepId, stepType, step, { final, omitPush, cloneWithInitialResult });
  }

  /** @param steps step ids, "every", or "type:" with a step type */
  connect(
    steps: string | readonly string[],
    results: unknown,
    followStep: string,
    params?: StepParams,
  ): void {
    this.flow.connect(steps, new Connection(results, followStep, params));
  }

  /**
   * Starts the workflow. Returns a promise of its final result. Throws errors that stop the workflow before its first
   * waiting step.
   */
  start(result: StepResult): Promise<StepResult> {
    this.log(ReportingLevel.VERBOSE, 'started');
    this.run(this.flow.start(), result);
    return this.end.promise;
  }

  /** Resolves with the result of the final step and never rejects. */
  getPromise(): Promise<StepResult> {
    return this.end.promise;
  }

  finish(result: StepResult): void {
    if (this.finished) return;
    this.finished = true;
    this.log(ReportingLevel.VERBOSE, 'finished');
    this.end.resolve(result);
  }

  destroy(): void {
    this.destroyed = true;
    for (const { step } of this.flow.getEntries()) step?.destroy();
    this.log(ReportingLevel.VERBOSE, 'destroyed');
  }

  getStackDepth(): number {
    return this.flow.callStack.length;
  }

  /** Whether a step or a connection has this id. */
  hasStep(stepId: string): boolean {
    return !!this.flow.getEntry(stepId);
  }

  getStep(stepId: string): Step | null {
    return this.flow.getEntry(stepId)?.step ?? null;
  }

  getCurrentStepId(): string | undefined {
    return this.currentStepId;
  }

  /** @param recursive asks the innermost workflow that runs within the current step */
  getCurrentStep(recursive = false): Step | null {
    const engine = recursive ? this.getRecursiveWorkflow() : this;
    return engine.getCurrentEntry()?.step ?? null;
  }

  getRecursiveWorkflow(): WorkflowEngine {
    return this.getCurrentStep()?.nestedWorkflow?.getRecursiveWorkflow() ?? this;
  }

  /** Passes a result from outside to the current step, such as an input of the user, a scan or the back key. */
  resolveCurrentStep(result: StepResult): void {
    if (this.reporting.checkFilter(ReportingLevel.VERBOSE, 'workflow'))
      this.log(ReportingLevel.VERBOSE, 'Resolving async step', {
        functionName: 'resolveCurrentStep',
        values: [
          ['stepId', this.currentStepId ?? null],
          ['result', toJson(result.result)],
          ['resultAddInfo', toJson(result.addInfo)],
        ],
      });
    const step = this.getCurrentStep();
    if (step?.resolve) step.resolve(result);
    else this.logStep(ReportingLevel.IMPORTANT, 'step cannot be resolved async', result);
  }

  /** Whether a connection leads on from the current step with this result. */
  isCurrentStepResultAvailable(result: unknown): boolean {
    const entry = this.getCurrentEntry();
    return !!entry && !!this.flow.findConnection(entry, result);
  }

  onActivate(): void {
    this.getCurrentStep()?.onActivate();
  }

  onDeactivate(): void {
    this.getCurrentStep()?.onDeactivate();
  }

  addListener(listener: WorkflowListener, context?: unknown): void {
    this.changed.add(listener, context);
  }

  removeListener(listener: WorkflowListener, context?: unknown): void {
    this.changed.remove(listener, context);
  }

  signalChange(state: StepState): void {
    const innermostStepId = this.getRecursiveWorkflow().currentStepId ?? this.currentStepId;
    this.changed.dispatch(this.currentStepId, this.getStackDepth(), innermostStepId, state);
  }

  private getCurrentEntry(): StepEntry | undefined {
    return this.flow.getEntry(this.currentStepId);
  }

  /** Runs steps one after the other until one waits or the workflow ends. */
  private run(next: NextStep, previous: StepResult): void {
    this.flow.beginRun();
    while (!this.destroyed) {
      const { entry, params } = next;
      const cause = entry.initialResult ?? previous;
      this.currentStepId = entry.stepId;
      if (!entry.omitPush) this.flow.callStack.push(entry.stepId);
      this.signalChange('preparing');
      this.log(ReportingLevel.VERBOSE, `"${entry.stepId}" - execute step, Params: ${describe(params)}`);
      const result = this.execute(next, cause);
      this.signalChange('executing');

      if (entry.final) {
        this.logStep(ReportingLevel.NORMAL, 'step (finished) final', result, cause);
        this.finish(result);
        return;
      }
      if (result.isAsync()) {
        this.wait(entry, result, cause);
        return;
      }
      this.logStep(ReportingLevel.NORMAL, 'step finished sync', result, cause);
      // A step may have ended its own module.
      if (this.destroyed) return;
      next = this.flow.chooseNextStep(entry, result);
      previous = result;
    }
  }

  private execute({ entry, params }: NextStep, previous: StepResult): StepResult {
    try {
      const result = entry.step.execute(params, previous);
      return result instanceof StepResult ? result : new StepResult(result);
    } catch (error) {
      // A final step must not end with a rejected promise, because the caller of the workflow would take that for a
      // success.
      return entry.final ? this.toErrorResult(error) : new StepResult(Promise.reject(error));
    }
  }

  private async wait(entry: StepEntry, pending: StepResult, cause: StepResult): Promise<void> {
    const result = await Promise.resolve(pending.result).then(
      (value) => (value instanceof StepResult ? value : new StepResult(value, pending.addInfo)),
      (reason) => this.toErrorResult(reason, pending.addInfo),
    );
    if (this.destroyed) return;
    this.logStep(ReportingLevel.NORMAL, 'step finished async', result, cause);
    try {
      this.run(this.flow.chooseNextStep(entry, result), result);
    } catch (error) {
      // No caller can catch this error. The workflow ends, so that the page below it is shown again.
      this.finish(this.toErrorResult(error));
    }
  }

  /**
   * Converts a failure to a result. Without a result, the workflow would stay at its step and block the screen for
   * ever.
   */
  private toErrorResult(reason: unknown, addInfo?: unknown): StepResult {
    if (!(reason instanceof Error)) return new StepResult(reason, addInfo);
    // Only the text of the error is logged, because the error of a failed request contains the sent data.
    this.logFault(ReportingLevel.IMPORTANT, `"${this.currentStepId}" - step failed: ${toPlainText(reason)}`);
    this.errorHandler.notifyError(reason);
    return new StepResult('error', reason);
  }

  private log(
    level: ReportingLevel,
    message: string,
    more: { functionName?: string; values?: LogValues; errorCode?: string } = {},
  ): void {
    const { functionName = 'log', values, errorCode } = more;
    const text = `${this.name}: ${message}`;
    this.reporting.report(level, ['workflow'], 'core/workflowEngine', functionName, text, values, errorCode);
  }

  /**
   * Logs a fault. If the console does not show the log, the fault is also written to the console, so that the developer
   * of the workflow notices it.
   */
  private logFault(level: ReportingLevel, message: string, errorCode?: string): void {
    this.log(level, message, { errorCode });
    if (!mox.reportToConsole) console.warn(`${this.name}: ${message}`);
  }

  /**
   * @param cause the result that led to the current step. With it, the step's parameter `report` can add values to the
   * record.
   */
  private logStep(level: ReportingLevel, event: string, result: StepResult, cause?: StepResult): void {
    const stepId = this.currentStepId ?? '>step name lost<';
    const values = cause && this.getReportValues(cause);
    this.log(level, `"${stepId}" - ${event}, Result: ${describe(result.result)}`, { values });
  }

  private getReportValues(cause: StepResult): LogValues | undefined {
    const step = this.getCurrentStep();
    if (!step?.stepParams.report) return undefined;
    try {
      return step.evaluateParam(step.stepParams.report, cause)?.values;
    } catch (error) {
      this.errorHandler.notifyError(error as Error);
      return undefined;
    }
  }
}
