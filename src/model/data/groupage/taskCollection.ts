import type { BaseTask, TaskId } from '../task/baseTask';
import { Collection } from './collection';

/** A list of tasks. Settings and templates use the names of its methods. */
export class TaskCollection<Task extends BaseTask = BaseTask> extends Collection<Task> {
  get firstItem(): Task | null {
    return this[0] ?? null;
  }

  findByTaskId(id: number): Task | null {
    return this.find((task) => task.dbTaskId === id) ?? null;
  }

  getIds(): TaskId[] {
    return Array.from(this, (task) => task.getId());
  }

  /** Does the same as `getIds`. A single task has a method with this name, too. */
  getId(): TaskId[] {
    return this.getIds();
  }

  getRefIdLabels(): string[] {
    return Array.from(this, (task) => task.target.refIdLabel);
  }

  /** Returns the lowest order state. Without tasks, this is a number above every state. */
  minOrderState(): number {
    return this.reduce((least, task) => Math.min(least, task.currentStatus.orderState), Number.MAX_VALUE);
  }

  minOrderStateForCheckpoint(checkpoint: string): number {
    return this.atCheckpoint(checkpoint).minOrderState();
  }

  maxOrderState(): number {
    return this.reduce((most, task) => Math.max(most, task.currentStatus.orderState), 0);
  }

  maxOrderStateForCheckpoint(checkpoint: string): number {
    return this.atCheckpoint(checkpoint).maxOrderState();
  }

  orderStateExists(state: number): boolean {
    return this.some((task) => task.currentStatus.orderState === state);
  }

  orderStateEqual(state: number): boolean {
    return this.every((task) => task.currentStatus.orderState === state);
  }

  getCheckpoints(): string[] {
    return [...new Set(Array.from(this, (task) => task.checkpoint))];
  }

  /**
   * Returns whether any task has the flag. For an empty list, the result is false.
   *
   * @param all whether every task must have the flag
   */
  hasFlag(statusName: 'target' | 'currentStatus', flag: string, all = false): boolean {
    const has = (task: Task) => task[statusName].hasFlag(flag);
    return all ? this.length > 0 && this.every(has) : this.some(has);
  }

  private atCheckpoint(checkpoint: string): this {
    return this.filter((task) => task.checkpoint === checkpoint) as this;
  }
}
