import type { Task } from '../../model/data/groupage/tasks';
import type { GroupageVm } from '../groupageVm';

/** Tours leave the device, and the module with them. */
export const deletion = {
  /** With all that is below it. */
  async deleteItem(task: Task): Promise<void> {
    const level = task.getLevel();
    await this.model.deleteGroupageDataTasks({ [level]: [task.taskRefId] });
    const set = this.data.peek();
    const held = set.getIdMap()[level][task.getId()];
    if (held) set.removeItemIncludingChilds(held);
  },

  /** The stops of a checkpoint, and the tours that have no others. */
  async deleteDataForCheckpoint(checkpoint: string): Promise<void> {
    await this.deleteDataForCheckpointFromDataSet(checkpoint, this.data.peek());
    if (this.activeData.peek()) this.activeData(undefined);
  },
} satisfies ThisType<GroupageVm>;
