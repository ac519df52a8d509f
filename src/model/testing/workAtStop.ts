import { moment } from '../../core/date';
import type { AddInfo } from '../data/addInfo';
import type { GroupageSet } from '../data/groupage/groupageSet';
import type { Task } from '../data/groupage/tasks';
import type { BaseTaskStatus } from '../data/status/taskStatus';
import { taskLevels } from '../data/taskLevel';
import type { Model } from '../model';

/**
 * The driver enters statuses, as he does on a screen.
 *
 * @param values by the ids of the tasks
 * @param orderState from 1090 on they are done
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
 * Works at a stop as a screen does: on data of its own, within a processing.
 *
 * @param resumeData with it the work can go on after a restart; without, it is taken back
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
