/*
 * Lets modules run in tests without real view models: on import, it registers a factory in the
 * container that creates a `TestVm` for a module. A test adds a route with `addTestRoute` and
 * reaches the view model of the opened module through `vmOf`. It can then fill `stepData`, call
 * `step` to go on in the workflow, or read from `events` what the module has told the view model.
 */
import { type BaseVm, type CallParams, ViewModels } from '../../contracts/baseVm';
import { Container } from '../dependencyInjection';
import type { Module } from '../module';
import { Router } from '../router';
import { type RouteTuple, UserPackage } from '../userPackage';
import type { ViewStepData } from '../viewStepData';
import type { WorkflowDefinition } from '../workflowDefinition';

/** Stands in for the view model of a module. */
export class TestVm implements BaseVm {
  readonly stepData: Record<string, ViewStepData> = {};
  /** The calls of the module, in their order. */
  readonly events: unknown[] = [];
  // biome-ignore lint/suspicious/noExplicitAny: extensions add what they like
  [member: string]: any;

  constructor(
    readonly module: Module,
    readonly callParams: CallParams,
  ) {}

  /**
   * A test decides through the call parameters whether there is anything to wait for.
   */
  getMissingData(): Promise<unknown> | undefined {
    return this.callParams.missing;
  }

  extend(members: object): void {
    Object.assign(this, members);
  }

  getViewStepData(element: Element): Partial<ViewStepData> {
    // `closest` begins with the element itself, so the step's own element works as well as those
    // inside it. A step without an entry in `stepData` yields an empty object.
    const stepId = element.closest('[data-mox-step]')?.getAttribute('data-mox-step');
    return this.stepData[stepId ?? ''] ?? {};
  }

  step(result: unknown, addInfo?: unknown): void {
    this.module.step(result, addInfo);
  }

  onModuleTopStateChanged(isTop: boolean): void {
    this.events.push(isTop ? 'top' : 'covered');
  }

  destroy(): void {
    this.events.push('destroyed');
  }
}

Container.provide(ViewModels, () => ({ create: (module, callParams) => new TestVm(module, callParams) }));

export const vmOf = (module: Module | null): TestVm => module?.viewmodel as TestVm;

/** Adds a route whose workflow has the same name. */
export function addTestRoute(
  name: string,
  workflow?: WorkflowDefinition,
  moduleParams: RouteTuple[5] = {},
  callParams: CallParams = {},
): void {
  // Without a workflow only the route is added, which suits a workflow that is registered
  // separately under this name.
  if (workflow) Container.get(UserPackage).registerWorkflow(name, workflow);
  Container.get(Router).addRoute(name, `${name} workflow`, {
    workflow: name,
    settings: name,
    callParams,
    moduleParams,
  });
}
