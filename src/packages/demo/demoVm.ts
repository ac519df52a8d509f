/*
 * Gives the demo's templates one object to bind to: from a DOM element it finds the data of the
 * surrounding step, and it hands the results of a page on to the module.
 */
import { observable } from 'knockout';
import type { BaseVm, CallParams } from '../../contracts/baseVm';
import type { Module } from '../../core/module';
import type { ViewStepData } from '../../core/viewStepData';
import { demoSettings } from './settings';

/** The view model of the demo: what its pages need to find their step and to leave it. */
export class DemoVm implements BaseVm {
  readonly stepData: Record<string, ViewStepData> = {};

  readonly settings = observable(demoSettings);

  constructor(
    readonly module: Module,
    readonly callParams: CallParams,
  ) {}

  extend(members: object): void {
    Object.assign(this, members);
  }

  /**
   * If no entry of `stepData` matches the element, the result is an empty object, so callers can
   * read its members without a null check.
   */
  getViewStepData(element: Element): Partial<ViewStepData> {
    const stepId = element.closest('[data-mox-step]')?.getAttribute('data-mox-step');
    return this.stepData[stepId ?? ''] ?? {};
  }

  /**
   * Without an `allowNext`, or if it returns null or undefined, going on is allowed; a returned
   * false stays false.
   */
  viewAllowNext(element: Element): unknown {
    return this.getViewStepData(element).allowNext?.() ?? true;
  }

  step(result: unknown, addInfo?: unknown): void {
    this.module.step(result, addInfo);
  }

  readonly next = (): void => this.step('next');
  readonly prev = (): void => this.step('prev');

  onModuleTopStateChanged(): void {}
  destroy(): void {}
}
