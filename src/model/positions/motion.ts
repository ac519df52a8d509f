/** Whether the vehicle stands or drives, told from the speeds of its fixes. */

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
  /** A halt within this time after a start does not count. */
  paramMinDrivingTimeInSecs: number;
  /** From this speed on (km/h) a standing or halting vehicle moves. */
  paramDrivingSpeedThreshold: number;
  /** Below this speed (km/h) a driving vehicle halts. */
  paramHaltedSpeedThreshold: number;
}

/** The vehicle started or stopped; `since` is the fix time at which it was last seen standing, or first halted. */
export interface MotionChange {
  isDriving: boolean;
  since?: number;
}

/** A time at which the vehicle stood for long enough. */
export interface Halt {
  /** The fix time at which it was first seen standing. */
  since: number;
  /** It has driven on. */
  isOver: boolean;
}

interface FixTimes {
  /** When the fix came, by `elapsedTime`. */
  start: number;
  /** Its own time in Unix seconds. */
  fixTime: number;
}

export const FAST_SPEED = 60;
/** Fixes at driving speed after the first one that make a start. */
const FIXES_TO_START = 5;
/** Wide bends at high speed that make fast driving. */
const BENDS_TO_DRIVE_FAST = 5;
/** Fixes come about once a second: a margin of a quarter keeps them from missing a limit by a hair. */
const toMilliseconds = (seconds: number) => seconds * 1000 + 250;

export class MotionDetector {
  state = Motion.Standing;
  private startCount = 0;
  private fastCount = 0;
  private lastStart = 0;
  private standingSince?: number;
  private halt?: FixTimes;
  /** Since when it is known to stand, also where nobody has seen it stop. */
  private standing?: FixTimes;
  private lastHalt?: Halt;
  /** Unseen it has driven on since its last halt, which says nothing about the place where it is now. */
  isElsewhere = false;

  constructor(private readonly parameters: MotionParameters) {}

  get isDriving(): boolean {
    return this.state >= Motion.Driving;
  }

  /** The present or the last one, also where the vehicle stood before anybody looked. */
  getLastHalt(now: number): Halt | undefined {
    const { standing } = this;
    if (standing && this.isLong(now - standing.start)) {
      this.lastHalt = { since: standing.fixTime, isOver: false };
      this.isElsewhere = false;
    }
    return this.isElsewhere ? undefined : this.lastHalt;
  }

  /**
   * @param now by `elapsedTime`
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
          // Moved a little in a queue: the earlier halt goes on.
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
   * The vehicle was not seen for as long as a halt must last, and has stood in that time.
   *
   * @param last the last fix before
   * @param wasDriving what an earlier run of the app has seen
   */
  takeUnseenHalt(last: FixTimes, wasDriving = false): MotionChange | undefined {
    if (this.state < Motion.Halting && !wasDriving) return undefined;
    const halt = this.state === Motion.Halting ? this.halt : undefined;
    // One that began with wrong fixes after that time is no part of it.
    this.standing = halt && halt.start <= last.start ? halt : last;
    this.state = Motion.Standing;
    this.standingSince = this.halt = undefined;
    return { isDriving: false, since: this.standing.fixTime };
  }

  /** The vehicle does not stand where it was last seen standing. */
  endHalt(now: number): void {
    const halt = this.getLastHalt(now);
    if (halt) halt.isOver = true;
    this.standing = undefined;
  }

  /** The same where nobody has seen it start. */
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

  /** The road left the corridor far from the last point and at high speed. */
  takeFastBend(): void {
    if (this.state === Motion.Driving && ++this.fastCount >= BENDS_TO_DRIVE_FAST)
      this.state = Motion.DrivingFast;
  }
}
