/*
 * Wraps the result of a vehicle check in a report task. `create` hands its arguments unchanged to
 * the builder in `WebService`, and sending is left to the inherited `execute`.
 */
import { Container } from '../../../core/dependencyInjection';
import { api } from '../api';
import { WebService } from '../webservice';
import { createReportTaskClass, TaskType } from './wsqTask';

/** Reports the result of a vehicle check. */
export class SetVehicleCheckResultTask extends createReportTaskClass(
  TaskType.SetVehicleCheckResult,
  api.VehicleCheck.SetVehicleCheckResultList,
) {
  static create(
    ...check: Parameters<WebService['_genSetVehicleCheckResultData']>
  ): SetVehicleCheckResultTask {
    return new SetVehicleCheckResultTask({
      params: Container.get(WebService)._genSetVehicleCheckResultData(...check),
    });
  }
}
