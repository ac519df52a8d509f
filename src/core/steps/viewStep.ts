import type { BaseVm } from '../../contracts/baseVm';
import { BusyItem, BusyItemType } from '../busyItem';
import type { Includes } from '../pageBuilder';
import { PromiseHolder } from '../promiseHolder';
import { Signal } from '../signal';
import { Step, type StepClass } from '../step';
import { StepResult } from '../stepResult';
import { View } from '../view';
import { ViewStepData } from '../viewStepData';
import type { StepParams } from '../workflowDefinition';

/** Milliseconds for which a new page accepts no input, because a touch may still be meant for the page before. */
const NEW_PAGE_BLOCKER_TIME = 300;

/** Shows a page and ends with what the user does on it. */
export class ViewStep extends Step {
  /** Dispatched when a step shows its page to the user. */
  static readonly showViewEvent = new Signal<[viewmodel: BaseVm, step: ViewStep]>();

  readonly stepType = 'viewStep';
  private readonly stepData = new ViewStepData();
  private templateName = '';
  private includes: Includes = {};
  private view?: View;
  /**
   * Whether the step ends with "error" if its page cannot be bound. This is set in workflows that can continue without
   * the page. Otherwise, the faulty page is shown, and blocks input until it can be bound.
   */
  private skipsFaultyPage = false;
  /** The result of a step that does not wait for the user. */
  private fixedResult?: StepResult;
  private pending = new PromiseHolder<StepResult>();

  constructor(...values: ConstructorParameters<StepClass>) {
    super(...values);
    this.offerStepData();
  }

  execute(connectionParams: StepParams, previous: StepResult): Promise<StepResult> {
    this.pending = new PromiseHolder();
    this.offerStepData();
    const params = this.mergeStepParams(this.stepParams, connectionParams);
    const { template, settingsName, viewParams, includes, result } = params;

    const templateName = this.evaluateParam(template, previous) ?? this.templateName;
    if (templateName !== this.templateName) this.destroyView();
    this.templateName = templateName;
    this.stepData.settingsName = this.evaluateParam(settingsName, previous) ?? '';
    this.stepData.stepParams = this.evaluateParam(viewParams, previous) ?? {};
    this.includes = this.evaluateParam(includes, previous) ?? {};
    this.skipsFaultyPage = !!params.skipsFaultyPage;
    this.fixedResult = 'result' in params ? new StepResult(this.evaluateParam(result, previous)) : undefined;
    this.showView();
    return this.pending.promise;
  }

  /** Ends the step. Only the first result of each run counts. */
  override resolve({ result, addInfo }: StepResult): void {
    this.pending.resolve(new StepResult(result, addInfo));
  }

  /** Called when the module is active again. */
  override onActivate(): void {
    this.showView();
  }

  override destroy(): void {
    this.destroyView();
  }

  getView(): View | undefined {
    return this.view;
  }

  /**
   * Publishes the step data in the view model. Repeated at each run, because a step with the same id in a nested
   * workflow may have replaced them.
   */
  private offerStepData(): void {
    this.viewmodel.stepData[this.stepId] = this.stepData;
  }

  private showView(): void {
    const busy = new BusyItem(BusyItemType.SYNC, false, undefined, NEW_PAGE_BLOCKER_TIME);
    try {
      const view = this.loadView(busy);
      if (view && this.module.isTopModule()) {
        if (!view.isTopMost()) busy.setBusy();
        view.show();
        ViewStep.showViewEvent.dispatch(this.viewmodel, this);
      }
      const result = this.fixedResult ?? (view ? undefined : new StepResult('error'));
      if (result) this.resolve(result);
    } finally {
      busy.remove();
    }
  }

  /** Returns the page, or undefined if there is none. The page is only built again if its templates have changed. */
  private loadView(busy: BusyItem): View | undefined {
    const isSame = this.view && JSON.stringify(this.view.includes) === JSON.stringify(this.includes);
    if (isSame) return this.view;
    busy.setBusy();
    this.view ??= new View(this.templateName, this.viewmodel, {}, { 'data-mox-step': this.stepId });
    this.view.includes = this.includes;
    if (!this.view.load() || (this.skipsFaultyPage && !this.view.isBound)) this.destroyView();
    return this.view;
  }

  private destroyView(): void {
    this.view?.destroy();
    this.view = undefined;
  }
}
