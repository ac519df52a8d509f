import { evaluateExpression } from '../../core/codeBinder';
import type { GroupageSet } from '../../model/data/groupage/groupageSet';
import type { BaseVm } from '../baseVm';
import type { GroupageVm } from '../groupageVm';
import { readSetting } from './readSetting';

/** Access to running modules of other workflows, and to conditions for all modules. */
export const otherWorkflows = {
  /**
   * Returns the view model of the topmost running module of a workflow, or null.
   *
   * @param fromBottom takes the lowest module instead
   */
  getDataContextForWorkflow(workflowName: string, fromBottom?: boolean): BaseVm | null {
    const modules = this.model.getModulesForWorkflow(workflowName);
    const module = modules[fromBottom ? 0 : modules.length - 1];
    return (module?.viewmodel as BaseVm | undefined) ?? null;
  },

  getGroupageSetForWorkflow(workflowName: string, fromBottom?: boolean): GroupageVm | null {
    return this.getDataContextForWorkflow(workflowName, fromBottom)?.groupage ?? null;
  },

  /** Returns the tours of a running module of the workflow, or an empty set if no module runs. */
  getDataSetForWorkflow(workflowName: string, fromBottom?: boolean): GroupageSet {
    return this.getGroupageSetForWorkflow(workflowName, fromBottom)?.data() ?? this.groupage.newDataSet();
  },

  /**
   * Returns the value of a global condition: an expression that the settings have for all modules. Returns undefined if
   * there is none or it fails.
   */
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
