import { type Observable, observable } from 'knockout';
import type { CallParams, BaseVm as Contract } from '../contracts/baseVm';
import { applyMixin } from '../core/applyMixin';
import type { BusyItem } from '../core/busyItem';
import { BusyStack } from '../core/busyStack';
import { CodeBinder } from '../core/codeBinder';
import type { DateTime } from '../core/date';
import { type DelegatedMembers, delegateMembers } from '../core/delegateMembers';
import { Container, Inject } from '../core/dependencyInjection';
import { ErrorHandler } from '../core/errorHandler';
import type { Module } from '../core/module';
import { Router } from '../core/router';
import { Signal } from '../core/signal';
import { UserPackage } from '../core/userPackage';
import * as util from '../core/util';
import { View } from '../core/view';
import type { ViewStepData } from '../core/viewStepData';
import type { StepState } from '../core/workflowEngine';
import { AudioManager } from '../device/audio';
import { Interactor } from '../device/interactor';
import { Reporting } from '../device/reporting';
import { Scanner } from '../device/scanner';
import { Keyboard, SpeechToText } from '../device/speechToText';
import { TextToSpeech } from '../device/tts';
import { type CheckResult, InputProcessor } from '../masterData/inputProcessor';
import { MdSettings } from '../masterData/mdSettings';
import { MdTemplates } from '../masterData/mdTemplates';
import { MdVehicle } from '../masterData/mdVehicle';
import { LanguageModule } from '../model/appearance/languageModule';
import { ThemeModule } from '../model/appearance/themeModule';
import { TruckInfoModule } from '../model/box/truckInfoModule';
import type { KeyValuePairs } from '../model/data/keyValuePairs';
import { Model } from '../model/model';
import { GeoModule } from '../model/positions/geoModule';
import { busyMarkers } from './base/busyMarkers';
import {
  createEagerChildren,
  createHookCallers,
  defineChildGetters,
  destroyChildren,
  type MadeChildren,
} from './base/childLifecycle';
import type { Children } from './base/children';
import { dialogs } from './base/dialogs';
import { expressionTools } from './base/expressionTools';
import { focus } from './base/focus';
import type { Hooks } from './base/hooks';
import { idTemplates } from './base/idTemplates';
import { inputChecks } from './base/inputChecks';
import { keyValuePairs } from './base/keyValueInputs';
import { navigation } from './base/navigation';
import { otherWorkflows } from './base/otherWorkflows';
import { preferences } from './base/preferences';
import { type ScanParameters, scanning } from './base/scanning';
import { delegatedMembers, type Services, serviceOperations } from './base/serviceOperations';
import { subscribe } from './base/subscriptions';
import { texts } from './base/texts';
import { type RunningTimer, timers } from './base/timers';
import { statuses } from './base/vehicleStatuses';
import { basicViewActions, viewActions } from './base/viewActions';
import { viewSteps } from './base/viewSteps';

const operations = {
  ...busyMarkers,
  ...dialogs,
  ...expressionTools,
  ...focus,
  ...serviceOperations,
  ...idTemplates,
  ...inputChecks,
  ...keyValuePairs,
  ...navigation,
  ...otherWorkflows,
  ...preferences,
  ...scanning,
  ...statuses,
  ...texts,
  ...timers,
  ...viewActions,
  ...viewSteps,
};
type Operations = typeof operations;

/** In the first step of a workflow, its call stack has this length: one entry for the start, and one for the step. */
const FIRST_STEP_DEPTH = 2;

export interface BaseVm
  extends Operations,
    DelegatedMembers<Services, typeof delegatedMembers>,
    Children,
    Hooks {}

/**
 * The view model of a module: `$root` of its pages, `self` of the expressions in its settings, and the object on which
 * its workflow works. Each file in `base/` adds the members for one concern.
 */
export class BaseVm implements Contract {
  @Inject(() => AudioManager) readonly audio!: AudioManager;
  @Inject(() => BusyStack) readonly busyStack!: BusyStack;
  @Inject(() => CodeBinder) readonly codeBinder!: CodeBinder;
  @Inject(() => ErrorHandler) readonly errorHandler!: ErrorHandler;
  @Inject(() => GeoModule) readonly geoModule!: GeoModule;
  @Inject(() => InputProcessor) readonly inputProcessor!: InputProcessor;
  @Inject(() => Interactor) readonly interactor!: Interactor;
  @Inject(() => Keyboard) readonly keyboard!: Keyboard;
  @Inject(() => LanguageModule) readonly languageModule!: LanguageModule;
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => MdTemplates) readonly mdTemplates!: MdTemplates;
  @Inject(() => MdVehicle) readonly mdVehicle!: MdVehicle;
  @Inject(() => Model) readonly model!: Model;
  @Inject(() => Reporting) readonly reporting!: Reporting;
  @Inject(() => Router) readonly router!: Router;
  @Inject(() => Scanner) readonly scanner!: Scanner;
  @Inject(() => SpeechToText) readonly speechToText!: SpeechToText;
  @Inject(() => TextToSpeech) readonly tts!: TextToSpeech;
  @Inject(() => ThemeModule) readonly themeModule!: ThemeModule;
  @Inject(() => TruckInfoModule) readonly truckInfoModule!: TruckInfoModule;
  @Inject(() => UserPackage) readonly uPackage!: UserPackage;

  /** Available to expressions. */
  readonly util = util;
  readonly userPackage: UserPackage['userPackage'];
  readonly createBinding: CodeBinder['createBinding'];
  readonly basicViewActions = basicViewActions;

  /**
   * The state of the module's workflow. `innerMostStep` is the step of a nested workflow, if the current step runs one.
   */
  readonly workflow = {
    isFirst: observable(true),
    currentStep: observable(''),
    innerMostStep: observable(''),
    stepState: observable<StepState | ''>(''),
  };
  readonly stepData: Record<string, ViewStepData> = {};
  /** The subscriptions that end when the view model is destroyed. */
  readonly subscriptions: { dispose(): void }[] = [];
  readonly madeChildren: MadeChildren = {};
  isDestroyed = false;
  /** Data that all view models share. */
  readonly sessionState: Record<string, unknown>;
  /** The settings of the module. */
  // biome-ignore lint/suspicious/noExplicitAny: the pages know what the settings of their module hold
  readonly settings: Observable<any>;
  readonly settingsHashVisible: Observable<boolean>;
  readonly useOrderManagementProcessing: Observable<boolean>;
  readonly _settingsName: string;
  /** Whether the driver sees this module. */
  readonly isModuleActive: Observable<boolean>;
  readonly currentDateTime: Observable<DateTime>;
  /** Dispatched when the minute has changed. */
  readonly timeChangedEvent = new Signal();
  readonly timers = observable<Record<string, RunningTimer | undefined>>({});
  readonly _keyValuePairs = observable<Record<string, KeyValuePairs>>({});

  /** Whether any work is running: `busySync` if input is blocked meanwhile, `busyBackground` if it is only shown. */
  readonly busy = observable(false);
  readonly busyBackground = observable(false);
  readonly busySync = observable(false);
  readonly _busyStack: BusyItem[] = [];
  /**
   * The sounds of open dialogs, by the texts of the dialogs. They are kept here, because the settings may have changed
   * when a dialog closes.
   */
  readonly _dialogSounds = new Map<unknown, string>();
  readonly dataLock: Observable<boolean>;

  readonly language: Observable<string>;
  readonly userLanguage: Observable<string>;
  readonly customerLanguage: Observable<string>;
  readonly theme: Observable<string>;
  /** The font size in percent. */
  readonly fontSize: Observable<number | string>;
  readonly brightnessAutomaticMode: Observable<boolean | number>;
  /** The brightness, from 0 to 1000. */
  readonly screenBrightness: Observable<number | string>;

  /** The text of the last scan. `checkedBarcode` is the result of the last check of a scanned or typed text. */
  readonly barcode = observable('');
  readonly checkedBarcode = observable<CheckResult | undefined>();
  readonly transponderNo: Observable<string | null>;
  /**
   * Whether pages show that the driver practises. They do not in the preview of configuration tools, which is always in
   * training mode.
   */
  readonly isPractising = observable(false);
  readonly playScanSound = observable(true);
  readonly deviceScanVibration = observable(true);
  /** Scan parameters by the ids of workflow steps. */
  readonly _scannerEnabledForStepsParam: Record<string, ScanParameters | undefined> = {};
  /** Parameters for the next scan only. */
  _cameraScannerParams?: ScanParameters;
  readonly keyboardVisible: Observable<boolean>;
  speechToTextPending = false;
  speechToTextCb?: (text: string) => unknown;

  constructor(
    readonly module: Module,
    readonly callParams: CallParams,
  ) {
    Container.fillInjectionsOf(this);
    const { codeBinder, languageModule, model, themeModule } = this;
    this.userPackage = this.uPackage.userPackage;
    this.createBinding = codeBinder.createBinding.bind(codeBinder);
    this.sessionState = model.getSessionState();
    this._settingsName = module.getSettingsName();
    this.settings = observable(this.mdSettings.getGroup(this._settingsName));
    createEagerChildren(this);

    this.currentDateTime = observable(model.currentDateTime);
    this.dataLock = observable(model.getDataLock());
    this.isModuleActive = observable(module.isTopModule());
    this.language = observable(languageModule.get());
    this.userLanguage = observable(languageModule.getUserLang());
    this.customerLanguage = observable(languageModule.getCustomerLang());
    this.theme = observable(themeModule.getTheme());
    this.fontSize = observable(themeModule.getSize());
    this.brightnessAutomaticMode = observable<boolean | number>(themeModule.getBrightnessMode());
    this.screenBrightness = observable<number | string>(themeModule.getBrightnessLevel());
    this.transponderNo = observable(model.getTransponderNo());
    this.keyboardVisible = observable(this.keyboard.isVisible());
    this.settingsHashVisible = observable(this.getSettings('core.theme.settingsHashVisible'));
    this.useOrderManagementProcessing = observable(
      this.getSettings('core.groupage.useOrderManagementInterface'),
    );
    this._onBusyChanged();
    this.followServices();
  }

  /** Copies the members of a workflow's extension. Getters stay getters, and functions are called on the view model. */
  extend(members: object): void {
    Object.defineProperties(this, Object.getOwnPropertyDescriptors(members));
    createHookCallers(this, members);
  }

  /**
   * Returns a promise for which the module has to wait before its first step, or undefined. It waits until the tours
   * are loaded and a change of the training mode has ended, because all entries have to belong either to practice or to
   * real work.
   */
  getMissingData(): Promise<unknown> | undefined {
    const { toursToCome, trainingMode } = this.model;
    const tours = this.module.routeParams.moduleParams.withoutTours ? undefined : toursToCome?.();
    return trainingMode.changing?.then(() => tours) ?? tours;
  }

  /** The registration, under the name that templates use. */
  get data(): Children['registration'] {
    return this.registration;
  }

  getSettingsName(): string {
    return this._settingsName;
  }

  /** Returns any part of the settings tree. The path begins at the root. */
  // biome-ignore lint/suspicious/noExplicitAny: the reader knows the setting
  getSettings(path: string): any {
    return this.mdSettings.getSettings(path);
  }

  addTimeChangedEvent(listener: () => unknown): void {
    this.timeChangedEvent.add(listener, this);
  }

  removeTimeChangedEvent(listener: () => unknown): void {
    this.timeChangedEvent.remove(listener, this);
  }

  onModuleTopStateChanged(isTop: boolean): void {
    this.isModuleActive(isTop);
    this._checkScannerEnableForSteps();
  }

  destroy(): void {
    this.isDestroyed = true;
    for (const subscription of this.subscriptions.splice(0)) subscription.dispose();
    for (const name of Object.keys(this.timers())) this.stopTimer(name);
    this.popAllBusyItems();
    this._releaseScanner();
    destroyChildren(this);
    if (this.speechToTextPending) this.speechRecognition(false).catch(util.ignoreError);
  }

  private followServices(): void {
    const { busyStack, mdSettings, model } = this;
    const { workflow } = this.module;
    const onWorkflowChanged = this.onWorkflowChanged.bind(this);
    workflow.addListener(onWorkflowChanged);
    this.subscriptions.push(
      { dispose: () => workflow.removeListener(onWorkflowChanged) },
      this.speechToText.onSpeechRecognized((text) => this._onSpeechRecognized(text)),
      this.keyboard.onVisibilityChanged((isVisible) => this.keyboardVisible(isVisible)),
    );
    subscribe(this, mdSettings.addListener, mdSettings.removeListener, () => this.onSettingsTreeChanged());
    subscribe(this, busyStack.event.add, busyStack.event.remove, () => this._onBusyChanged());
    subscribe(this, View.viewChangedEvent.add, View.viewChangedEvent.remove, () =>
      this._checkScannerEnableForSteps(),
    );
    const { dataLockEvent, timeChangedEvent, trainingModeChangedEvent, transponderNoChangedEvent } = model;
    const showMode = () => {
      // When its work is done, a module keeps showing whether that was practice or real work.
      if (!this.module.isDone)
        this.isPractising(model.isTrainingModeEnabled() && model.app.type !== 'LIVECONFIG');
    };
    showMode();
    subscribe(this, trainingModeChangedEvent.add, trainingModeChangedEvent.remove, showMode);
    subscribe(this, dataLockEvent.add, dataLockEvent.remove, (isLocked) => this.dataLock(isLocked));
    subscribe(this, timeChangedEvent.add, timeChangedEvent.remove, () => {
      this.currentDateTime(model.currentDateTime);
      this.timeChangedEvent.dispatch();
    });
    subscribe(this, transponderNoChangedEvent.add, transponderNoChangedEvent.remove, (no) =>
      this.transponderNo(no),
    );
    this._followPreferences();
  }

  private onSettingsTreeChanged(): void {
    this.settings(this.mdSettings.getGroup(this._settingsName));
    this.settingsHashVisible(this.getSettings('core.theme.settingsHashVisible'));
    this.onSettingsChanged?.();
  }

  private onWorkflowChanged(currentStep = '', stackDepth = 0, innerMostStep = '', state: StepState): void {
    this.workflow.isFirst(stackDepth <= FIRST_STEP_DEPTH);
    this.workflow.currentStep(currentStep);
    this.workflow.innerMostStep(innerMostStep);
    this.workflow.stepState(state);
    this._checkScannerEnableForSteps();
  }
}

applyMixin(BaseVm.prototype, operations);
defineChildGetters(BaseVm.prototype);
delegateMembers(BaseVm, delegatedMembers);
