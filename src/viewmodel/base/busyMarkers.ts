import { BusyItem, BusyItemType } from '../../core/busyItem';
import type { BaseVm } from '../baseVm';

/** Input is blocked while the work of a module goes on. */
export const busyMarkers = {
  pushBusyItem(): true {
    this._busyStack.push(new BusyItem(BusyItemType.SYNC, true));
    return true;
  },

  /** Gives false when there is none. */
  popBusyItem(): boolean {
    const item = this._busyStack.pop();
    item?.remove();
    return !!item;
  },

  popAllBusyItems(): true {
    while (this.popBusyItem());
    return true;
  },

  _onBusyChanged(): void {
    this.busyBackground(!!this.busyStack.getTop(BusyItemType.BACKGROUND));
    this.busySync(!!this.busyStack.getTop(BusyItemType.SYNC));
    this.busy(this.busyBackground() || this.busySync());
  },
} satisfies ThisType<BaseVm>;
