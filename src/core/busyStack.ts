/*
 * Keeps the markers of running work in the order in which they became busy, and tells listeners
 * about each one that comes or goes. `BusyItem` adds and removes itself here. The list is changed
 * before the signal is dispatched, so a listener that queries the stack sees the new state.
 */
import type { BusyItem, BusyItemType } from './busyItem';
import { Service } from './dependencyInjection';
import { Signal } from './signal';

type ChangeListener = (busy: boolean, item: BusyItem) => unknown;

/** The markers of running work, oldest first. */
@Service()
export class BusyStack {
  readonly items: BusyItem[] = [];
  /** Dispatched for each marker that was added (true) or removed (false). */
  readonly event = new Signal<[busy: boolean, item: BusyItem]>();

  push(item: BusyItem): void {
    // A marker is on the stack at most once, so one `remove` is enough however often it was set
    // busy.
    if (this.isBusy(item)) return;
    this.items.push(item);
    this.signalChange(true, item);
  }

  remove(item: BusyItem): void {
    const index = this.items.indexOf(item);
    // Without this check, `splice(-1, 1)` would drop the newest marker, which belongs to other
    // work.
    if (index < 0) return;
    this.items.splice(index, 1);
    this.signalChange(false, item);
  }

  isBusy(item: BusyItem): boolean {
    return this.items.includes(item);
  }

  getTop(type: BusyItemType): BusyItem | undefined {
    return this.findReverse((item) => item.type === type);
  }

  /** The newest marker for which the predicate holds. */
  findReverse(predicate: (item: BusyItem) => boolean): BusyItem | undefined {
    // Reverses a copy, because `reverse` works in place and would upset the order of `items`.
    return [...this.items].reverse().find(predicate);
  }

  addListener(listener: ChangeListener, context?: unknown): void {
    this.event.add(listener, context);
  }

  removeListener(listener: ChangeListener, context?: unknown): void {
    this.event.remove(listener, context);
  }

  signalChange(busy: boolean, item: BusyItem): void {
    this.event.dispatch(busy, item);
  }
}
