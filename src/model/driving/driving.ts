import { type DateTime, moment } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { Bluetooth } from '../../device/bluetooth';
import { DRIVING_STARTED } from '../positions/trackRecorder';
import { DrivingLock } from './drivingLock';
import { boxSource, type Change, DrivingState, positionSource } from './drivingState';

/** The result of `Bluetooth.isDravikConnected` while the box sends data. */
const IN_USE = 2;

/** The arguments that describe a change, in the order in which expressions of the settings pass them. */
type ChangeValues = [
  state: number,
  stopAddress?: Change['stopAddress'],
  processLst?: Change['processLst'],
  transactionReference?: Change['transactionReference'],
  time?: DateTime,
];

const toChange = (...values: ChangeValues): Change => {
  const [state, stopAddress, processLst, transactionReference, time = moment()] = values;
  return { state, stopAddress, processLst, transactionReference, time };
};

/** Knows whether the vehicle drives, from the positions of the device and from the box. */
@Service()
export class Driving {
  @Inject(() => DrivingLock) private readonly lock!: DrivingLock;
  @Inject(() => Bluetooth) private readonly bluetooth!: Bluetooth;

  private readonly byPositions = new DrivingState(positionSource);
  private readonly byBox = new DrivingState(boxSource);
  readonly drivingStateChangedEvent = this.byPositions.changedEvent;
  readonly drivingStateChangedD8Event = this.byBox.changedEvent;

  constructor() {
    Container.fillInjectionsOf(this);
    this.bluetooth.addDravikStateListener((_isStarted, level) => {
      if (level < IN_USE) this.onBoxLost();
    });
  }

  onPositions(time: DateTime, state: number): void {
    this.byPositions.onReport(time, state);
  }

  onBox(time: DateTime, state: number): void {
    this.byBox.onReport(time, state);
  }

  /**
   * Called when the connection to the box is lost. Unlocks the screen if the box had locked it, because the box can no
   * longer report that the vehicle stops. If the positions show that the vehicle drives, the screen is locked again.
   */
  private onBoxLost(): void {
    this.byBox.onSourceLost();
    if (!this.lock.isByBox()) return;
    this.lock.release();
    if (this.byPositions.reportedState === DRIVING_STARTED) this.lock.lock(true);
  }

  /** Unlocks the screen at once if the settings no longer want it to be locked. */
  onSettingsChanged(): void {
    if (!this.lock.isOn()) this.lock.release();
  }

  /** Returns 1 while the vehicle drives, and 0 while it stands. */
  getDrivingState(): number {
    return this.byPositions.state;
  }

  getDrivingStateD8(): number {
    return this.byBox.state;
  }

  /** Lets the settings set the state. Returns the state. */
  setDrivingState(...change: ChangeValues): number {
    return this.byPositions.set(toChange(...change));
  }

  setDrivingStateD8(...change: ChangeValues): number {
    return this.byBox.set(toChange(...change));
  }

  getLastHaltTime(): DateTime | null {
    return this.byPositions.lastHaltTime;
  }

  getLastHaltTimeD8(): DateTime | null {
    return this.byBox.lastHaltTime;
  }

  /**
   * Starts a timer. If the driving state is still the same when it ends, the activity and the workflow of the settings
   * follow.
   */
  startDrivingStateChangedTimer(...change: ChangeValues): void {
    this.byPositions.planFollowUp(toChange(...change));
  }

  startDrivingStateChangedTimerD8(...change: ChangeValues): void {
    this.byBox.planFollowUp(toChange(...change));
  }

  /** Stops the timer that was started for the present state. Returns whether it was running. */
  stopDrivingStateChangedTimer(): boolean {
    return this.byPositions.stopFollowUp();
  }

  stopDrivingStateChangedTimerD8(): boolean {
    return this.byBox.stopFollowUp();
  }
}
