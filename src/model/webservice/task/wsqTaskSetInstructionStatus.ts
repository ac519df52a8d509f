import { api } from '../api';
import { instructionStatusRequest } from '../requests/archiveEntries';
import { createReportTaskClass, TaskType } from './wsqTask';

/** Reports statuses of instructions to the driver, even in training mode. */
export class SetInstructionStatusTask extends createReportTaskClass(
  TaskType.SetInstructionStatus,
  api.Ddd.SetInstructionStatus,
  'StatusValues',
) {
  static create(...status: Parameters<typeof instructionStatusRequest>): SetInstructionStatusTask {
    return new SetInstructionStatusTask({ params: instructionStatusRequest(...status) });
  }

  override executeTrainingMode(): Promise<void> {
    return this.execute();
  }
}
