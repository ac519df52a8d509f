import { type TaskClass, TaskType } from './wsqTask';
import { ActivateDataTransferTask } from './wsqTaskActivateDataTransfer';
import { ActivateDeviceTask } from './wsqTaskActivateDevice';
import { RegisterToDeviceTask } from './wsqTaskRegisterToDevice';
import { SendVehicleStatusTask } from './wsqTaskSendVehicleStatus';
import { SetActivityStatusTask } from './wsqTaskSetActivityStatus';
import { SetCoupleStateTask } from './wsqTaskSetCoupleState';
import { SetDeviceReassignmentStatusTask } from './wsqTaskSetDeviceReassignmentStatus';
import { SetItemCheckResultTask } from './wsqTaskSetItemCheckResult';
import { SetVehicleCheckResultTask } from './wsqTaskSetVehicleCheckResult';
import { UnRegisterToDeviceTask } from './wsqTaskUnRegisterToDevice';

/**
 * The class behind each stored kind of task. The queue knows it from here: a task of an earlier run must find its
 * class although nothing else has asked for it. Functions, since the classes' modules import the queue in turn.
 */
export const taskClasses: { [Type in TaskType]?: () => TaskClass } = {
  [TaskType.SetVehicleCheckResult]: () => SetVehicleCheckResultTask,
  [TaskType.SetItemCheckResult]: () => SetItemCheckResultTask,
  [TaskType.SendVehicleStatus]: () => SendVehicleStatusTask,
  [TaskType.SetCoupleState]: () => SetCoupleStateTask,
  [TaskType.SetActivityStatus]: () => SetActivityStatusTask,
  [TaskType.SetDeviceReassignmentStatus]: () => SetDeviceReassignmentStatusTask,
  [TaskType.RegisterToDevice]: () => RegisterToDeviceTask,
  [TaskType.UnRegisterToDevice]: () => UnRegisterToDeviceTask,
  [TaskType.ActivateDataTransfer]: () => ActivateDataTransferTask,
  [TaskType.ActivateDevice]: () => ActivateDeviceTask,
};
