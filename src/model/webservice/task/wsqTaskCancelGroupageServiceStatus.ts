/*
 * Cancels statuses of tasks in the open processing of their tour. The interface and the checkpoint
 * are fixed at creation, while the identifier of the processing is looked up when the task runs.
 * With order management the request names only the processing, not the single tasks.
 */
import { isTruthy, keep } from '../../../core/fields';
import type { TaskLevel } from '../../data/taskLevel';
import type { ProcessingOptions } from '../processingOptions';
import { chooseProcessingInterface, type ProcessingParameters, ProcessingTask } from './processingTask';
import { TaskType } from './wsqTask';

/** Tasks whose statuses are cancelled. They belong to one level and one tour. */
export interface CancelRequest {
  level: TaskLevel;
  taskIds: readonly string[];
  proTaskRefId: string;
  proRefId: string;
  checkpoint?: string;
}

interface Parameters extends ProcessingParameters {
  requestObject: CancelRequest;
  checkpoint: string;
}

/** Cancels statuses that tasks have got in the open processing. */
export class CancelGroupageServiceStatusTask extends ProcessingTask<void, Parameters> {
  constructor(parameters: Parameters, uniqueRequestId?: string) {
    super(TaskType.CancelGroupageServiceStatus, parameters, uniqueRequestId);
  }

  static create(
    requestObject: CancelRequest,
    options?: ProcessingOptions | null,
  ): CancelGroupageServiceStatusTask {
    return new CancelGroupageServiceStatusTask({
      ...chooseProcessingInterface(options),
      requestObject,
      checkpoint: requestObject.checkpoint ?? 'GROUPAGE_SERVICE_LOAD',
    });
  }

  async execute(): Promise<void> {
    const { requestObject, checkpoint, directHostId } = this.parameters;
    const { level, taskIds, proTaskRefId, proRefId } = requestObject;
    const UniqueIdentifier = this.findOpen({ taskRefId: proTaskRefId, refId: proRefId });
    // Without an open processing for the tour, the task ends without sending anything.
    if (!UniqueIdentifier) return;
    // Fills only the list of the requested level. For the level "tra" and the ids ["5", "6"],
    // TransactionTaskIds is ["5", "6"] and the other lists are empty.
    const idsOf = (name: TaskLevel) => (name === level ? taskIds : []);
    const TaskIds = {
      ProcessTaskIds: idsOf('pro'),
      TransactionTaskIds: idsOf('tra'),
      JobTaskIds: idsOf('job'),
      UnitTaskIds: idsOf('uni'),
    };
    // Spreading false adds no fields, so TaskIds and ProcessingType are missing from the request
    // with order management.
    await this.ask({
      UniqueIdentifier,
      ...keep(isTruthy, { DirectHostId: directHostId }),
      ...(!this.isOrderManagement && { TaskIds, ProcessingType: checkpoint }),
    });
  }
}
