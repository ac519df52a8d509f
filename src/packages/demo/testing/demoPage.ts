/*
 * Runs just the demo's workflows in an otherwise empty document. `start` replaces the body, sets
 * up view binding and services, registers the demo and then opens the route "startup". `configure`
 * puts templates into the temporary settings of the same shared `Container`, so it can change them
 * while a page is shown.
 */
import { MdSettings } from '../../../application/mdSettings';
import { MdTemplates } from '../../../application/mdTemplates';
import { provideServices } from '../../../application/providedServices';
import { LanguageModule } from '../../../contracts/languageModule';
import { Container } from '../../../core/dependencyInjection';
import { localize } from '../../../core/localize';
import { Mediator } from '../../../core/mediator';
import { Router } from '../../../core/router';
import { UserPackage } from '../../../core/userPackage';
import { startViewBinding } from '../../../core/viewBinding';
import { provideViewModels } from '../../../viewmodel/viewModels';
import { registerDemo } from '../demo';

/** Texts are shown as they are. */
const language: LanguageModule = {
  get: () => 'en',
  getUserLang: () => 'en',
  addListener: () => undefined,
  removeListener: () => undefined,
  addUserListener: () => undefined,
  translateDOMElement: (elements) => localize(elements, (text) => text),
};

/** Screens and their engine alone, without the rest of the app. */
export function start(): void {
  document.body.innerHTML = '<div id="zel3pagecontainer" class="mox-pagecontainer"></div>';
  startViewBinding();
  provideServices();
  provideViewModels();
  // Must come before the loop over the routes, which hands the router only what is registered by
  // then.
  registerDemo();
  Container.provide(LanguageModule, () => language);
  Container.get(MdTemplates).initialize();
  Container.get(Mediator).initialize();
  const router = Container.get(Router);
  for (const route of Container.get(UserPackage).getRegisteredRoutes()) {
    // A route is a tuple whose last two members may be left out; they then become empty objects.
    const [name, description, workflow, settings, callParams = {}, moduleParams = {}] = route;
    router.addRoute(name, description, { workflow, settings, callParams, moduleParams });
  }
  // Comes last, because the router has to know the route before it can go there.
  router.routeTo('startup');
}

/** Brings templates with the settings, as the back-end can at any time. */
export const configure = (templates: object): void =>
  Container.get(MdSettings).setTemporarySettings({ masterData: { templates } });
