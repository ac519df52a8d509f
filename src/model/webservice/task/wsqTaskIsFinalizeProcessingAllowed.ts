import type { HostRecord } from '../../../core/objectSerializer';
import type { Process } from '../../data/task/process';
import type { ProcessingOptions } from '../processingOptions';
import { type FinalizingParameters, FinalizingTask, tourIdsOf } from './finalizingTask';
import { chooseProcessingInterface } from './processingTask';
import { TaskType } from './wsqTask';

/** Asks whether a processing may be finalised. */
export class IsFinalizeProcessingAllowedTask extends FinalizingTask {
  constructor(parameters: FinalizingParameters, uniqueRequestId?: string) {
    super(TaskType.IsFinalizeProcessingAllowed, parameters, uniqueRequestId);
  }

  static create(
    processes: readonly Process[] = [],
    options?: ProcessingOptions | null,
  ): IsFinalizeProcessingAllowedTask {
    return new IsFinalizeProcessingAllowedTask({
      ...chooseProcessingInterface(options),
      processList: processes.map(tourIdsOf),
    });
  }

  protected override describe(): HostRecord {
    return {};
  }
}
