import { api } from '../api';
import { instructionStatusRequest } from '../requests/archiveEntries';
import { reportTask, TaskType } from './wsqTask';

/** What became of instructions to the driver. It is sent in training mode, too. */
export class SetInstructionStatusTask extends reportTask(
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
