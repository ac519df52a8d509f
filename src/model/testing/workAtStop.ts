import { moment } from '../../core/date';
import type { AddInfo } from '../data/addInfo';
import type { GroupageSet } from '../data/groupage/groupageSet';
import type { Task } from '../data/groupage/taskTypes';
import type { BaseTaskStatus } from '../data/status/taskStatus';
import { taskLevels } from '../data/taskLevel';
import type { Model } from '../model';

/**
 * Enters statuses, as a driver does on a screen.
 *
 * @param values statuses by the ids of the tasks
 * @param orderState from 1090 on, the tasks are done
 */
export function enterStatuses(
  set: GroupageSet,
  values: Record<string, string>,
  orderState: number,
  addInfo?: AddInfo,
): void {
  set.forEachItem((task: Task) => {
    const value = values[task.taskRefId];
    if (!value) return;
    const status: BaseTaskStatus = task.createStatus(moment(), value, orderState);
    if (orderState >= 1090) status.done = moment();
    if (addInfo) status.addInfo = addInfo;
    task.currentStatus = status as never;
  });
}

/**
 * Begins work at a stop as a screen does: on its own copy of the data, within a processing.
 *
 * @param resumeData lets the work continue after a restart; null: it is aborted then
 */
export async function workAtStop(model: Model, taskRefId: string, resumeData: object | null = { taskRefId }) {
  const set = model.getGroupageDataForTasks('tra', [taskRefId], taskLevels);
  model.subscribeForChanges(set);
  const processing = await model.beginProcessing(false, false, null, resumeData);
  set.processingRef = processing;
  return {
    set,
    processing,
    async report(values: Record<string, string>, orderState = 1100, addInfo?: AddInfo): Promise<void> {
      enterStatuses(set, values, orderState, addInfo);
      await model.saveStatusWithinProcessing(set, processing);
    },
    async end(wait?: boolean): Promise<void> {
      await model.endProcessing(processing, false, false, false, null, wait);
      model.unsubscribeForChanges(set);
    },
  };
}
