import type { Task } from '../data/groupage/taskTypes';

/** Adds a flag to the current statuses of tasks. Tasks that already have it do not change. */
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
