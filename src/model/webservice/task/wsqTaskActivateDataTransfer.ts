/*
 * Builds the request that switches the delivery of data for one addressee on or off for this
 * device. The factory puts the device's ids and type into a single entry, and the class made by
 * createReportTaskClass supplies the rest of the task.
 */
import { Container } from '../../../core/dependencyInjection';
import type { ComObject } from '../../data/comObject';
import { api } from '../api';
import { WebService } from '../webservice';
import { deactivatesAutoOpen } from './deviceRequest';
import { createReportTaskClass, TaskType } from './wsqTask';

/** Sets whether the device receives data for its addressee. */
export class ActivateDataTransferTask extends createReportTaskClass(
  TaskType.ActivateDataTransfer,
  api.Registration.ActivateDataTransfer,
) {
  static create(uniqueDeviceId: string, deviceNo: string, comObj: ComObject): ActivateDataTransferTask {
    const Type = Container.get(WebService).getDeviceType();
    // The active flag is read when the task is created, not when it is sent.
    const transfer = {
      Device: { No: deviceNo, UniqueNo: uniqueDeviceId, Type },
      DataType: 'COM_ID',
      Value: comObj.active,
      OmDeactivateAutoOpenProcessing: deactivatesAutoOpen(),
    };
    return new ActivateDataTransferTask({ params: { ActivateData: [transfer] } });
  }
}
