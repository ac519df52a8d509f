import { evaluateExpression } from '../../core/codeBinder';
import type { GroupageSet } from '../../model/data/groupage/groupageSet';
import type { BaseVm } from '../baseVm';
import type { GroupageVm } from '../groupageVm';
import { readSetting } from './readSetting';

/** What a module can find out beyond its own workflow. */
export const otherWorkflows = {
  /**
   * The view model of a running module of that workflow, or null.
   *
   * @param fromBottom takes the one that was opened first, not the last
   */
  getDataContextForWorkflow(workflowName: string, fromBottom?: boolean): BaseVm | null {
    const modules = this.model.getModulesForWorkflow(workflowName);
    const module = modules[fromBottom ? 0 : modules.length - 1];
    return (module?.viewmodel as BaseVm | undefined) ?? null;
  },

  getGroupageSetForWorkflow(workflowName: string, fromBottom?: boolean): GroupageVm | null {
    return this.getDataContextForWorkflow(workflowName, fromBottom)?.groupage ?? null;
  },

  /** What the tours of that module hold; an empty set where it does not run. */
  getDataSetForWorkflow(workflowName: string, fromBottom?: boolean): GroupageSet {
    return this.getGroupageSetForWorkflow(workflowName, fromBottom)?.data() ?? this.groupage.newDataSet();
  },

  /** The value of an expression that the settings have under a name for all modules; nothing when there is none. */
  checkGlobalCondition(name: string, ...args: unknown[]): unknown {
    const condition = this.mdSettings.getSettings<string | undefined>(`globalConditions.${name}`);
    if (!condition) return undefined;
    return readSetting(
      'checkGlobalCondition',
      () => evaluateExpression(condition, { self: this, args }),
      (message) => `Configuration error in '${name}': ${message}`,
    );
  },
} satisfies ThisType<BaseVm>;
