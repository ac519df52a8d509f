import { moment } from '../../core/date';
import type { ChildTask, Task } from '../../model/data/groupage/taskTypes';
import { OrderState } from '../../model/data/orderState';
import type { BaseTaskStatus } from '../../model/data/status/taskStatus';
import type { Model } from '../../model/model';
import type { GroupageVm } from '../groupageVm';
import { findCurrentCopy } from './findCurrentCopy';

/** The status of a task that the driver has not worked on. */
const OPEN = { value: 'ACP', orderState: OrderState.ACCEPTED };

const parentOf = (task: Task): Task | undefined =>
  task.getLevel() === 'pro' ? undefined : (task as ChildTask).parent()[0];

/** Cancels statuses that the driver has reported. */
export const cancelling = {
  /**
   * Asks the back-end to cancel a status. If the back-end agrees, the task and the task above it become open again.
   * Resolves when that is recorded.
   */
  async requestCancelGroupageServiceStatus(
    task: Task,
    ...request: Parameters<Model['requestCancelGroupageServiceStatus']>
  ): Promise<void> {
    const processing = this._getProcessing();
    await this.model.requestCancelGroupageServiceStatus(...request);
    const set = this.data.peek();
    const current: Task = findCurrentCopy(set, task);
    for (const reopened of [current, parentOf(current)]) {
      if (!reopened) continue;
      const status: BaseTaskStatus = reopened.createStatus(moment(), OPEN.value, OPEN.orderState);
      status.groupFlags = ['INTERNAL'];
      status.master = this._findMaster(reopened.checkpoint, reopened.getLevel(), OPEN.value);
      reopened.currentStatus = status as never;
    }
    await this.model.saveStatusWithinProcessing(set, processing);
  },
} satisfies ThisType<GroupageVm>;
