import { Inject } from '../../../core/dependencyInjection';
import type { HostRecord } from '../../../core/objectSerializer';
import type { LogValues } from '../../../device/logRecord';
import { Reporting, ReportingLevel } from '../../../device/reporting';
import type { ServerAnswer } from '../client';
import type { ProcessingOptions } from '../processingOptions';
import { hostRefId } from './hostIds';
import { HostIdTask } from './hostIdTask';
import {
  chooseInterface,
  findIdentifier,
  IDENTIFIER_KEY,
  ORDER_MANAGEMENT,
  type TourIds,
} from './serverProcessing';
import { IncompleteAnswerError, TaskType } from './wsqTask';

export interface ProcessingParameters {
  webserviceInterface: string;
  directHostId?: string;
}

/** The operation of a request, and its results if nothing is sent. */
interface Kind {
  method:
    | 'OpenProcessing'
    | 'CloseProcessing'
    | 'FinalizeProcessing'
    | 'IsFinalizeProcessingAllowed'
    | 'IsSetGroupageServiceStatusAllowed'
    | 'CancelGroupageServiceStatus';
  /** The result if no processing is open. */
  unopened?: unknown;
  inTraining?: unknown;
}

const kinds: { [Type in TaskType]?: Kind } = {
  [TaskType.OpenProcessing]: { method: 'OpenProcessing' },
  [TaskType.CloseProcessing]: { method: 'CloseProcessing', unopened: 'OK', inTraining: 'OK' },
  [TaskType.FinalizeProcessing]: {
    method: 'FinalizeProcessing',
    unopened: [{ result: 'OK' }],
    inTraining: [{ result: 'OK' }],
  },
  [TaskType.IsFinalizeProcessingAllowed]: {
    method: 'IsFinalizeProcessingAllowed',
    unopened: [{ result: 'ALREADY_FINALIZED_OR_CLOSED' }],
    inTraining: [{ result: 'OK' }],
  },
  [TaskType.IsSetGroupageServiceStatusAllowed]: {
    method: 'IsSetGroupageServiceStatusAllowed',
    unopened: true,
    inTraining: true,
  },
  [TaskType.CancelGroupageServiceStatus]: { method: 'CancelGroupageServiceStatus' },
};

/** Returns the interface that the options name, or "ProcessingInterface". */
export function chooseProcessingInterface(options?: ProcessingOptions | null): ProcessingParameters {
  const { interface: webserviceInterface = 'ProcessingInterface', directHostId } = chooseInterface(options);
  return { webserviceInterface, directHostId };
}

/** The base class of requests about a processing that the back-end has opened for the device. */
export abstract class ProcessingTask<Result, Parameters extends ProcessingParameters> extends HostIdTask<
  Result,
  Parameters
> {
  @Inject(() => Reporting) readonly reporting!: Reporting;

  override async executeTrainingMode(): Promise<Result> {
    return this.kind.inTraining as Result;
  }

  protected get isOrderManagement(): boolean {
    return this.parameters.webserviceInterface === ORDER_MANAGEMENT;
  }

  protected get unopened(): Result {
    return this.kind.unopened as Result;
  }

  /**
   * Returns the identifier of the open processing. If there is none, only logs this instead of throwing: the processing
   * may have been closed meanwhile, and the request must not block the queue.
   */
  protected findOpen(tour: TourIds = {}): unknown {
    const found = this.isOrderManagement ? this.read(IDENTIFIER_KEY) : findIdentifier(tour, this.read);
    if (found) return found;
    if (this.isOrderManagement) this.report('There is no active server processing!');
    else
      this.report('There is no active server processing for the given tasks!', [
        ['refId', hostRefId(tour.taskRefId, tour.refId, this.read)],
        ['proTaskRefId', tour.taskRefId],
        ['proRefId', tour.refId],
      ]);
    return undefined;
  }

  protected ask(Reqdata: HostRecord, method: Kind['method'] | 'CancelProcessing' = this.kind.method) {
    const { webserviceInterface } = this.parameters;
    const service = this.groupageWs.getProcessingServiceInterface(webserviceInterface, true);
    return this.send(service[method], { Reqdata });
  }

  /** Returns the list with this name in the answer. Throws an error if the answer does not contain it. */
  protected listOf<Entry>({ Response }: ServerAnswer, name: string): Entry[] {
    const list = Response?.[name];
    if (!Array.isArray(list)) throw new IncompleteAnswerError(`The answer has no ${name}`);
    return list;
  }

  protected report(text: string, values: LogValues = []): void {
    const module = `model/webservice/task/wsqTask${this.constructor.name.replace(/Task$/, '')}`;
    this.reporting.report(ReportingLevel.CRITICAL, 'communication', module, 'execute', text, values);
  }

  private get kind(): Kind {
    return kinds[this.type]!;
  }
}
