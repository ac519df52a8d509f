import type { Module } from '../../core/module';
import type { Model } from '../model';

/** Which workflows run. */
export const openWorkflows = {
  getActiveWorkflows(): string[] {
    return this.appStack.getActiveWorkflowList();
  },

  getModulesForWorkflow(name: string): Module[] {
    return this.appStack.getModulesForWorkflow(name);
  },

  isWorkflowActive(name: string): boolean {
    return this.getActiveWorkflows().includes(name);
  },
} satisfies ThisType<Model>;
