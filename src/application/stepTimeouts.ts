import { AppStack } from '../core/appStack';
import { Container } from '../core/dependencyInjection';
import { type LongTimer, startLongTimer } from '../core/longTimer';
import type { Module } from '../core/module';
import { Router } from '../core/router';
import { evaluateSetting } from '../core/settingsExpression';
import type { WorkflowListener } from '../core/workflowEngine';
import { MdSettings } from '../masterData/mdSettings';
import type { StepTimeout } from '../settings/core';

/** Opens a route if a step of the top module takes too long. */
export class StepTimeouts {
  private module?: Module;
  private stepId?: string;
  private timer?: LongTimer;

  constructor() {
    Container.get(AppStack).onActiveModuleChanged((module) => this.onActiveModuleChanged(module));
  }

  private getTimeouts(): readonly StepTimeout[] {
    return (
      Container.get(MdSettings).getUsable('core.workflowStepTimeouts', Array.isArray)?.filter(Boolean) ?? []
    );
  }

  private onActiveModuleChanged(module?: Module | null): void {
    if (module === this.module) return;
    this.module?.workflow.removeListener(this.onStep, this);
    this.module = undefined;
    this.timer?.cancel();
    if (!module || this.getTimeouts().length === 0) return;
    this.module = module;
    this.stepId = module.workflow.getRecursiveWorkflow().getCurrentStepId();
    module.workflow.addListener(this.onStep, this);
    this.check();
  }

  private onStep(...[, , stepId, state]: Parameters<WorkflowListener>): void {
    if (state !== 'executing' || stepId === this.stepId) return;
    this.stepId = stepId;
    this.check();
  }

  private check(): void {
    this.timer?.cancel();
    const { module, stepId } = this;
    const workflow = module?.workflow.getRecursiveWorkflow().name;
    const found = this.getTimeouts().find((entry) => entry.workflow === workflow && entry.step === stepId);
    if (!module || !stepId || !found) return;
    /** Returns false if the expression fails. Then no route is opened. */
    const evaluate = (setting: 'timeout' | 'resultRoute' | 'resultCallParams') => {
      const functionName = 'checkActiveStepTimeout';
      const reader = { tags: 'application', module: 'application/application', functionName, setting };
      return evaluateSetting(found[setting] ?? '', { self: module.viewmodel }, reader, false);
    };
    const seconds = Number(evaluate('timeout'));
    if (!(seconds >= 1)) return;
    this.timer = startLongTimer(() => {
      const route = evaluate('resultRoute');
      const callParams = evaluate('resultCallParams');
      if (!route || callParams === false) return;
      const router = Container.get(Router);
      // If the module of the route is already open, the present module does not become its caller. Otherwise, the open
      // module would cover the present one whenever the driver comes back.
      const callingModule = router.findRoute(route)?.instance ? undefined : module;
      router.routeTo(route, { ...callParams }, callingModule);
    }, seconds * 1000);
  }
}
