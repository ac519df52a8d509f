/** The states of a vehicle, which follow from the speeds of its fixes. */

export enum Motion {
  Standing = 0,
  Starting = 1,
  Halting = 2,
  Driving = 3,
  DrivingFast = 4,
}

export interface MotionParameters {
  /** A halt must last this long to be a stop. */
  paramMaxHaltTimeInSecs: number;
  /** A halt that begins within this time after a start is not reported as a stop. */
  paramMinDrivingTimeInSecs: number;
  /** From this speed on, in km/h, a standing or halting vehicle counts as moving. */
  paramDrivingSpeedThreshold: number;
  /** Below this speed, in km/h, a driving vehicle counts as halting. */
  paramHaltedSpeedThreshold: number;
}

/**
 * A start or stop of the vehicle. `since` is the time of a fix: for a start, when the vehicle was last seen standing;
 * for a stop, when it halted.
 */
export interface MotionChange {
  isDriving: boolean;
  since?: number;
}

/** A halt that was long enough for a stop. */
export interface Halt {
  /** When the vehicle was first seen standing, by the time of the fix. */
  since: number;
  /** Whether the vehicle has driven on. */
  isOver: boolean;
}

interface FixTimes {
  /** When the fix arrived, by `elapsedTime`. */
  start: number;
  /** The time of the fix itself, in Unix seconds. */
  fixTime: number;
}

export const FAST_SPEED = 60;
/** A vehicle counts as started after one fix at driving speed and this many more. */
const FIXES_TO_START = 5;
/** After this many wide bends at high speed, the vehicle counts as driving fast. */
const BENDS_TO_DRIVE_FAST = 5;
/**
 * Converts a time limit to milliseconds, and adds a quarter of a second. Fixes do not come exactly once a second, and
 * so each limit is always reached with the same fix.
 */
const toMilliseconds = (seconds: number) => seconds * 1000 + 250;

export class MotionDetector {
  state = Motion.Standing;
  private startCount = 0;
  private fastCount = 0;
  private lastStart = 0;
  private standingSince?: number;
  private halt?: FixTimes;
  /** Since when the vehicle is known to stand, even if no fix has shown how it stopped. */
  private standing?: FixTimes;
  private lastHalt?: Halt;
  /**
   * Whether the vehicle has driven on without fixes since its last halt. It is then no longer at the place of this
   * halt.
   */
  isElsewhere = false;

  constructor(private readonly parameters: MotionParameters) {}

  get isDriving(): boolean {
    return this.state >= Motion.Driving;
  }

  /** Returns the present or last halt, even if the vehicle was standing there before the first fix. */
  getLastHalt(now: number): Halt | undefined {
    const { standing } = this;
    if (standing && this.isLong(now - standing.start)) {
      this.lastHalt = { since: standing.fixTime, isOver: false };
      this.isElsewhere = false;
    }
    return this.isElsewhere ? undefined : this.lastHalt;
  }

  /**
   * Updates the state with the speed of a new fix. Returns a change if the vehicle has started or stopped.
   *
   * @param now the present time, by `elapsedTime`
   * @param fixTime time of the fix in Unix seconds
   * @param lastPointTime fix time of the last track point
   */
  take(now: number, fixTime: number, speed: number, lastPointTime?: number): MotionChange | undefined {
    const moves = speed >= this.parameters.paramDrivingSpeedThreshold;
    const stand = (): void => {
      this.state = Motion.Standing;
      this.standing ??= this.halt ?? { start: now, fixTime };
      if (fixTime === lastPointTime) return;
      this.standingSince = fixTime;
      this.halt = undefined;
    };
    const haltsLongEnough = (): boolean => !this.halt || this.isLong(now - this.halt.start);

    switch (this.state) {
      case Motion.Standing:
        if (!moves) stand();
        else {
          this.state = Motion.Starting;
          this.startCount = 0;
        }
        return undefined;

      case Motion.Starting: {
        if (!moves) stand();
        else if (++this.startCount >= FIXES_TO_START) {
          const since = this.standingSince;
          this.standingSince = undefined;
          this.lastStart = now;
          this.endHalt(now);
          this.driveNormally();
          return { isDriving: true, since };
        }
        return undefined;
      }

      case Motion.Halting: {
        if (moves) this.state = Motion.Driving;
        else if (haltsLongEnough()) {
          const since = this.halt?.fixTime;
          stand();
          return { isDriving: false, since };
        }
        return undefined;
      }

      default:
        if (speed >= this.parameters.paramHaltedSpeedThreshold) {
          if (speed < FAST_SPEED && this.state === Motion.DrivingFast) this.driveNormally();
        } else if (now - this.lastStart >= toMilliseconds(this.parameters.paramMinDrivingTimeInSecs)) {
          this.state = Motion.Halting;
          this.halt = { start: now, fixTime };
        } else if (!haltsLongEnough()) {
          // The vehicle has only moved a little, as in a line of waiting lorries. Its earlier halt continues.
          this.state = Motion.Halting;
        } else {
          this.state = Motion.Standing;
          this.standing = { start: now, fixTime };
          this.standingSince = fixTime;
          this.halt = undefined;
        }
        return undefined;
    }
  }

  /**
   * Notes that the vehicle has stood during a period without fixes which was long enough for a stop.
   *
   * @param last the last fix before this period
   * @param wasDriving whether an earlier run of the app has seen the vehicle driving
   */
  takeUnseenHalt(last: FixTimes, wasDriving = false): MotionChange | undefined {
    if (this.state < Motion.Halting && !wasDriving) return undefined;
    const halt = this.state === Motion.Halting ? this.halt : undefined;
    // If the noted halt began after `last`, only wrong fixes have caused it, so it is ignored.
    this.standing = halt && halt.start <= last.start ? halt : last;
    this.state = Motion.Standing;
    this.standingSince = this.halt = undefined;
    return { isDriving: false, since: this.standing.fixTime };
  }

  /** Ends the last halt, because the vehicle is no longer in that place. */
  endHalt(now: number): void {
    const halt = this.getLastHalt(now);
    if (halt) halt.isOver = true;
    this.standing = undefined;
  }

  /** Ends the last halt, although no fix has shown how the vehicle started. */
  leaveHalt(now: number): void {
    this.endHalt(now);
    if (this.state === Motion.Halting) this.driveNormally();
    this.halt = undefined;
  }

  isLong(milliseconds: number): boolean {
    return milliseconds >= toMilliseconds(this.parameters.paramMaxHaltTimeInSecs);
  }

  driveNormally(): void {
    this.state = Motion.Driving;
    this.fastCount = 0;
  }

  /** Called when the vehicle drives fast through a wide bend, far from the last track point. */
  takeFastBend(): void {
    if (this.state === Motion.Driving && ++this.fastCount >= BENDS_TO_DRIVE_FAST)
      this.state = Motion.DrivingFast;
  }
}
