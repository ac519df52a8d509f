import type { BaseVm, CallParams } from '../../contracts/baseVm';
import { applyMixin } from '../../core/applyMixin';
import { Container, Inject } from '../../core/dependencyInjection';
import { TypedEventEmitter } from '../../core/events';
import { ignoreError } from '../../core/ignoreError';
import { tryStorage } from '../../core/pageStorage';
import { PromiseHolder } from '../../core/promiseHolder';
import { Router } from '../../core/router';
import { ViewStep } from '../../core/steps/viewStep';
import { View } from '../../core/view';
import { MdSettings } from '../../masterData/mdSettings';
import type { SettingsTree } from '../../masterData/settingsTree';
import { LanguageModule } from '../../model/appearance/languageModule';
import { Model } from '../../model/model';
import { Registration } from '../../model/registration/registration';
import { makeDeviceId } from '../../model/utils/makeDeviceId';
import { NoOpAuthProvider } from '../../model/webservice/auth/noopAuthProvider';
import { WebServiceClient } from '../../model/webservice/client';
import type { Translation } from '../../translations/languages';
import { copyFromHost } from './copyFromHost';
import { hostEditing } from './hostEditing';
import { withObjectValue } from './paths';
import { followInput } from './previewInput';
import { addPreviewStyles } from './previewStyles';
import type { BaseSettings, Draggable, LiveConfigEvent, ShownViewmodel } from './records';
import { settingsElements } from './settingsElements';
import { type EditorHost, TemplateEditor } from './templateEditor';
import { TEMPLATE_NAME } from './templateElements';

const VERSION = 'LiveConfig Version';

const previewDevices = [
  { name: 'Handheld', screenWidth: 360, screenHeight: 640 },
  { name: 'Tablet', screenWidth: 601, screenHeight: 962 },
  { name: 'DLog DLT-V7212', screenWidth: 1024, screenHeight: 768 },
];

export interface HostTranslation {
  code: string;
  translations: Translation;
}

/** Switches training mode on, so that nothing that is entered leaves the preview. Resolves when it is on. */
function startTraining(model: Model): Promise<void> {
  if (model.isTrainingModeEnabled()) return Promise.resolve();
  return new Promise((resolve) => {
    const follow = (isOn: boolean) => {
      if (!isOn) return;
      model.trainingModeChangedEvent.remove(follow);
      resolve();
    };
    model.trainingModeChangedEvent.add(follow);
    model.setTrainingMode(true);
  });
}

/** Returns the name of the page's own template, if it has one. Ignores the names of included templates. */
function getTemplateName(view?: View): string | undefined {
  const page = view?.getDOMElement();
  const names = page ? [page, ...page.children].map((element) => element.getAttribute(TEMPLATE_NAME)) : [];
  const isOwn = (name: string | null) =>
    !!name && [name, `masterData/templates/${name}`].includes(view?.templateName ?? '');
  return names.find(isOwn) ?? undefined;
}

const operations = { ...hostEditing, ...settingsElements };
type Operations = typeof operations;

export interface LiveConfigInterface extends Operations {}

/** The functions that the host page can call, and the events that it gets. */
export class LiveConfigInterface implements EditorHost {
  @Inject(() => LanguageModule) private readonly languageModule!: LanguageModule;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Model) private readonly model!: Model;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => Router) private readonly router!: Router;
  @Inject(() => WebServiceClient) private readonly client!: WebServiceClient;

  private readonly eventEmitter = new TypedEventEmitter<LiveConfigEvent>();
  readonly onEvent = this.eventEmitter.event;
  /** Resolved when the app may open its first screen. */
  readonly initPromiseHolder = new PromiseHolder();
  /** Events that wait until the pages show the last edit. */
  renderEventQueue: LiveConfigEvent[] = [];
  settings: SettingsTree = {};
  baseSettings?: BaseSettings;
  language = '';
  editorType?: string;
  /**
   * The last editor. It is kept when the editing ends, because its history is needed if the same template is edited
   * again.
   */
  editor?: TemplateEditor;
  dragData?: Draggable;
  activeViewmodel?: ShownViewmodel;
  private isFollowing = false;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** The editor, if a template is being edited now. */
  get activeEditor(): TemplateEditor | undefined {
    return this.editorType === 'template' ? this.editor : undefined;
  }

  async initialize(
    instance: { username: string; value: string | number },
    settings: SettingsTree,
    translation: HostTranslation,
    baseSettings?: BaseSettings,
  ): Promise<void> {
    tryStorage(() => window.parent.localStorage.setItem('debugConsoleOn', 'true'));
    const isFirst = !this.isFollowing;
    if (isFirst) this.follow();
    this.setBaseSettings(baseSettings);
    await this.setSettings(settings);
    await this.setTranslation(translation);
    if (isFirst) this.followLanguage();
    // In training mode, the back-end does not get the registration of this device.
    await startTraining(this.model);
    this.model.setUniqueDeviceId(makeDeviceId('LVCNFG'));
    await this.client.authenticate(NoOpAuthProvider, {}, false).catch(ignoreError);
    const username = String(instance.username).replace(/[^A-Za-z0-9]+/g, '_');
    await this.registration.setRegistration(`LiveConfig-${username}-${instance.value}`).catch(ignoreError);
    this.initPromiseHolder.resolve();
  }

  /** Resolves when the settings are in effect. */
  setSettings(settings: SettingsTree): Promise<void> {
    this.settings = copyFromHost(settings);
    return this.mdSettings.setSettings({ versionLabel: VERSION, config: this.settings });
  }

  /** Resolves when the screens show the translation. */
  async setTranslation({ code, translations }: HostTranslation): Promise<void> {
    this.language = code;
    await this.languageModule.setTranslation(code, VERSION, copyFromHost(translations));
    this.languageModule.setUserLang(code);
    this.languageModule.setCustomerLang(code);
  }

  setBaseSettings(baseSettings?: BaseSettings): void {
    this.baseSettings = copyFromHost(baseSettings);
  }

  routeTo(moduleName: string, callParams?: CallParams): void {
    this.router.routeTo(moduleName, copyFromHost(callParams));
  }

  enableEditor(type: string, templateName = ''): void {
    const isTemplate = type === 'template';
    // The editor is created first: if that fails, the preview must not switch to editing, where it ignores all clicks.
    if (!isTemplate) this.editor = undefined;
    else if (this.editor?.templateName !== templateName) this.editor = new TemplateEditor(this, templateName);
    this.editorType = type;
    document.body.draggable = isTemplate;
    this.emitEvent({ type: 'drawer', drawer: this.getDrawer() });
    this.emitEvent({ type: 'tree', tree: this.getTree() });
    const attributes = this.getAttributes();
    this.emitEvent({ type: 'attributes', groups: this.getAttributeGroups(), attributes });
    this.emitEvent({ type: 'undo-availability', canUndo: this.canUndo(), canRedo: this.canRedo() });
    document.body.classList.toggle('mox-liveconfig-template', isTemplate);
    document.body.classList.toggle('mox-liveconfig-config', !isTemplate);
    this.markSelection();
  }

  disableEditor(): void {
    this.editorType = undefined;
    document.body.draggable = false;
    document.body.classList.remove('mox-liveconfig-template', 'mox-liveconfig-config');
  }

  setSettingsValue(path: string, value: unknown): void {
    this.settings = withObjectValue(this.settings, path, copyFromHost(value));
    // The settings are not stored. That would delay the page, and nobody needs them after the preview.
    this.mdSettings.setTemporarySettings(this.settings);
    this.emitEvent({ type: 'settings', attribute: path, value: copyFromHost(value) });
    // Sends the waiting events even if nothing was rendered, for example after an expression with a typing error.
    Promise.resolve().then(() => this.afterRendering());
  }

  emitEvent(event: LiveConfigEvent, afterRender = false): void {
    if (afterRender) {
      this.renderEventQueue.push(event);
      return;
    }
    const send = () => {
      console.warn('LIVECONFIG: Event: ', event);
      this.eventEmitter.emit(event);
    };
    requestAnimationFrame(() => requestAnimationFrame(send));
  }

  getDeviceDescriptions(): typeof previewDevices {
    return previewDevices;
  }

  private follow(): void {
    this.isFollowing = true;
    addPreviewStyles();
    followInput(this);
    ViewStep.showViewEvent.add(this.onViewShown, this);
    View.viewRenderedEvent.add(this.afterRendering, this);
  }

  /** Reports a language that the driver chooses in the preview, but not one that the host page has set. */
  private followLanguage(): void {
    let shown = this.languageModule.get();
    this.languageModule.addListener((code) => {
      // Listeners are also called for new texts in the same language.
      const isNews = code !== shown && code !== this.language;
      shown = code;
      if (!isNews) return;
      this.language = code;
      this.emitEvent({ type: 'language', code });
    });
  }

  private onViewShown(viewmodel: BaseVm, step: ViewStep): void {
    const view = step.getView();
    this.activeViewmodel = viewmodel as ShownViewmodel;
    const page = view?.getDOMElement();
    this.emitEvent({
      type: 'routing',
      moduleName: step.module.route.route,
      basePath: page ? this.activeViewmodel.viewGetSettingsPath(page).replace(/\./g, '/') : '',
      template: getTemplateName(view),
    });
  }

  private afterRendering(): void {
    for (const event of this.renderEventQueue.splice(0)) this.emitEvent(event);
    this.markSelection();
  }

  private markSelection(): void {
    const editor = this.activeEditor;
    editor?.select(editor.selectedComponents, true);
  }
}

const { prototype } = LiveConfigInterface;
applyMixin(prototype, operations);

/**
 * Calls that are written to the console, for developers of a host page. The list leaves out calls that only follow the
 * pointer.
 */
const logged = ['initialize', 'setSettings', 'setTranslation', 'setBaseSettings', 'routeTo', 'enableEditor']
  .concat(['disableEditor', 'setSettingsValue', 'clickElement', 'moveElementToPoint', 'dropElementAtPoint'])
  .concat(Object.keys(hostEditing));
for (const name of logged) {
  const run = (prototype as unknown as Record<string, (...values: unknown[]) => unknown>)[name]!;
  Object.defineProperty(prototype, name, {
    value(this: LiveConfigInterface, ...values: unknown[]) {
      console.warn(`LIVECONFIG: ${name}()`, ...values);
      return run.apply(this, values);
    },
  });
}
