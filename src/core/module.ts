import { type BaseVm, type CallParams, ViewModels } from '../contracts/baseVm';
import { AppStack } from './appStack';
import { BusyItem, BusyItemType } from './busyItem';
import { Container, Inject } from './dependencyInjection';
import { ErrorHandler } from './errorHandler';
import type { Route, RouteParams } from './route';
import type { Step } from './step';
import { stepKinds } from './stepKinds';
import { StepResult } from './stepResult';
import { UserPackage } from './userPackage';
import type { ViewAction, ViewPart, WorkflowDefinition } from './workflowDefinition';
import { WorkflowEngine } from './workflowEngine';

type RouteToCall = [callParams: CallParams, callingModule?: Module];

/** A running screen: the workflow of its route, working on a view model of its own. */
export class Module {
  @Inject(() => AppStack) private readonly appStack!: AppStack;
  @Inject(() => ErrorHandler) private readonly errorHandler!: ErrorHandler;
  @Inject(() => UserPackage) private readonly userPackage!: UserPackage;
  @Inject(() => ViewModels) private readonly viewModels!: ViewModels;

  state: 'new' | 'destroy' = 'new';
  /**
   * Whether the work of this module is done, and its page only confirms that. A further call of the route then opens a
   * new module, and this page ends with the result "replaced".
   */
  isDone = false;
  /** Blocks input while the user has no page of this module to work on. */
  readonly busy: BusyItem;
  readonly workflow: WorkflowEngine;
  readonly viewmodel: BaseVm;
  /** Resolves when the module ends, with the final result of its workflow. */
  readonly promise: Promise<StepResult>;
  viewParts?: Record<string, ViewPart>;
  viewActions?: Record<string, ViewAction>;
  /** Calls of this module's route that arrive before its first steps have run. */
  private routeToQueue?: RouteToCall[];

  constructor(
    readonly route: Route,
    readonly description: string,
    readonly routeParams: RouteParams,
    readonly callParams: CallParams,
  ) {
    Container.fillInjectionsOf(this);
    this.busy = new BusyItem(BusyItemType.SYNC);
    this.workflow = new WorkflowEngine(description);
    this.workflow.addListener(this.checkDoBusy, this);
    this.promise = this.workflow.getPromise().then((result) => {
      this.exit();
      return result;
    });
    this.viewmodel = this.viewModels.create(this, callParams);
  }

  /**
   * Runs the workflow up to its first waiting step. If that fails, the module ends and the error is thrown. If data are
   * missing, the module is opened without a page, and the workflow starts when the data have been loaded.
   */
  start(callingModule?: Module): Promise<StepResult> {
    this.routeToQueue = [];
    const missing = this.viewmodel.getMissingData?.();
    this.runOrEnd(() => {
      if (!this.routeParams.moduleParams.multipleInstance) this.route.registerInstance(this);
      if (!this.routeParams.moduleParams.background) this.pushOnAppStackTop(callingModule);
      if (!missing) this.startWorkflow();
    });
    if (missing) this.startAfter(missing).catch((error) => this.errorHandler.notifyError(error));
    else this.runQueuedCalls();
    return this.promise;
  }

  getPromise(): Promise<StepResult> {
    return this.promise;
  }

  /** Adds the steps and connections of a workflow to an engine, and its members to the view model. */
  initializeWorkflow(
    engine: WorkflowEngine,
    definition: WorkflowDefinition,
    workflowParams?: CallParams,
  ): void {
    const callParams = workflowParams ? { ...this.callParams, ...workflowParams } : this.callParams;
    const extension = definition.extendViewmodel?.(this.viewmodel, callParams);
    if (extension) this.viewmodel.extend(extension);

    for (const { id, type, params, final, omitPush, cloneWithInitialResult } of definition.steps) {
      const StepKind = stepKinds.get(type);
      if (!StepKind)
        throw new EvalError(`${this.description}: Unknown step type "${type}" for step "${id}".`);
      const step = new StepKind(this.viewmodel, this, id, params);
      engine.addStep(id, type, step, final, omitPush, cloneWithInitialResult);
    }
    for (const { steps, results, followStep, params } of definition.flow)
      engine.connect(steps, results, followStep, params);
  }

  /** Called when the route is called again while this module runs. */
  onRouteTo(callParams: CallParams, callingModule?: Module): void {
    if (this.routeToQueue) {
      this.routeToQueue.push([callParams, callingModule]);
      return;
    }
    const { background, omitPushOnRestart } = this.routeParams.moduleParams;
    const keepsPlace = (background || omitPushOnRestart) && this.appStack.hasItem(this);
    if (!keepsPlace) this.pushOnAppStackTop(callingModule);
    this.viewmodel.onRouteTo?.(callParams);
  }

  /** Ends the module, at whatever step it is. */
  exit(): void {
    if (this.state === 'destroy') return;
    this.state = 'destroy';
    try {
      this.route.unregisterInstance(this);
      this.appStack.remove(this);
      this.workflow.removeListener(this.checkDoBusy, this);
      this.workflow.destroy();
      this.viewmodel.destroy();
    } finally {
      this.busy.remove();
      // Other modules may still be waiting for this one.
      this.workflow.finish(new StepResult('error', 'Module was destroyed'));
    }
  }

  destroy(): void {
    this.exit();
  }

  /** Passes a result to the current step. */
  step(result?: unknown, addInfo?: unknown): void {
    this.workflow.resolveCurrentStep(new StepResult(result, addInfo));
  }

  onNotifyBack(): void {
    this.step('prev');
  }

  /** @param recursive asks the innermost workflow that runs within the current step */
  getCurrentStep(recursive = false): Step | null {
    return this.workflow.getCurrentStep(recursive);
  }

  getSettingsName(): string {
    return this.routeParams.settings;
  }

  pushOnAppStackTop(callingModule?: Module): void {
    // An ended module would never be removed from the screen again.
    if (this.state !== 'destroy') this.appStack.push(this, callingModule);
  }

  isTopModule(): boolean {
    return this.appStack.isTopItem(this);
  }

  pushToTop(): void {
    this.pushOnAppStackTop();
  }

  /** Removes the module from the screen. Its workflow continues. */
  pull(): void {
    this.appStack.remove(this);
  }

  onActivate(): void {
    this.workflow.onActivate();
    this.viewmodel.onModuleTopStateChanged(true);
    this.checkDoBusy();
  }

  onDeactivate(): void {
    this.workflow.onDeactivate();
    this.viewmodel.onModuleTopStateChanged(false);
    this.busy.setIdle();
  }

  private async startAfter(missing: Promise<unknown>): Promise<void> {
    await missing;
    if (this.state === 'destroy') return;
    this.runOrEnd(() => this.startWorkflow());
    this.runQueuedCalls();
  }

  /** Does a part of the start. If it fails, ends the module and throws the error. */
  private runOrEnd(work: () => void): void {
    try {
      work();
    } catch (error) {
      this.routeToQueue = undefined;
      this.workflow.finish(new StepResult('error', error));
      this.exit();
      throw error;
    }
  }

  private runQueuedCalls(): void {
    const { routeToQueue: calls = [] } = this;
    this.routeToQueue = undefined;
    for (const call of calls) this.onRouteTo(...call);
  }

  private startWorkflow(): void {
    const name = this.routeParams.workflow;
    const definition = this.userPackage.getWorkflow(name);
    if (definition) {
      this.initializeWorkflow(this.workflow, definition);
      this.viewParts = definition.viewParts;
      this.viewActions = definition.viewActions;
      this.workflow.start(new StepResult('start'));
    } else {
      const error = new Error(`Module '${name}' not found.`);
      this.errorHandler.notifyError(error);
      this.workflow.finish(new StepResult('error', error));
      this.exit();
    }
  }

  private checkDoBusy(): void {
    if (!this.isTopModule()) return;
    if (this.getCurrentStep(true)?.stepType === 'viewStep') this.busy.setIdle();
    else this.busy.setBusy();
  }
}
