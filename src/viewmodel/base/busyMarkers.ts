import { BusyItem, BusyItemType } from '../../core/busyItem';
import type { BaseVm } from '../baseVm';

/** Markers that block input while the module works. */
export const busyMarkers = {
  pushBusyItem(): true {
    this._busyStack.push(new BusyItem(BusyItemType.SYNC, true));
    return true;
  },

  /** Removes the last marker. Returns false if there is none. */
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
