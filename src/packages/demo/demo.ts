import { MdTemplates } from '../../application/mdTemplates';
import { ViewModels } from '../../contracts/baseVm';
import { LanguageModule } from '../../contracts/languageModule';
import { MdTemplates as Templates } from '../../contracts/mdTemplates';
import { Container } from '../../core/dependencyInjection';
import { localize } from '../../core/localize';
import { Mediator } from '../../core/mediator';
import { Router } from '../../core/router';
import { UserPackage } from '../../core/userPackage';
import { DemoVm } from './demoVm';
import { registerDemoTemplates } from './templates';
import { registerDemoWorkflows } from './workflows';

/** The demo has no keys: its texts are shown as they are. */
const language: LanguageModule = {
  get: () => 'en',
  getUserLang: () => 'en',
  addListener: () => undefined,
  removeListener: () => undefined,
  addUserListener: () => undefined,
  translateDOMElement: (elements) => localize(elements, (text) => text),
};

/**
 * A small check of a lorry that uses every kind of workflow step and template. The app shows it until it has a
 * package of its own.
 */
export function registerDemo(): void {
  registerDemoTemplates();
  registerDemoWorkflows();
}

export function startDemo(): void {
  Container.provide(ViewModels, () => ({ create: (module, callParams) => new DemoVm(module, callParams) }));
  Container.provide(LanguageModule, () => language);
  Container.provide(Templates, () => Container.get(MdTemplates));
  Container.get(MdTemplates).initialize();
  Container.get(Mediator).initialize();
  const router = Container.get(Router);
  for (const route of Container.get(UserPackage).getRegisteredRoutes()) {
    const [name, description, workflow, settings, callParams = {}, moduleParams = {}] = route;
    router.addRoute(name, description, { workflow, settings, callParams, moduleParams });
  }
  router.routeTo('startup');
}
