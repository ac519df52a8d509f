import { api } from '../api';
import { RequestTask, type StoredRequest, TaskType } from './wsqTask';

/** The result of a vehicle check. */
export class SetVehicleCheckResultTask extends RequestTask {
  constructor(parameters: { params: StoredRequest }, uniqueRequestId?: string) {
    super(TaskType.SetVehicleCheckResult, parameters, uniqueRequestId);
  }

  async execute(): Promise<void> {
    await this.send(api.VehicleCheck.SetVehicleCheckResultList);
  }

  override async executeTrainingMode(): Promise<void> {}
}
