import { Container } from '../../../core/dependencyInjection';
import type { HostRecord } from '../../../core/objectSerializer';
import type { Process } from '../../data/task/process';
import type { ProcessingOptions } from '../processingOptions';
import { WebService } from '../webservice';
import { type FinalizedTour, type FinalizingParameters, FinalizingTask, tourIdsOf } from './finalizingTask';
import { chooseProcessingInterface } from './processingTask';
import { TaskType } from './wsqTask';

/** Reports that the work of a processing is done, and how many packings were returned. */
export class FinalizeProcessingTask extends FinalizingTask {
  constructor(parameters: FinalizingParameters, uniqueRequestId?: string) {
    super(TaskType.FinalizeProcessing, parameters, uniqueRequestId);
  }

  static create(
    processes: readonly Process[] = [],
    options?: ProcessingOptions | null,
  ): FinalizeProcessingTask {
    const webService = Container.get(WebService);
    return new FinalizeProcessingTask({
      ...chooseProcessingInterface(options),
      processList: processes.map((process) => ({
        ...tourIdsOf(process),
        packingList: webService._extractPackingList(process.currentStatus.packing, true),
      })),
    });
  }

  protected override describe(tours: readonly FinalizedTour[]): HostRecord {
    return {
      ProcessElementList: tours
        .filter(({ packingList }) => packingList?.length)
        .map(({ taskRefId, packingList }) => ({
          Status: { AddInfoZel3: { PackingList: packingList } },
          TaskId: taskRefId,
        })),
    };
  }
}
