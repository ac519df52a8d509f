import type { DateTime } from '../../../core/date';
import { api } from '../api';
import { createReportTaskClass, TaskType } from './wsqTask';

type Text = string | null;

/** Reports the progress of moving the device to another group, fleet, vehicle or addressee. */
export class SetDeviceReassignmentStatusTask extends createReportTaskClass(
  TaskType.SetDeviceReassignmentStatus,
  api.DeviceReassignment.SetDeviceReassignmentStatus,
) {
  /** A value that is null is sent, but a missing one is not. */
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

  /** Sent even in training mode, because the device is really moved. */
  override executeTrainingMode(): Promise<void> {
    return this.execute();
  }
}
