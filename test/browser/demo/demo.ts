import { registerDemoTemplates } from './templates';
import { registerDemoWorkflows } from './workflows';

/** Registers a small check of a lorry that uses every kind of workflow step and template. */
export function registerDemo(): void {
  registerDemoTemplates();
  registerDemoWorkflows();
}
