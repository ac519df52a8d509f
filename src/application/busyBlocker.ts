import { BusyItemType } from '../core/busyItem';
import { BusyStack } from '../core/busyStack';
import { Container } from '../core/dependencyInjection';
import { BlockerEntry, InputBlocker } from '../device/inputBlocker';

/** Blocks input while the driver has to wait for the app, and for `blockerTime` milliseconds after that. */
export function blockInputWhileBusy(): void {
  const busyStack = Container.get(BusyStack);
  const blocker = new BlockerEntry();
  busyStack.addListener((isBusy, { type, blockerTime }) => {
    if (!isBusy && type === BusyItemType.SYNC && blockerTime)
      Container.get(InputBlocker).blockInput(blockerTime);
    if (busyStack.getTop(BusyItemType.SYNC)) blocker.block();
    else blocker.release();
  });
}
