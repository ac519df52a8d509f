import { provideServices } from '../../../src/application/providedServices';
import { LanguageModule } from '../../../src/contracts/languageModule';
import { Container } from '../../../src/core/dependencyInjection';
import { localize } from '../../../src/core/localize';
import { Mediator } from '../../../src/core/mediator';
import { Router } from '../../../src/core/router';
import { UserPackage } from '../../../src/core/userPackage';
import { startViewBinding } from '../../../src/core/viewBinding';
import { MdSettings } from '../../../src/masterData/mdSettings';
import { MdTemplates } from '../../../src/masterData/mdTemplates';
import { provideViewModels } from '../../../src/viewmodel/viewModels';
import { registerDemo } from './demo';

/** A language module that returns all texts without translating them. */
const language: LanguageModule = {
  get: () => 'en',
  getUserLang: () => 'en',
  translate: (text) => text,
  addListener: () => undefined,
  removeListener: () => undefined,
  addUserListener: () => undefined,
  translateDOMElement: (elements) => localize(elements, (text) => text),
};

export const start = (): Promise<void> => startPackage(registerDemo);

/**
 * Starts the screens of a package without the rest of the app.
 *
 * @param prepare runs before the first screen, when the services are there
 */
export async function startPackage(
  registerPackage: () => void,
  prepare?: () => Promise<void>,
): Promise<void> {
  document.body.innerHTML = '<div id="zel3pagecontainer" class="mox-pagecontainer"></div>';
  startViewBinding();
  provideServices();
  provideViewModels();
  registerPackage();
  Container.provide(LanguageModule, () => language);
  Container.get(MdTemplates).initialize();
  Container.get(Mediator).initialize();
  await prepare?.();
  const router = Container.get(Router);
  for (const route of Container.get(UserPackage).getRegisteredRoutes()) {
    const [name, description, workflow, settings, callParams = {}, moduleParams = {}] = route;
    router.addRoute(name, description, { workflow, settings, callParams, moduleParams });
  }
  router.routeTo('startup');
}

/** Changes templates by way of the settings, as the back-end can do at any time. */
export const configure = (templates: object): void =>
  Container.get(MdSettings).setTemporarySettings({ masterData: { templates } });
