import type { DateTime } from '../../../core/date';
import { Container } from '../../../core/dependencyInjection';
import type { ComObject } from '../../data/comObject';
import type { ProcessingOptions } from '../processingOptions';
import type { ProcessingToSend } from '../requests/tourContext';
import { WebService } from '../webservice';
import { type AddingParameters, AddingTask } from './addingTask';
import { changeElements, withHostIds } from './hostIds';
import { chooseInterface } from './serverProcessing';
import { TaskType } from './wsqTask';

/** Tours, stops, consignments and packages that were made on the device. */
export class AddGroupageServiceTask extends AddingTask {
  constructor(parameters: AddingParameters, uniqueRequestId?: string) {
    super(TaskType.AddGroupageService, parameters, uniqueRequestId);
  }

  static create(
    processings: readonly ProcessingToSend[],
    comObj: ComObject | null,
    user: string,
    time: DateTime,
    options?: ProcessingOptions | null,
  ): AddGroupageServiceTask {
    const chosen = chooseInterface(options);
    const { params } = Container.get(WebService)._genAddGroupageServiceData(
      processings,
      comObj,
      user,
      time.toISOString(),
      undefined,
      chosen,
    );
    return new AddGroupageServiceTask({ webserviceInterface: chosen.interface ?? 'OrderData', params });
  }

  async execute(): Promise<void> {
    const { webserviceInterface, params } = this.parameters;
    const { GroupageService, ...others } = params.Reqdata;
    const { Response } = await this.send(
      this.groupageWs.getOrderServiceInterface(webserviceInterface, true).AddGroupageService,
      {
        ...params,
        Reqdata: { ...others, GroupageService: changeElements(GroupageService, withHostIds(this.read)) },
      },
    );
    await this.takeIds(Response);
  }

  override executeTrainingMode(): Promise<void> {
    return this.practise(this.parameters.params.Reqdata.GroupageService);
  }
}
