/*
 * Leads from the stored text of a task's kind to the class that can execute it. `createTask` looks
 * up the `taskType` of a stored row here, calls the function it finds and constructs the returned
 * class with the row's own parameters and request id. Building the table reads none of the
 * classes; that happens at the call. A kind without an entry makes `createTask` throw, so a new
 * kind needs a member of `TaskType`, a class and an entry here.
 */
import { type TaskClass, TaskType } from './wsqTask';
import { ActivateDataTransferTask } from './wsqTaskActivateDataTransfer';
import { ActivateDeviceTask } from './wsqTaskActivateDevice';
import { AddAndSetGroupageServiceStatusTask } from './wsqTaskAddAndSetGroupageServiceStatus';
import { AddGroupageServiceTask } from './wsqTaskAddGroupageService';
import { AddTextMessageTask } from './wsqTaskAddTextMessage';
import { CancelGroupageServiceStatusTask } from './wsqTaskCancelGroupageServiceStatus';
import { CloseProcessingTask } from './wsqTaskCloseProcessing';
import { DeleteGroupageDataTask } from './wsqTaskDeleteGroupageData';
import { DeleteMessengerDataTask } from './wsqTaskDeleteMessengerData';
import { DoItemTransactionTask } from './wsqTaskDoItemTransaction';
import { DoPackingTransactionTask } from './wsqTaskDoPackingTransaction';
import { FinalizeProcessingTask } from './wsqTaskFinalizeProcessing';
import { InsertCommentTask } from './wsqTaskInsertComment';
import { InsertDriverEventTask } from './wsqTaskInsertDriverEvent';
import { IsFinalizeProcessingAllowedTask } from './wsqTaskIsFinalizeProcessingAllowed';
import { IsSetGroupageServiceStatusAllowedTask } from './wsqTaskIsSetGroupageServiceStatusAllowed';
import { OpenProcessingTask } from './wsqTaskOpenProcessing';
import { RegisterToDeviceTask } from './wsqTaskRegisterToDevice';
import { SendVehicleStatusTask } from './wsqTaskSendVehicleStatus';
import { SetActivityStatusTask } from './wsqTaskSetActivityStatus';
import { SetCoupleStateTask } from './wsqTaskSetCoupleState';
import { SetDeviceReassignmentStatusTask } from './wsqTaskSetDeviceReassignmentStatus';
import { SetGroupageServiceStatusTask } from './wsqTaskSetGroupageServiceStatus';
import { SetInstructionStatusTask } from './wsqTaskSetInstructionStatus';
import { SetItemCheckResultTask } from './wsqTaskSetItemCheckResult';
import { SetLoadingUnitStatusTask } from './wsqTaskSetLoadingUnitStatus';
import { SetMiscItemStatusTask } from './wsqTaskSetMiscItemStatus';
import { SetTextMessageStatusOrSynchronizationTask } from './wsqTaskSetTextMessageStatusOrSynchronization';
import { SetVehicleCheckResultTask } from './wsqTaskSetVehicleCheckResult';
import { UnRegisterToDeviceTask } from './wsqTaskUnRegisterToDevice';

/**
 * The class of each stored kind of task, from which the queue creates the tasks that it has stored. Stored tasks of a
 * kind that is missing here are never sent. The entries are functions, because one of the classes imports the
 * registration, which imports the queue.
 */
export const taskClasses: { [Type in TaskType]?: () => TaskClass } = {
  // The key is the text of the enum member, not its name: a row whose `taskType` is
  // 'setVehicleCheckResult' finds this entry. In a circular import, a class may still be
  // uninitialised while this table is built, and naming it without the arrow function could then
  // throw.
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
  [TaskType.DoPackingTransaction]: () => DoPackingTransactionTask,
  [TaskType.DoItemTransaction]: () => DoItemTransactionTask,
  [TaskType.SetLoadingUnitStatus]: () => SetLoadingUnitStatusTask,
  [TaskType.SetMiscItemStatus]: () => SetMiscItemStatusTask,
  [TaskType.AddTextMessage]: () => AddTextMessageTask,
  [TaskType.SetTextMessageStatusOrSynchronization]: () => SetTextMessageStatusOrSynchronizationTask,
  [TaskType.DeleteMessengerData]: () => DeleteMessengerDataTask,
  [TaskType.SetInstructionStatus]: () => SetInstructionStatusTask,
  [TaskType.InsertDriverEvent]: () => InsertDriverEventTask,
  [TaskType.InsertComment]: () => InsertCommentTask,
  [TaskType.AddGroupageService]: () => AddGroupageServiceTask,
  // Merging depends on the table too: `mergeRows` creates both tasks through it before one of them
  // merges the other.
  [TaskType.SetGroupageServiceStatus]: () => SetGroupageServiceStatusTask,
  // Although this kind also carries statuses, `mergeRows` compares the `taskType` of two rows
  // first, so it never joins such a row with one of 'setGroupageServiceStatus'.
  [TaskType.AddAndSetGroupageServiceStatus]: () => AddAndSetGroupageServiceStatusTask,
  [TaskType.DeleteGroupageData]: () => DeleteGroupageDataTask,
  [TaskType.OpenProcessing]: () => OpenProcessingTask,
  [TaskType.CloseProcessing]: () => CloseProcessingTask,
  [TaskType.FinalizeProcessing]: () => FinalizeProcessingTask,
  [TaskType.IsFinalizeProcessingAllowed]: () => IsFinalizeProcessingAllowedTask,
  [TaskType.IsSetGroupageServiceStatusAllowed]: () => IsSetGroupageServiceStatusAllowedTask,
  // The `satisfies` clause below makes the compiler demand an entry for every kind except
  // `RerouteProcess`. The declared type of the constant keeps the entries optional nevertheless,
  // so code that looks up a stored text still has to handle undefined, as `createTask` does.
  [TaskType.CancelGroupageServiceStatus]: () => CancelGroupageServiceStatusTask,
} satisfies Record<Exclude<TaskType, TaskType.RerouteProcess>, () => TaskClass>;
