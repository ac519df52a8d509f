import { type Observable, observable } from 'knockout';
import { MdSettings } from '../application/mdSettings';
import type { CallParams, BaseVm as Contract } from '../contracts/baseVm';
import { Container, Inject } from '../core/dependencyInjection';
import type { Module } from '../core/module';
import { Router } from '../core/router';
import * as util from '../core/util';
import type { ViewStepData } from '../core/viewStepData';
import type { StepState } from '../core/workflowEngine';
import { type Children, childClasses, childNames } from './base/children';
import { navigation } from './base/navigation';
import { viewSteps } from './base/viewSteps';

const operations = { ...navigation, ...viewSteps };
type Operations = typeof operations;

export interface BaseVm extends Operations, Children {}

/** A call stack this long holds the start and the first step. */
const FIRST_STEP_DEPTH = 2;

/**
 * The view model of a module: `$root` of its pages, `self` of the expressions in its settings, and what its workflow
 * works on. Each file in `base/` holds one concern.
 */
export class BaseVm implements Contract {
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => Router) readonly router!: Router;

  /** For expressions. */
  readonly util = util;
  /** Where the workflow of the module stands. The innermost step is that of a workflow within the current step. */
  readonly workflow = {
    isFirst: observable(true),
    currentStep: observable(''),
    innerMostStep: observable(''),
    stepState: observable<StepState | ''>(''),
  };
  readonly stepData: Record<string, ViewStepData> = {};
  /** Ended with the view model. Its children add theirs. */
  readonly subscriptions: { dispose(): void }[] = [];
  /** The settings of the module. */
  // biome-ignore lint/suspicious/noExplicitAny: the pages know what the settings of their module hold
  readonly settings: Observable<any>;
  readonly _settingsName: string;
  /** Its module is the one that the driver sees. */
  readonly isModuleActive: Observable<boolean>;

  constructor(
    readonly module: Module,
    readonly callParams: CallParams,
  ) {
    Container.fillInjectionsOf(this);
    this._settingsName = module.getSettingsName();
    this.settings = observable(this.getSettings(this._settingsName));
    this.mdSettings.addListener(this._onSettingsChanged, this);
    this.createChildren();
    this.isModuleActive = observable(module.isTopModule());
    module.workflow.addListener(this._onWorkflowChanged, this);
  }

  /** Takes over the members of a workflow's extension: getters stay getters, and functions run on the view model. */
  extend(members: object): void {
    Object.defineProperties(this, Object.getOwnPropertyDescriptors(members));
  }

  getSettingsName(): string {
    return this._settingsName;
  }

  /** Any part of the settings tree, by its whole path. */
  // biome-ignore lint/suspicious/noExplicitAny: the reader knows the setting
  getSettings(path: string): any {
    return this.mdSettings.getSettings(path);
  }

  onModuleTopStateChanged(isTop: boolean): void {
    this.isModuleActive(isTop);
  }

  /** A workflow may bring this: the settings have changed. */
  onSettingsChanged?(): unknown;

  destroy(): void {
    for (const subscription of this.subscriptions) subscription.dispose();
    for (const name of childNames) (this[name] as { destroy(): void } | undefined)?.destroy();
    this.module.workflow.removeListener(this._onWorkflowChanged, this);
    this.mdSettings.removeListener(this._onSettingsChanged, this);
  }

  _onSettingsChanged(): void {
    this.settings(this.getSettings(this._settingsName));
    this.onSettingsChanged?.();
  }

  _onWorkflowChanged(currentStep = '', stackDepth = 0, innerMostStep = '', state: StepState): void {
    this.workflow.isFirst(stackDepth <= FIRST_STEP_DEPTH);
    this.workflow.currentStep(currentStep);
    this.workflow.innerMostStep(innerMostStep);
    this.workflow.stepState(state);
  }

  private createChildren(): void {
    for (const name of childNames) {
      const Child = childClasses[name] as (new (baseVm: BaseVm) => unknown) | undefined;
      // Each at once: the next one may use it.
      if (Child) Object.assign(this, { [name]: new Child(this) });
    }
  }
}

Object.defineProperties(BaseVm.prototype, Object.getOwnPropertyDescriptors(operations));
