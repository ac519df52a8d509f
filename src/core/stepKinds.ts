import type { StepClass } from './step';
import { FunctionStep } from './steps/functionStep';
import { ModuleStep } from './steps/moduleStep';
import { SetStateStep } from './steps/setStateStep';
import { ViewStep } from './steps/viewStep';
import { WorkflowStep } from './steps/workflowStep';
import type { StepKind } from './workflowDefinition';

/** The classes of all steps that workflow definitions can contain. */
export const stepKinds: ReadonlyMap<StepKind, StepClass> = new Map<StepKind, StepClass>([
  ['functionStep', FunctionStep],
  ['moduleStep', ModuleStep],
  ['setStateStep', SetStateStep],
  ['viewStep', ViewStep],
  ['workflowStep', WorkflowStep],
]);
