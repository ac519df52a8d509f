import { Container } from '../../../core/dependencyInjection';
import { isTruthy, keep } from '../../../core/fields';
import type { ComObject } from '../../data/comObject';
import type { Registration } from '../../data/registrationRecord';
import type { Process } from '../../data/task/process';
import { hostPreloadOptions } from '../operations/tourPreloadOperations';
import type { ProcessingOptions } from '../processingOptions';
import type { PreloadOptions } from '../tourRequest';
import { WebService } from '../webservice';
import { hostRefId } from './hostIds';
import { chooseProcessingInterface, type ProcessingParameters, ProcessingTask } from './processingTask';
import { IDENTIFIER_KEY, identifierKey, ORDER_MANAGEMENT } from './serverProcessing';
import { IncompleteAnswerError, type StoredRequest, TaskType } from './wsqTask';

interface Parameters extends ProcessingParameters {
  params: StoredRequest;
}

interface LogOnParameter {
  /** Id of the tour on the device, like `ProcessRefId`. */
  MappingId: string;
  ProcessRefId: string;
}

/** Opens a processing at the back-end for each tour, or a single one for all work of the device. */
export class OpenProcessingTask extends ProcessingTask<void, Parameters> {
  constructor(parameters: Parameters, uniqueRequestId?: string) {
    super(TaskType.OpenProcessing, parameters, uniqueRequestId);
  }

  static create(
    registration: Registration,
    comObjs: readonly ComObject[] = [],
    processes: readonly Process[] = [],
    processIdents: readonly string[] = [],
    checkpoints: readonly string[] = [],
    addInfo?: unknown,
    options?: ProcessingOptions | null,
    preloadOptions?: PreloadOptions | null,
  ): OpenProcessingTask {
    const { webserviceInterface, directHostId } = chooseProcessingInterface(options);
    const addressees = comObjs.map((comObj) =>
      Container.get(WebService)._genWebServiceComObject(comObj, true),
    );
    const forAll = () => ({
      LogOnParameter: [
        {
          Active: false,
          AddInfo: addInfo,
          Checkpoints: checkpoints,
          ComObjs: addressees,
          ProcessIdents: [...processes.map(({ target }) => target.refIdLabel), ...processIdents],
          ...hostPreloadOptions(preloadOptions ?? {}),
        },
      ],
    });
    const forTours = () => ({
      ...keep(isTruthy, { DirectHostId: directHostId }),
      ProcessingType: checkpoints[0] ?? 'GROUPAGE_SERVICE_LOAD',
      LogOnParameter: processes.map(({ taskRefId, refId }) => ({
        AddInfo: addInfo,
        MappingId: taskRefId,
        ProcessRefId: refId,
        ComObj: addressees[0],
      })),
    });
    const Reqdata = {
      Device: { No: registration.deviceId },
      ...(webserviceInterface === ORDER_MANAGEMENT ? forAll() : forTours()),
    };
    return new OpenProcessingTask({ webserviceInterface, params: { Reqdata, RequestBasisData: {} } });
  }

  async execute(): Promise<void> {
    const { Reqdata } = this.parameters.params;
    const open = this.isOrderManagement && this.read(IDENTIFIER_KEY);
    if (open) {
      this.report('There is already an active server processing!', [['uniqueIdentifier', open]]);
      return;
    }
    const answer = await this.ask(
      this.isOrderManagement ? Reqdata : { ...Reqdata, LogOnParameter: this.withHostTours() },
    );
    const opened = this.listOf<{ Processing: { UniqueIdentifier: string; ProcessRefIdLabel: string } }>(
      answer,
      'Processings',
    );
    if (this.isOrderManagement && !opened[0]?.Processing?.UniqueIdentifier)
      throw new IncompleteAnswerError('The answer has no identifier for the work');
    const identifiers: Record<string, string> = {};
    for (const { Processing } of this.isOrderManagement ? opened.slice(0, 1) : opened) {
      const name = this.isOrderManagement ? IDENTIFIER_KEY : identifierKey(Processing.ProcessRefIdLabel);
      identifiers[name] = Processing.UniqueIdentifier;
    }
    this.keep(identifiers);
  }

  override async executeTrainingMode(): Promise<void> {
    if (this.isOrderManagement) {
      this.keep({ [IDENTIFIER_KEY]: 'TM-UniqueIdentifier-OMP' });
      return;
    }
    const identifiers: Record<string, string> = {};
    for (const { ProcessRefId } of this.withHostTours())
      identifiers[identifierKey(ProcessRefId)] = `TM-UniqueIdentifier-${ProcessRefId}`;
    this.keep(identifiers);
  }

  private withHostTours(): LogOnParameter[] {
    const tours: LogOnParameter[] = this.parameters.params.Reqdata.LogOnParameter;
    return tours.map((tour) => ({
      ...tour,
      ProcessRefId: hostRefId(tour.MappingId, tour.ProcessRefId, this.read) as string,
    }));
  }
}
