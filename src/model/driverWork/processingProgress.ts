import type { Task } from '../data/groupage/taskTypes';
import type { Processing } from '../data/task/processing';

/** Adds a write that has begun to the processing. If it fails, callers that wait for the processing get the error. */
export function addWrite(processing: Processing, work: Promise<unknown>): void {
  work.catch(() => undefined);
  processing.promises.push(work);
}

/** Resolves when all writes of the processing have ended. If any has failed, it then rejects with the first error. */
export async function waitForWrites({ promises }: Processing): Promise<void> {
  const failures: unknown[] = [];
  // The loop also waits for writes that are added meanwhile.
  for (const work of promises) await work.catch((error) => failures.push(error));
  if (failures.length > 0) throw failures[0];
}

/** Notes the task's present status in the processing. */
export function noteStatus(processing: Processing, task: Task): void {
  const { value, orderState, done } = task.currentStatus;
  const { refId, checkpoint } = task;
  processing.tasks[task.taskRefId] = { level: task.getLevel(), refId, checkpoint, value, orderState, done };
}
