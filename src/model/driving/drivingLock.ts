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
  /** Unlocks the screen if no more positions arrive, because then nothing shows that the vehicle stops. */
  private positionTimeout?: LongTimer;
  private isSuspended = false;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  isOn(): boolean {
    return this.mdSettings.getSettings('core.lockUserInterfaceWhileDriving');
  }

  /** @param isByPositions whether the positions show that the vehicle drives; otherwise the box has reported it */
  lock(isByPositions: boolean): void {
    if (isByPositions && !this.isByBox()) this.startPositionTimeout();
    else this.stopPositionTimeout();
    if (this.blocker) return;
    logModel('_onDrivingStateChanged', 'user interface locked');
    this.blocker = new BlockerEntry(false);
    this.blocker.block();
  }

  /** Whether the screen is locked because the box has reported that the vehicle drives. */
  isByBox(): boolean {
    return !!this.blocker && !this.positionTimeout;
  }

  release(): void {
    this.stopPositionTimeout();
    if (!this.blocker) return;
    logModel('_onDrivingStateChanged', 'user interface unlocked');
    this.blocker.release();
    this.blocker = undefined;
  }

  onPosition(): void {
    if (this.isSuspended) this.lock(true);
    else if (this.positionTimeout) this.startPositionTimeout();
  }

  private stopPositionTimeout(): void {
    this.positionTimeout?.cancel();
    this.positionTimeout = undefined;
    this.isSuspended = false;
  }

  private startPositionTimeout(): void {
    this.stopPositionTimeout();
    const seconds = this.mdSettings.getSettings('core.geo.validityTimeout');
    this.positionTimeout = startLongTimer(() => {
      this.release();
      this.isSuspended = true;
    }, seconds * 1000);
  }
}
