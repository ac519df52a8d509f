import { BusyStack } from './busyStack';
import { Container, Inject } from './dependencyInjection';

export enum BusyItemType {
  /** The user waits for the work: input is blocked while it runs. */
  SYNC = 1,
  /** Activity is only shown. */
  BACKGROUND = 2,
}

/** Marks a piece of running work. The caller that creates the marker removes it when the work has ended or failed. */
export class BusyItem {
  @Inject(() => BusyStack) readonly busyStack!: BusyStack;

  /**
   * @param uniqueId lets the creator find this marker on the stack again
   * @param blockerTime milliseconds for which input stays blocked after a SYNC marker has left the stack
   */
  constructor(
    readonly type: BusyItemType,
    busy = false,
    readonly uniqueId?: unknown,
    readonly blockerTime = 100,
  ) {
    Container.fillInjectionsOf(this);
    if (busy) this.setBusy();
  }

  setBusy(): void {
    this.busyStack.push(this);
  }

  setIdle(): void {
    this.busyStack.remove(this);
  }

  remove(): void {
    this.setIdle();
  }

  isBusy(): boolean {
    return this.busyStack.isBusy(this);
  }
}
