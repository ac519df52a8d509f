import { Container, Inject, Service } from '../../core/dependencyInjection';
import { type LongTimer, startLongTimer } from '../../core/longTimer';
import { BlockerEntry } from '../../device/inputBlocker';
import { MdSettings } from '../../masterData/mdSettings';
import { logModel } from '../modelLog';

/** Keeps the driver's hands off the screen while he drives. */
@Service()
export class DrivingLock {
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;

  private blocker?: BlockerEntry;
  /** Without positions nobody notices that the vehicle stops: then the lock ends. */
  private silence?: LongTimer;
  private isSuspended = false;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  isOn(): boolean {
    return this.mdSettings.getSettings('core.lockUserInterfaceWhileDriving');
  }

  /** @param isByPositions otherwise the vehicle itself says that it drives */
  lock(isByPositions: boolean): void {
    if (isByPositions && !this.isByVehicle()) this.waitForSilence();
    else this.stopWaiting();
    if (this.blocker) return;
    logModel('_onDrivingStateChanged', 'user interface locked');
    this.blocker = new BlockerEntry(false);
    this.blocker.block();
  }

  /** Gives whether the vehicle itself has set it. */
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
