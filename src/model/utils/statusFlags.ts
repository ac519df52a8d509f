import type { Task } from '../data/groupage/tasks';

/** Gives the current statuses of tasks a flag. Tasks that have it already do not change. */
export function addStatusFlag(tasks: readonly Task[], flag: string): void {
  for (const task of tasks) {
    const { currentStatus } = task;
    if (currentStatus.hasFlag(flag)) continue;
    currentStatus.flagList = [...currentStatus.flagList, flag];
    task.changed = true;
  }
}

export function removeStatusFlag(tasks: readonly Task[], flag: string): void {
  for (const task of tasks) {
    const { currentStatus } = task;
    if (!currentStatus.hasFlag(flag)) continue;
    currentStatus.flagList = currentStatus.flagList.filter((other) => other !== flag);
    task.changed = true;
  }
}
