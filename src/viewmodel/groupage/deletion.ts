import type { Task } from '../../model/data/groupage/taskTypes';
import type { GroupageVm } from '../groupageVm';

/** Deletes tours from the device and from the module. */
export const deletion = {
  /** Deletes a task and all tasks below it. */
  async deleteItem(task: Task): Promise<void> {
    const level = task.getLevel();
    await this.model.deleteGroupageDataTasks({ [level]: [task.taskRefId] });
    const set = this.data.peek();
    const held = set.getIdMap()[level][task.getId()];
    if (held) set.removeItemIncludingChilds(held);
  },

  /** Deletes the stops of a checkpoint, and tours that have no other stops. */
  async deleteDataForCheckpoint(checkpoint: string): Promise<void> {
    await this.deleteDataForCheckpointFromDataSet(checkpoint, this.data.peek());
    if (this.activeData.peek()) this.activeData(undefined);
  },
} satisfies ThisType<GroupageVm>;
