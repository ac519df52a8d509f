import type { WorkflowDefinition } from '../../../core/workflowDefinition';
import { checkList } from './vehicleCheck/checkListSteps';
import { closing } from './vehicleCheck/closing';
import { extendViewmodel } from './vehicleCheck/members';
import { opening } from './vehicleCheck/opening';
import { resultLists } from './vehicleCheck/resultLists';

/** The check of a vehicle before departure, or of a loading unit. */
export const vehicleCheck: WorkflowDefinition = {
  extendViewmodel,
  steps: [...opening.steps, ...checkList.steps, ...resultLists.steps, ...closing.steps],
  flow: [...opening.flow, ...checkList.flow, ...resultLists.flow, ...closing.flow],
};
