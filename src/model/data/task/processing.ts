import type { TaskLevel } from '../taskLevel';

/** The last status that a task got in a processing. */
export interface ProcessedTask {
  level: TaskLevel;
  refId: string;
  checkpoint: string;
  value: string;
  orderState: number;
  done: unknown;
}

/** The driver's work on tasks, from its beginning to its end. Its statuses are sent, held back or undone together. */
export class Processing {
  /** The tasks that got a status in this processing, by their `taskRefId`. */
  tasks: Record<string, ProcessedTask> = {};
  /** The writes to the database for this processing. */
  promises: Promise<unknown>[] = [];
  /** Whether nothing is sent before a confirmation. */
  preliminary = false;
  valid = true;
  /** Whether the driver works directly on the data of the back-end. Then nothing is written to the database. */
  onlineScan = false;
  noResume = false;
  /**
   * Whether the tours may be updated before this work has ended, for example because its screen follows the updates.
   */
  notInUse = false;
  prcId: number;
  /** The outer processing, in which this one was begun. */
  parentPrcRef?: Processing;

  constructor(prcId = 0) {
    this.prcId = prcId;
  }

  /** Returns this processing and all outer ones, beginning with this one. */
  withOuter(): Processing[] {
    return [this, ...(this.parentPrcRef?.withOuter() ?? [])];
  }

  isValid(): boolean {
    return this.valid && this.prcId !== 0;
  }

  invalidate(): void {
    this.valid = false;
  }

  isOnlineScan(): boolean {
    return this.onlineScan && this.prcId !== 0;
  }

  transferInfoFromProcessing(other: Processing): void {
    Object.assign(this.tasks, other.tasks);
    if (other.preliminary) this.preliminary = true;
  }
}
