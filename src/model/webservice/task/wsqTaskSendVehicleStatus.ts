import { Container } from '../../../core/dependencyInjection';
import { api } from '../api';
import { type VehicleStatus, vehicleStatusRequest } from '../requests/vehicleStatus';
import { WebService } from '../webservice';
import { RequestTask, type StoredRequest, TaskType } from './wsqTask';

/** Reports an event of a vehicle, such as a refuelling. The parameters are the request itself. */
export class SendVehicleStatusTask extends RequestTask<void, StoredRequest> {
  constructor(parameters: StoredRequest, uniqueRequestId?: string) {
    super(TaskType.SendVehicleStatus, parameters, uniqueRequestId);
  }

  static create(status: VehicleStatus): SendVehicleStatusTask {
    const context = Container.get(WebService)._getRequestContext();
    return new SendVehicleStatusTask(vehicleStatusRequest(status, context));
  }

  async execute(): Promise<void> {
    await this.send(api.VehicleStatus.SetVehicleStatusList, this.parameters);
  }

  override async executeTrainingMode(): Promise<void> {}
}
