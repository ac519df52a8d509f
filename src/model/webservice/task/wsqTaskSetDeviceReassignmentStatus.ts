import type { DateTime } from '../../../core/date';
import { api } from '../api';
import { reportTask, TaskType } from './wsqTask';

type Text = string | null;

/** How far the device has come in moving to another group, fleet, vehicle or addressee. */
export class SetDeviceReassignmentStatusTask extends reportTask(
  TaskType.SetDeviceReassignmentStatus,
  api.DeviceReassignment.SetDeviceReassignmentStatus,
) {
  /** What is null is sent, what is missing is not. */
  static create(
    time: DateTime,
    value: string,
    DeviceGroupName?: Text,
    FleetId?: Text,
    VehicleNo?: Text,
    ComId?: Text,
  ): SetDeviceReassignmentStatusTask {
    const status = { DateTime: time.toISOString(), Value: value };
    const Reqdata = { ...status, DeviceGroupName, FleetId, VehicleNo, ComId };
    return new SetDeviceReassignmentStatusTask({ params: { Reqdata } });
  }

  /** Also in training mode the device moves. */
  override executeTrainingMode(): Promise<void> {
    return this.execute();
  }
}
