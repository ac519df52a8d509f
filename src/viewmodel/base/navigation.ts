import type { CallParams } from '../../contracts/baseVm';
import type { StepResult } from '../../core/stepResult';
import type { Processing } from '../../model/data/task/processing';
import type { BaseVm } from '../baseVm';
import { readElementParams } from './elementParams';

const isObject = (value: unknown): value is object =>
  (typeof value === 'object' && value !== null) || typeof value === 'function';

/** Ways to leave a page: to the next step of the workflow, or to another module. */
export const navigation = {
  /**
   * Passes a result to the current step: `step('next', addInfo)`. A click handler gets data and event instead, and the
   * clicked element may contain the result and additional information.
   */
  step(dataOrResult?: unknown, eventOrAddInfo?: unknown, result?: unknown, addInfo?: unknown): void {
    if (isObject(dataOrResult)) this._stepByEvent(eventOrAddInfo as Event | undefined, result, addInfo);
    else this.module.step(dataOrResult, eventOrAddInfo);
  },

  /** Ends the step with the result "next", if the page allows that at the moment. */
  next(_data?: unknown, event?: Event, addInfo?: unknown): void {
    if (this._allowNext(this.workflow.currentStep())) this._stepByEvent(event, 'next', addInfo);
  },

  prev(_data?: unknown, event?: Event, addInfo?: unknown): void {
    this._stepByEvent(event, 'prev', addInfo);
  },

  abort(_data?: unknown, event?: Event, addInfo?: unknown): void {
    this._stepByEvent(event, 'abort', addInfo);
  },

  _stepByEvent(event: Event | undefined, result: unknown, addInfo: unknown): void {
    const params = readElementParams(event?.currentTarget) ?? {};
    this.module.step(
      result === undefined ? params.result : result,
      params.resultAddInfo ? { ...params.resultAddInfo, ...(addInfo as object) } : addInfo,
    );
  },

  modulePushToTop(): true {
    this.module.pushToTop();
    return true;
  },

  modulePush(): true {
    return this.modulePushToTop();
  },

  /** Removes the pages of the module from the screen. Its workflow continues. */
  modulePull(): true {
    this.module.pull();
    return true;
  },

  /**
   * Opens the module that the clicked element names, with the element's parameters and the bound data. Returns a
   * promise for the end of that module, or null if there is no such route.
   */
  routeTo(data?: unknown, event?: Event, params?: CallParams): Promise<StepResult> | null {
    const element = event?.currentTarget;
    const callParams: CallParams = { ...params, ...readElementParams(element) };
    if (!('data' in callParams)) callParams.data = data;
    const href = element instanceof Element ? element.getAttribute('href') : null;
    return this._open(callParams.target || href || '', callParams);
  },

  /** Resolves when the opened module has ended, or with null if there is no such route. */
  async routeToTarget(route: string, params?: CallParams): Promise<StepResult | null> {
    return this._open(route, { ...params });
  },

  _open(route: string, callParams: CallParams): Promise<StepResult> | null {
    callParams.processingRef = this.getProcessingRef();
    return this.router.routeTo(route, callParams)?.getPromise() ?? null;
  },

  /**
   * Returns the open processing of the module. Does not create `groupage` for this, because a module without `groupage`
   * has no processing.
   */
  getProcessingRef(): Processing | undefined {
    return this.madeChildren.groupage && this.groupage.processingRef;
  },

  /** Resolves with the number that the driver has confirmed, or undefined if the calculator was cancelled. */
  async startCalculator(callback?: (value: unknown) => unknown): Promise<unknown> {
    const end = await this.routeToTarget('calculator');
    if (end?.result !== 'next') return undefined;
    callback?.(end.addInfo);
    return end.addInfo;
  },
} satisfies ThisType<BaseVm>;
