/** Shows the pages of the package without the services behind them, in Node and in a browser. */
import { observable, unwrap } from 'knockout';
import type { BaseVm } from '../../../contracts/baseVm';
import { Camera } from '../../../contracts/camera';
import type { Device } from '../../../contracts/device';
import { InputProcessor as InputProcessorContract } from '../../../contracts/inputProcessor';
import { Interactor } from '../../../contracts/interactor';
import { LanguageModule as LanguageContract } from '../../../contracts/languageModule';
import { MdTemplates as MdTemplatesContract } from '../../../contracts/mdTemplates';
import { mox } from '../../../contracts/mox';
import { Container } from '../../../core/dependencyInjection';
import { getObjectValue } from '../../../core/objectPath';
import type { Includes } from '../../../core/pageBuilder';
import { View } from '../../../core/view';
import { startViewBinding } from '../../../core/viewBinding';
import { ViewStepData } from '../../../core/viewStepData';
import { InputProcessor } from '../../../masterData/inputProcessor';
import { MdSettings } from '../../../masterData/mdSettings';
import { MdStatusVehicleCheck } from '../../../masterData/mdStatusVehicleCheck';
import { MdStorage } from '../../../masterData/mdStorage';
import { MdTemplates } from '../../../masterData/mdTemplates';
import { createMasterDataTable } from '../../../masterData/testing/memoryMasterData';
import { type LanguageModel, LanguageModule } from '../../../model/appearance/languageModule';
import { allTexts } from '../../../translations/defaultTranslations';
import { registerSharedTemplates } from '../../shared/templates';
import { registerTemplates } from '../templates';

/** A page, and the data that it gets from its step and its view model. */
export interface Screen {
  /** The path of the template, such as "modules/menu". */
  template: string;
  /** The settings of the page's module: the name of a settings module, or an object. */
  settings?: string | object;
  /** The path of the page's settings within the settings of its module. */
  settingsName?: string;
  /**
   * Values for getViewStepParam. A function among them is called, and the page gets its result.
   */
  viewParams?: Record<string, unknown>;
  includes?: Includes;
  callParams?: Record<string, unknown>;
  /** The members that the page binds, except for the ones that every view model has. */
  members?: object;
}

/** Creates the members that every page can use. */
function createViewmodel({ settings = '', settingsName = '', viewParams, callParams, members }: Screen) {
  // The page's own settings path and parameters travel in the step data, as the view model reads
  // them from there.
  const stepData = Object.assign(new ViewStepData(), { settingsName, stepParams: viewParams });
  const mdSettings = Container.get(MdSettings);
  // Records what the page asks for, in order, since no workflow is there to react. A test reads it
  // to see which step a click caused.
  const results: unknown[] = [];
  const give = (result: string) => () => {
    results.push(result);
  };
  const viewmodel = {
    callParams: callParams ?? {},
    settings: observable(
      typeof settings === 'string' ? settings && mdSettings.getSettings<object>(settings) : settings,
    ),
    getSettings: (path: string) => mdSettings.getSettings<unknown>(path),
    getViewStepData: () => stepData,
    // Settings are unwrapped first because `members` may replace the observable by a plain object.
    // A path that leads nowhere gives null.
    viewGetSettings: () => getObjectValue(unwrap(viewmodel.settings), settingsName) ?? null,
    getViewStepParam(_element: Element, name: string, fallback: unknown) {
      // Only null and undefined fall back, so a parameter of 0, false or '' is kept.
      const value = stepData.stepParams?.[name] ?? fallback;
      return typeof value === 'function' ? value() : value;
    },
    viewAllowNext: () => stepData.allowNext(),
    // Nothing is recorded while the step data forbids going on, so a blocked button leaves
    // `results` unchanged.
    next: () => {
      if (stepData.allowNext()) results.push('next');
    },
    prev: give('prev'),
    abort: give('abort'),
    // A single argument is recorded bare and several as a list: step('a') adds 'a', while
    // step('a', 1) adds ['a', 1].
    step: (...result: unknown[]) => results.push(result.length > 1 ? result : result[0]),
    routeTo: (_data: unknown, { currentTarget }: Event) =>
      results.push(`route ${(currentTarget as Element).getAttribute('href')}`),
    userLanguage: () => Container.get(LanguageModule).getUserLang(),
    // An empty key is returned as it is, without asking for a translation.
    i18nTranslate: (key: string, options?: object) =>
      key && Container.get(LanguageModule).translate(key, { ...options }),
    playDialogSound: (text: string) => results.push(`sound ${text}`),
    stopDialogSound: (text: string) => results.push(`silence ${text}`),
    ...members,
  };
  return { viewmodel, results };
}

/** @param language a language of `allTexts` */
export async function startScreens(language: string, texts = allTexts[language]): Promise<void> {
  const addDateNames = () => undefined;
  // For 'en' both keys are the same and the later one wins, so texts passed by the caller replace
  // the default English ones.
  mox.languages = { en: { texts: allTexts.en, addDateNames }, [language]: { texts, addDateNames } };
  // The pages need this container in the document. Setting the body also removes whatever an
  // earlier start left there.
  document.body.innerHTML = '<div id="zel3pagecontainer" class="mox-pagecontainer"></div>';
  const device = { getDeviceDescription: () => '', addSystemClockChangedListener: () => undefined };
  // The master data comes first, because the services initialised below are built on it.
  await Container.get(MdStorage).initialize(createMasterDataTable(), device as unknown as Device);
  // Code that asks for a contract gets the same object that is initialised below. The lookup sits
  // in a function and so runs only when the contract is requested.
  Container.provide<LanguageContract>(LanguageContract, () => Container.get(LanguageModule));
  Container.provide<MdTemplatesContract>(MdTemplatesContract, () => Container.get(MdTemplates));
  Container.provide<InputProcessorContract>(InputProcessorContract, () => Container.get(InputProcessor));
  Container.provide<Camera>(Camera, () => ({ bind: () => true }));
  // Runs the callback at once, without waiting for anything.
  Container.provide<Interactor>(Interactor, () => ({ interact: (callback) => callback() }));
  const model: LanguageModel = {
    // The stored language is how the requested language reaches the module. No further
    // translations are delivered, so the texts set above are the ones in use.
    loadPersistantData: async () => language,
    savePersistantData: async () => undefined,
    requestTranslations: async () => [],
    onlineTasks: { set: async () => null as never, clear: async () => undefined },
  };
  await Container.get(LanguageModule).initialize(model);
  await Container.get(InputProcessor).initialize();
  await Container.get(MdTemplates).initialize();
  await Container.get(MdStatusVehicleCheck).initialize();
  // Binding and templates have to be ready before showScreen loads its first page.
  startViewBinding();
  registerSharedTemplates();
  registerTemplates();
}

/**
 * The view on display, shared by successive calls of showScreen so that each one can remove its
 * predecessor.
 */
let shown: View | undefined;

/** Shows a page instead of the last one. */
export function showScreen(screen: Screen) {
  const { viewmodel, results } = createViewmodel(screen);
  // The old view goes before the new one is built, so that two pages never share the container.
  shown?.destroy();
  const view = new View(screen.template, viewmodel as unknown as BaseVm, screen.includes, {
    'data-mox-step': 'view',
  });
  // Remembered before loading, so that the next call also clears away a view whose template was
  // not found.
  shown = view;
  if (!view.load()) throw new Error(`There is no template ${screen.template}.`);
  view.show();
  const page = view.getDOMElement() as HTMLElement;
  /** The visible cells of the navigation bar. */
  const cells = () =>
    [...page.querySelectorAll<HTMLElement>('.mox-footer-navbar > a')].filter(
      ({ style }) => style.display !== 'none',
    );
  // `results` is the live list and grows while the page is used. `cells` searches anew on each
  // call, because bindings can hide cells later; it looks at the inline style only, not at style
  // sheets.
  return { page, viewmodel, results, cells };
}
