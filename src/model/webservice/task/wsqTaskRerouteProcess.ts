import { Container } from '../../../core/dependencyInjection';
import type { ComObject } from '../../data/comObject';
import { WebService } from '../webservice';
import { HostIdTask } from './hostIdTask';
import { chooseInterface } from './serverProcessing';
import { type StoredRequest, TaskType } from './wsqTask';

interface Parameters {
  params: StoredRequest;
  webserviceInterface: string;
}

/**
 * Moves tours to another addressee, and returns the ids of the moved tours. The request is sent at once and never
 * stored.
 */
export class RerouteProcessTask extends HostIdTask<string[], Parameters> {
  constructor(parameters: Parameters, uniqueRequestId?: string) {
    super(TaskType.RerouteProcess, parameters, uniqueRequestId);
  }

  /** @param useTaskIds false: `ids` are labels of tours */
  static create(
    comObj: ComObject,
    useTaskIds: boolean,
    ids: readonly string[],
    comObjTypes: readonly string[] = [],
  ): RerouteProcessTask {
    const NewComObj = Container.get(WebService)._genWebServiceComObject(comObj, true);
    const Reqdata = {
      NewComObj,
      [useTaskIds ? 'TaskIds' : 'RefIdLabels']: ids,
      ...(comObjTypes.length > 0 && { RerouteForComObjType: comObjTypes }),
    };
    const webserviceInterface = chooseInterface().interface ?? 'OrderData';
    return new RerouteProcessTask({ webserviceInterface, params: { Reqdata, RequestBasisData: {} } });
  }

  async execute(): Promise<string[]> {
    const service = this.groupageWs.getOrderServiceInterface(this.parameters.webserviceInterface, true);
    const { Response } = await this.send(service.RerouteProcess);
    const tours: { TaskId: string }[] = Response?.ProcessList ?? [];
    return tours.map(({ TaskId }) => TaskId);
  }

  override async executeTrainingMode(): Promise<string[]> {
    return [];
  }
}
