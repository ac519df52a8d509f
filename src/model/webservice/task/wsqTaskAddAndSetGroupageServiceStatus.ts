import type { DateTime } from '../../../core/date';
import { Container } from '../../../core/dependencyInjection';
import type { ComObject } from '../../data/comObject';
import type { Registration } from '../../data/registration';
import type { ProcessingOptions } from '../processingOptions';
import type { ProcessingToSend } from '../requests/tourContext';
import { WebService } from '../webservice';
import { type AddingParameters, AddingTask } from './addingTask';
import { changeElements, withHostIds } from './hostIds';
import { chooseInterface, nameStatuses } from './serverProcessing';
import { TaskType } from './wsqTask';

/** What was made on the device, together with what was done to it there. */
export class AddAndSetGroupageServiceStatusTask extends AddingTask {
  constructor(parameters: AddingParameters, uniqueRequestId?: string) {
    super(TaskType.AddAndSetGroupageServiceStatus, parameters, uniqueRequestId);
  }

  static create(
    processings: readonly ProcessingToSend[],
    comObj: ComObject | null,
    user: string,
    time: DateTime,
    options: ProcessingOptions | null | undefined,
    registration: Registration,
  ): AddAndSetGroupageServiceStatusTask {
    const chosen = chooseInterface(options);
    const params = Container.get(WebService)._genAddAndSetGroupageServiceStatusData(
      processings,
      comObj,
      user,
      time.toISOString(),
      registration,
      chosen,
    );
    return new AddAndSetGroupageServiceStatusTask({
      webserviceInterface: chosen.interface ?? 'OrderData',
      params,
    });
  }

  async execute(): Promise<void> {
    const { webserviceInterface, params } = this.parameters;
    const { AddGroupageService, SetGroupageServiceStatus, ...others } = params.Reqdata;
    const { Response } = await this.send(
      this.groupageWs.getOrderServiceInterface(webserviceInterface, true).AddAndSetGroupageServiceStatus,
      {
        ...params,
        Reqdata: {
          ...others,
          AddGroupageService: changeElements(AddGroupageService, withHostIds(this.read)),
          SetGroupageServiceStatus: SetGroupageServiceStatus.map((statuses: object) => {
            const { lists, UniqueIdentifier } = nameStatuses(statuses, this.read);
            return { UniqueIdentifier, ...lists };
          }),
        },
      },
    );
    await this.takeIds(Response);
  }

  override executeTrainingMode(): Promise<void> {
    return this.practise(this.parameters.params.Reqdata.AddGroupageService);
  }
}
