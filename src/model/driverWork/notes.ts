import type { Task } from '../data/groupage/tasks';
import type { Processing } from '../data/task/processing';

/** Who waits for the processing hears of a failure. */
export function join(processing: Processing, work: Promise<unknown>): void {
  work.catch(() => undefined);
  processing.promises.push(work);
}

/** Fails with the first failure, once the other writes have come to their ends, too. */
export async function completionOf({ promises }: Processing): Promise<void> {
  const failures: unknown[] = [];
  // The list may grow while it is walked.
  for (const work of promises) await work.catch((error) => failures.push(error));
  if (failures.length > 0) throw failures[0];
}

/** Notes what the processing has done to a task. */
export function note(processing: Processing, task: Task): void {
  const { value, orderState, done } = task.currentStatus;
  const { refId, checkpoint } = task;
  processing.tasks[task.taskRefId] = { level: task.getLevel(), refId, checkpoint, value, orderState, done };
}
