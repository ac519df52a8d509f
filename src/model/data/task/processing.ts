import type { TaskLevel } from '../taskLevel';

/** What a processing did to a task. */
export interface ProcessedTask {
  level: TaskLevel;
  refId: string;
  checkpoint: string;
  value: string;
  orderState: number;
  done: unknown;
}

/** One piece of work of the driver on tasks: what he sets within it is sent, held back or taken back together. */
export class Processing {
  /** By `taskRefId`. */
  tasks: Record<string, ProcessedTask> = {};
  /** What the database is still writing for it. */
  promises: Promise<unknown>[] = [];
  /** Nothing is sent before it is confirmed. */
  preliminary = false;
  valid = true;
  /** It works on the back-end directly and writes nothing to the database. */
  onlineScan = false;
  noResume = false;
  /** The view that owns it listens for updates of its data. */
  notInUse = false;
  prcId: number;
  /** Within which this one was begun. */
  parentPrcRef?: Processing;

  constructor(prcId = 0) {
    this.prcId = prcId;
  }

  /** This one, that within which it was begun, and so on. */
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
