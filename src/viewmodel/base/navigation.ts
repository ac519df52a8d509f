import type { CallParams } from '../../contracts/baseVm';
import type { StepResult } from '../../core/stepResult';
import type { Processing } from '../../model/data/task/processing';
import type { BaseVm } from '../baseVm';
import { readElementParams } from './elementParams';

const isObject = (value: unknown): value is object =>
  (typeof value === 'object' && value !== null) || typeof value === 'function';

/** Where the driver goes from a page: to the next step of the workflow, or to another module. */
export const navigation = {
  /**
   * Hands the current step its result: `step('next', addInfo)`. As the handler of a click it also gets data and event,
   * and the clicked element may say result and additional information itself.
   */
  step(dataOrResult?: unknown, eventOrAddInfo?: unknown, result?: unknown, addInfo?: unknown): void {
    if (isObject(dataOrResult)) this._stepByEvent(eventOrAddInfo as Event | undefined, result, addInfo);
    else this.module.step(dataOrResult, eventOrAddInfo);
  },

  /** Does nothing while the page does not allow it. */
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

  /** Takes the pages of the module away; its workflow goes on. */
  modulePull(): true {
    this.module.pull();
    return true;
  },

  /**
   * Opens the module that the clicked element names, with its parameters and the bound data. Gives the end of that
   * module, or null when there is none.
   */
  routeTo(data?: unknown, event?: Event, params?: CallParams): Promise<StepResult> | null {
    const element = event?.currentTarget;
    const callParams: CallParams = { ...params, ...readElementParams(element) };
    if (!('data' in callParams)) callParams.data = data;
    const href = element instanceof Element ? element.getAttribute('href') : null;
    return this._open(callParams.target || href || '', callParams);
  },

  /** Resolves with null when there is no such route. */
  async routeToTarget(route: string, params?: CallParams): Promise<StepResult | null> {
    return this._open(route, { ...params });
  },

  _open(route: string, callParams: CallParams): Promise<StepResult> | null {
    callParams.processingRef = this.getProcessingRef();
    return this.router.routeTo(route, callParams)?.getPromise() ?? null;
  },

  /** A module whose tours nobody has read yet has not begun any work on them. */
  getProcessingRef(): Processing | undefined {
    return this.madeChildren.groupage && this.groupage.processingRef;
  },

  /** Resolves with the number that the driver confirmed, if he did. */
  async startCalculator(callback?: (value: unknown) => unknown): Promise<unknown> {
    const end = await this.routeToTarget('calculator');
    if (end?.result !== 'next') return undefined;
    callback?.(end.addInfo);
    return end.addInfo;
  },
} satisfies ThisType<BaseVm>;
