import type { Task } from '../../model/data/groupage/taskTypes';
import { isCheckpoint, isLoadingCheckpoint } from '../../model/utils/groupage';
import type { GroupageVm } from '../groupageVm';

type Placed = Pick<Task, 'checkpoint'>;

/** The checkpoints at which the module works. */
export const checkpoints = {
  isCheckpoint,
  isLoadingCheckpoint,

  /** @param names a list, or a text with commas between the names */
  setCheckpointList(names?: string | string[] | null): string[] {
    if (typeof names === 'string') this.checkpointList = names.split(',').map((name) => name.trim());
    else if (Array.isArray(names)) this.checkpointList = names;
    return this.checkpointList;
  },

  checkCheckpointInTransactionList(checkpoint: string): boolean {
    return this.checkpointList.includes(checkpoint);
  },

  checkCheckpointInTransactions(items: readonly Placed[], checkpoint: string): boolean {
    return items.some((item) => item.checkpoint === checkpoint);
  },

  /** Whether stops that are shown as one have different checkpoints. */
  checkSharedTransactions(items: readonly Placed[]): boolean {
    return items.some(({ checkpoint }) => checkpoint !== items[0]!.checkpoint);
  },
} satisfies ThisType<GroupageVm>;
