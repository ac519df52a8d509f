import { moment } from '../../core/date';
import type { Task } from '../data/groupage/tasks';
import type { BaseTaskStatus } from '../data/status/taskStatus';
import { taskLevels } from '../data/taskLevel';
import type { Model } from '../model';

/** Works at a stop as a screen does: on data of its own, within a processing. */
export async function workAtStop(model: Model, taskRefId: string) {
  const set = model.getGroupageDataForTasks('tra', [taskRefId], taskLevels);
  model.subscribeForChanges(set);
  const processing = await model.beginProcessing(false, false, null, { taskRefId });
  set.processingRef = processing;
  return {
    set,
    processing,
    /** @param values by the ids of the tasks; 1100 says that they are done */
    async report(values: Record<string, string>, orderState = 1100): Promise<void> {
      set.forEachItem((task: Task) => {
        const value = values[task.taskRefId];
        if (!value) return;
        const status: BaseTaskStatus = task.createStatus(moment(), value, orderState);
        if (orderState >= 1090) status.done = moment();
        task.currentStatus = status as never;
      });
      await model.saveStatusWithinProcessing(set, processing);
    },
    async end(wait?: boolean): Promise<void> {
      await model.endProcessing(processing, false, false, false, null, wait);
      model.unsubscribeForChanges(set);
    },
  };
}
