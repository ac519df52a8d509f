import { provideServices } from '../../application/providedServices';
import type { CallParams } from '../../contracts/baseVm';
import { AppStack } from '../../core/appStack';
import { Container } from '../../core/dependencyInjection';
import type { Module } from '../../core/module';
import { Router } from '../../core/router';
import { UserPackage } from '../../core/userPackage';
import { startViewBinding } from '../../core/viewBinding';
import type { StepParams, WorkflowSteps } from '../../core/workflowDefinition';
import type { BaseVm } from '../baseVm';
import { provideViewModels } from '../viewModels';

startViewBinding();
provideServices();
provideViewModels();

interface PageOptions {
  route?: string;
  /** Path of the module's settings. */
  settings?: string;
  callParams?: CallParams;
  /** The members that the workflow adds to the view model. */
  members?: object;
  params?: StepParams;
  /** The steps that follow the page. Without them, every result ends the module. */
  behind?: WorkflowSteps;
}

/** Opens a module whose workflow has one view step, "page". Its result ends the module. */
export function openPage(markup: string, options: PageOptions = {}) {
  const { route = 'test', settings = 'test', callParams = {}, members = {}, params = {}, behind } = options;
  const userPackage = Container.get(UserPackage);
  const router = Container.get(Router);
  userPackage.registerTemplate(`modules/${route}`, `<div>${markup}</div>`);
  userPackage.registerWorkflow(route, {
    extendViewmodel: () => members,
    steps: [
      { id: 'page', type: 'viewStep', params: { template: `modules/${route}`, ...params } },
      {
        id: 'end',
        type: 'functionStep',
        params: { resultAddInfo: (_vm, _result, info) => info },
        final: true,
      },
      ...(behind?.steps ?? []),
    ],
    flow: [
      { steps: 'start', results: 'every', followStep: 'page' },
      ...(behind?.flow ?? []),
      { steps: 'page', results: 'every', followStep: 'end' },
    ],
  });
  router.addRoute(route, route, { workflow: route, settings, callParams: {}, moduleParams: {} });
  const module = router.routeTo(route, callParams) as Module;
  const find = (selector: string) => document.querySelector<HTMLElement>(`.mox-active-page ${selector}`)!;
  return {
    module,
    vm: module.viewmodel as BaseVm,
    find,
    click: (selector: string) => find(selector).click(),
    end: module.getPromise(),
  };
}

/** Ends all modules. Call it before each test. */
export function clearPages(): void {
  const stack = Container.get(AppStack);
  for (let top = stack.getTopItem(); top; top = stack.getTopItem()) top.destroy();
  document.body.innerHTML = '<div id="zel3pagecontainer"></div>';
}
