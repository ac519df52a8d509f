import { Container, Inject, Service } from '../../core/dependencyInjection';
import { type LongTimer, startLongTimer } from '../../core/longTimer';
import { BlockerEntry } from '../../device/inputBlocker';
import { MdSettings } from '../../masterData/mdSettings';
import { logModel } from '../modelLog';

/** Locks the screen while the driver is driving. */
@Service()
export class DrivingLock {
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;

  private blocker?: BlockerEntry;
  /** Ends the lock if no more positions come, because then nothing shows that the vehicle stops. */
  private silence?: LongTimer;
  private isSuspended = false;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  isOn(): boolean {
    return this.mdSettings.getSettings('core.lockUserInterfaceWhileDriving');
  }

  /** @param isByPositions whether the positions show that the vehicle drives; otherwise the box has reported it */
  lock(isByPositions: boolean): void {
    if (isByPositions && !this.isByVehicle()) this.waitForSilence();
    else this.stopWaiting();
    if (this.blocker) return;
    logModel('_onDrivingStateChanged', 'user interface locked');
    this.blocker = new BlockerEntry(false);
    this.blocker.block();
  }

  /** Whether the lock was set by the box. */
  isByVehicle(): boolean {
    return !!this.blocker && !this.silence;
  }

  release(): void {
    this.stopWaiting();
    if (!this.blocker) return;
    logModel('_onDrivingStateChanged', 'user interface unlocked');
    this.blocker.release();
    this.blocker = undefined;
  }

  onPosition(): void {
    if (this.isSuspended) this.lock(true);
    else if (this.silence) this.waitForSilence();
  }

  private stopWaiting(): void {
    this.silence?.cancel();
    this.silence = undefined;
    this.isSuspended = false;
  }

  private waitForSilence(): void {
    this.stopWaiting();
    const seconds = this.mdSettings.getSettings('core.geo.validityTimeout');
    this.silence = startLongTimer(() => {
      this.release();
      this.isSuspended = true;
    }, seconds * 1000);
  }
}
