import { type DateTime, moment } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { Bluetooth } from '../../device/bluetooth';
import { DRIVING_STARTED } from '../positions/trackRecorder';
import { DrivingLock } from './drivingLock';
import { boxSource, type Change, DrivingState, positionSource } from './drivingState';

/** What `Bluetooth.isDravikConnected` gives while the box tells of the vehicle. */
const IN_USE = 2;

/** By position, for settings. */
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

/** Whether the vehicle drives: by the positions of the device, and by the vehicle's own box. */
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
    this.byPositions.take(time, state);
  }

  onBox(time: DateTime, state: number): void {
    this.byBox.take(time, state);
  }

  /** It has lost its power or is out of reach, and cannot say that the vehicle stops. */
  private onBoxLost(): void {
    this.byBox.lose();
    if (!this.lock.isByVehicle()) return;
    this.lock.release();
    if (this.byPositions.told === DRIVING_STARTED) this.lock.lock(true);
  }

  /** A lock that the settings no longer want ends at once. */
  followSettings(): void {
    if (!this.lock.isOn()) this.lock.release();
  }

  /** 0: it stands, 1: it drives. */
  getDrivingState(): number {
    return this.byPositions.state;
  }

  getDrivingStateD8(): number {
    return this.byBox.state;
  }

  /** Who else knows that the vehicle drives or stands says it here. Gives the state. */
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

  /** What the settings want after a while in this state. */
  startDrivingStateChangedTimer(...change: ChangeValues): void {
    this.byPositions.planFollowUp(toChange(...change));
  }

  startDrivingStateChangedTimerD8(...change: ChangeValues): void {
    this.byBox.planFollowUp(toChange(...change));
  }

  /** Nothing follows the present state any more. Gives whether something was to follow. */
  stopDrivingStateChangedTimer(): boolean {
    return this.byPositions.stopFollowUp();
  }

  stopDrivingStateChangedTimerD8(): boolean {
    return this.byBox.stopFollowUp();
  }
}
