import { GeoDistance } from '../data/geoDistance';
import { GeoPosition } from '../data/geoPosition';
import type { GeoCoord } from '../data/geoQuality';
import {
  FAST_SPEED,
  type Halt,
  Motion,
  type MotionChange,
  MotionDetector,
  type MotionParameters,
} from './motion';

export interface TrackerParameters extends MotionParameters {
  /** After this many minutes without a new track point, one is made even if the vehicle stands. */
  paramIdleForceTrackPointTime: number;
  /** The smallest and the largest distance between two track points, in metres. */
  paramTrackMinGpsPosDistance: number;
  paramTrackMaxGpsPosDistance: number;
  /** Degrees by which the direction must change for a new point. 0: changes of direction make no points. */
  paramTrackMaxAngleDeviation: number;
  /**
   * How far the road may leave a straight line before it needs a new track point, in metres: while driving, and while
   * driving fast. If the first value is 0, there is no limit.
   */
  paramTrackMaxShortRangeTrackDeviation: number;
  paramTrackMaxLongRangeTrackDeviation: number;
  /**
   * Distances in metres. If a new point is nearer to the last point than this, it is put at the place of the last
   * point. The first distance is for forced points while the vehicle does not drive, the second one for stops.
   */
  paramHaltedDistanceThreshold: number;
  paramStoppingDistanceThreshold: number;
}

export const defaultTrackerParams: TrackerParameters = {
  paramIdleForceTrackPointTime: 15,
  paramTrackMinGpsPosDistance: 40,
  paramTrackMaxGpsPosDistance: 10000,
  paramTrackMaxAngleDeviation: 30,
  paramTrackMaxShortRangeTrackDeviation: 30,
  paramTrackMaxLongRangeTrackDeviation: 80,
  paramMaxHaltTimeInSecs: 120,
  paramMinDrivingTimeInSecs: 3,
  paramDrivingSpeedThreshold: 15,
  paramHaltedSpeedThreshold: 5,
  paramHaltedDistanceThreshold: 300,
  paramStoppingDistanceThreshold: 30,
};

/** Why a track point was made. The log contains the numbers. */
export enum TrackPointReason {
  Forced = 0,
  First = 3,
  Distance = 5,
  MaxDistance = 6,
  LeftCorridor = 7,
  Direction = 8,
  Stopped = 9,
  Started = 10,
}

export type StoreTrackPoint = (
  systemTime: number,
  reason: TrackPointReason,
  valid: boolean,
  position: GeoPosition,
) => void;

interface Place {
  latitude: number;
  longitude: number;
}

/** A remembered direction of the route. `usable` becomes false when the road leaves this direction. */
interface Course {
  vector: GeoDistance;
  usable: boolean;
}

/** A period without fixes, by `elapsedTime`. */
interface Gap {
  /** The last fix before this period. */
  last: GeoPosition;
  start: number;
  end: number;
  /** Whether the app was restarted during this period. If so, the vehicle was driving when the period began. */
  isOfFormerRun?: boolean;
}

/** Milliseconds without a fix after which the vehicle counts as hidden, for example in a hall or tunnel. */
const HIDDEN_AFTER = 20_000;

/**
 * A vehicle that was moving when its positions ended may have driven into a hall. If it reappears after more than
 * LONG_GAP milliseconds, and more than FAR_AWAY metres away, it has left the hall.
 */
const LONG_GAP = 3_600_000;
const FAR_AWAY = 1000;

/** After a period without fixes, the first new fixes may turn out to be wrong for this many milliseconds. */
const CORRECTION_TIME = 60_000;
/** In metres. A shorter vector has no reliable direction. */
const MIN_VECTOR_LENGTH = 2;
const MIN_TIME_BETWEEN_POINTS = 2500;
const FAR_FROM_LAST_POINT = 250;

function vectorBetween(from: Place, to: Place): GeoDistance {
  const vector = new GeoDistance();
  vector.distanceBetweenPositions(from.latitude, from.longitude, to.latitude, to.longitude);
  return vector;
}

const dotProduct = (a: GeoDistance, b: GeoDistance): number =>
  a.xDistanceInMeters * b.xDistanceInMeters + a.yDistanceInMeters * b.yDistanceInMeters;

/**
 * Returns how far the last track point is from the straight line along a course, squared. `track` leads to that point.
 */
const deviation = (course: GeoDistance, track: GeoDistance): number =>
  course.squareDistanceToPoint(track.xDistanceInMeters, track.yDistanceInMeters);

/** Returns `track`, mirrored at the line of `drive`: the direction of the road if the bend continues. */
function predictCurve(track: GeoDistance, drive: GeoDistance): GeoDistance {
  const factor = (2 * dotProduct(track, drive)) / drive.xySquareDistanceInMeters;
  const vector = new GeoDistance();
  vector.xDistanceInMeters = factor * drive.xDistanceInMeters - track.xDistanceInMeters;
  vector.yDistanceInMeters = factor * drive.yDistanceInMeters - track.yDistanceInMeters;
  vector.xySquareDistanceInMeters = vector.xDistanceInMeters ** 2 + vector.yDistanceInMeters ** 2;
  vector.xyDistanceInMeters = Math.sqrt(vector.xySquareDistanceInMeters);
  return vector;
}

/** Reduces the stream of good positions to the few points that describe the route. */
export class GeoTracker {
  private readonly motion: MotionDetector;
  private readonly minCosine: number;

  private current?: GeoPosition;
  private previous?: GeoPosition;
  /** When the current fix arrived, by `elapsedTime`. */
  private currentTime = 0;
  private lastGap?: Gap;
  private formerRun?: Pick<Gap, 'last' | 'start'>;
  /** The place from which the drive vector is measured, usually the previous fix. */
  private reference?: Place;
  private hasFirstPoint = false;
  private lastPoint?: Place & { time: number };
  private lastStoreTime = 0;
  private lastForcedFix = 0;

  /** The directions from the current fix back to `reference`, and back to the last track point. */
  private lastDrive?: Course;
  private lastTrack?: Course;
  private curvePrediction?: GeoDistance;

  constructor(
    private readonly parameters: TrackerParameters,
    private readonly storePoint: StoreTrackPoint,
    private readonly context?: unknown,
  ) {
    this.motion = new MotionDetector(parameters);
    this.minCosine = Math.cos((parameters.paramTrackMaxAngleDeviation * Math.PI) / 180);
  }

  getLastTrackPointsDistance(): number {
    return this.lastTrack?.vector.xyDistanceInMeters ?? 0;
  }

  getLastHalt(now: number): Halt | undefined {
    return this.motion.getLastHalt(now);
  }

  /**
   * @param now the present time, by `elapsedTime`
   * @param isCorrection whether the fixes before this one were wrong
   */
  takeNewPosition(now: number, position: GeoPosition, isCorrection = false): void {
    const { formerRun, previous } = this;
    this.formerRun = undefined;
    if (formerRun && this.motion.isLong(now - formerRun.start))
      this.judgeGap({ ...formerRun, end: now, isOfFormerRun: true }, position);
    else if (previous && this.motion.isLong(now - this.currentTime))
      this.judgeGap({ last: previous, start: this.currentTime, end: now }, position);
    else if (isCorrection && this.lastGap && now - this.lastGap.end < CORRECTION_TIME)
      this.judgeGap(this.lastGap, position);
    this.current = position;
    this.currentTime = now;
    const { coord } = position;
    const change = this.motion.take(now, coord.datetimeScalar, coord.speed ?? 0, this.lastPoint?.time);
    const keepsReference = this.decide(now, position, change);
    this.previous = position;
    if (!keepsReference) this.reference = coord;
  }

  /**
   * Returns the place where the positions of a moving vehicle ended. Undefined if the vehicle was standing there, or if
   * positions still arrive.
   */
  getHidden(now: number): GeoPosition | undefined {
    if (this.formerRun) return this.formerRun.last;
    const isHidden = this.motion.state >= Motion.Halting && now - this.currentTime >= HIDDEN_AFTER;
    return isHidden ? this.current : undefined;
  }

  /** Continues after a restart of the app during which the vehicle was hidden. */
  continueAfterRestart(last: GeoPosition, start: number): void {
    this.formerRun = { last, start };
  }

  /** Notes a stop if there were no positions for long, and the vehicle was slow before, as at the gate of a hall. */
  checkSilence(now: number): void {
    const { current, parameters } = this;
    if (!current || !this.motion.isLong(now - this.currentTime)) return;
    if ((current.coord.speed ?? 0) < parameters.paramDrivingSpeedThreshold)
      this.takeUnseenHalt({ last: current, start: this.currentTime, end: now });
  }

  /** Makes a track point from the current fix, even if the road is straight. Each fix gets only one. */
  forceTrackPoint(now: number, reason: TrackPointReason): void {
    const { current, lastPoint, reference } = this;
    if (!current) return;
    let place: Place = current.coord;
    if (this.hasFirstPoint) {
      let tookTrack = false;
      if (lastPoint) {
        const track = vectorBetween(current.coord, lastPoint);
        const snapDistance = this.motion.isDriving
          ? this.parameters.paramTrackMinGpsPosDistance
          : this.parameters.paramHaltedDistanceThreshold;
        if (track.xyDistanceInMeters < snapDistance) place = lastPoint;
        else if (track.xyDistanceInMeters > MIN_VECTOR_LENGTH) {
          this.lastTrack = { vector: track, usable: true };
          tookTrack = true;
        }
      }
      const drive = reference && vectorBetween(current.coord, reference);
      if (drive && drive.xyDistanceInMeters > MIN_VECTOR_LENGTH) {
        this.lastDrive = { vector: drive, usable: true };
        if (this.lastTrack) this.lastTrack.usable = tookTrack;
      }
    }
    this.curvePrediction = undefined;
    const time = current.coord.datetimeScalar;
    if (time === this.lastForcedFix) return;
    this.lastForcedFix = time;
    this.store(now, reason, current, place, time, this.hasFirstPoint);
  }

  /** Decides whether the vehicle has stood during a period without fixes, and whether it is still in the same place. */
  private judgeGap(gap: Gap, position: GeoPosition): void {
    this.lastGap = gap;
    const { last, start, end } = gap;
    const { paramHaltedDistanceThreshold, paramHaltedSpeedThreshold } = this.parameters;
    const metres = vectorBetween(last.coord, position.coord).xyDistanceInMeters;
    const speed = (metres / (end - start)) * 3600;
    const hasStood = speed < paramHaltedSpeedThreshold;
    const stoodBefore = (last.coord.speed ?? 0) < paramHaltedSpeedThreshold;
    const isAway = stoodBefore
      ? metres > paramHaltedDistanceThreshold
      : metres > FAR_AWAY && end - start > LONG_GAP;
    const isElsewhere = !hasStood || isAway;
    if (hasStood) this.takeUnseenHalt(gap, isElsewhere);
    else this.motion.leaveHalt(end);
    this.motion.isElsewhere = isElsewhere;
  }

  private takeUnseenHalt({ last, start, end, isOfFormerRun }: Gap, isOver = false): void {
    const fix = { start, fixTime: last.coord.datetimeScalar };
    const change = this.motion.takeUnseenHalt(fix, isOfFormerRun);
    if (isOver) this.motion.leaveHalt(end);
    if (change) this.store(end, TrackPointReason.Stopped, last, undefined, change.since);
  }

  /** Makes a track point if the fix requires one. Returns true if `reference` stays the same. */
  private decide(now: number, current: GeoPosition, change?: MotionChange): boolean {
    const { coord } = current;
    if (!this.hasFirstPoint) {
      this.store(now, TrackPointReason.First, current);
      this.hasFirstPoint = true;
      this.lastDrive = this.lastTrack = this.curvePrediction = undefined;
      return false;
    }
    const track = this.lastPoint && vectorBetween(coord, this.lastPoint);
    const drive = this.reference && vectorBetween(coord, this.reference);
    if (change && !change.isDriving) {
      this.takeStop(now, current, change, track, drive);
      return false;
    }
    if (!track || !this.motion.isDriving) return !!this.reference;

    const storedHere = !!change && this.takeStart(now, current, change, track, drive);
    const { paramTrackMaxGpsPosDistance, paramTrackMinGpsPosDistance } = this.parameters;
    if (!storedHere && track.xyDistanceInMeters >= paramTrackMaxGpsPosDistance) {
      this.storeOnCourse(now, TrackPointReason.MaxDistance, current, track, drive);
    } else if (
      track.xyDistanceInMeters >= paramTrackMinGpsPosDistance &&
      now >= this.lastStoreTime + MIN_TIME_BETWEEN_POINTS
    ) {
      if (!this.lastDrive) this.storeOnCourse(now, TrackPointReason.Distance, current, track, drive);
      else if (!drive || drive.xyDistanceInMeters < MIN_VECTOR_LENGTH) return true;
      else this.testCourse(now, coord, track, drive, this.lastDrive);
    } else if (drive && drive.xyDistanceInMeters >= MIN_VECTOR_LENGTH) {
      this.lastDrive = { vector: drive, usable: this.lastDrive?.usable ?? false };
    }
    return false;
  }

  private takeStop(
    now: number,
    current: GeoPosition,
    { since }: MotionChange,
    track?: GeoDistance,
    drive?: GeoDistance,
  ): void {
    const { lastPoint } = this;
    const staysAtLastPoint =
      !!track && track.xyDistanceInMeters < this.parameters.paramStoppingDistanceThreshold;
    const time = since === undefined || since === lastPoint?.time ? current.coord.datetimeScalar : since;
    this.store(now, TrackPointReason.Stopped, current, staysAtLastPoint ? lastPoint : undefined, time);
    if (drive && drive.xyDistanceInMeters > MIN_VECTOR_LENGTH)
      this.lastDrive = { vector: drive, usable: true };
    this.curvePrediction = undefined;
    if (track && !staysAtLastPoint && track.xyDistanceInMeters > MIN_VECTOR_LENGTH)
      this.lastTrack = { vector: track, usable: true };
  }

  /**
   * Makes the track point for a start of the vehicle. Returns true if the point is at the current fix, and false if it
   * is where the vehicle was last seen standing.
   */
  private takeStart(
    now: number,
    current: GeoPosition,
    { since }: MotionChange,
    track: GeoDistance,
    drive?: GeoDistance,
  ): boolean {
    if (since === undefined || since === this.lastPoint?.time) {
      this.storeOnCourse(now, TrackPointReason.Started, current, track, drive);
      return true;
    }
    this.store(now, TrackPointReason.Started, this.previous ?? current, this.lastPoint, since);
    return false;
  }

  /**
   * Makes a track point at the previous fix if the road has turned, or has moved too far away from all remembered
   * directions.
   */
  private testCourse(
    now: number,
    coord: GeoCoord,
    track: GeoDistance,
    drive: GeoDistance,
    lastDrive: Course,
  ): void {
    const { paramTrackMaxAngleDeviation, paramTrackMaxShortRangeTrackDeviation } = this.parameters;
    const driveLength = drive.xyDistanceInMeters;
    const cosine =
      dotProduct(drive, lastDrive.vector) /
      (Math.max(lastDrive.vector.xyDistanceInMeters, 0.1) * driveLength);

    const leftCorridor =
      paramTrackMaxShortRangeTrackDeviation !== 0 && this.updateCorridor(track, drive, lastDrive);
    const turned = paramTrackMaxAngleDeviation !== 0 && cosine < this.minCosine;
    if (!turned && !leftCorridor) return;

    const { previous } = this;
    if (previous && previous.coord.datetimeScalar !== this.lastPoint?.time)
      this.store(now, turned ? TrackPointReason.Direction : TrackPointReason.LeftCorridor, previous);
    this.lastDrive = { vector: drive, usable: true };
    this.lastTrack = { vector: track, usable: true };
    this.curvePrediction = turned ? undefined : predictCurve(track, drive);
    if (!turned && track.xyDistanceInMeters >= FAR_FROM_LAST_POINT && (coord.speed ?? 0) >= FAST_SPEED)
      this.motion.takeFastBend();
    else if (this.motion.state === Motion.DrivingFast) this.motion.driveNormally();
  }

  /**
   * Each remembered direction is a line that begins at the last track point. Drops the lines from which the vehicle is
   * too far away now. Returns true if no line is left, not even the one with the present direction.
   */
  private updateCorridor(track: GeoDistance, drive: GeoDistance, lastDrive: Course): boolean {
    const { parameters, lastTrack } = this;
    const limit =
      (this.motion.state === Motion.DrivingFast
        ? parameters.paramTrackMaxLongRangeTrackDeviation
        : parameters.paramTrackMaxShortRangeTrackDeviation) ** 2;
    const isStraight = deviation(drive, track) <= limit;
    if (lastDrive.usable) {
      if (isStraight && drive.xyDistanceInMeters > lastDrive.vector.xyDistanceInMeters)
        lastDrive.vector = drive;
      else if (deviation(lastDrive.vector, track) > limit) lastDrive.usable = false;
    }
    if (this.curvePrediction && deviation(this.curvePrediction, track) > limit)
      this.curvePrediction = undefined;
    if (lastTrack?.usable && deviation(lastTrack.vector, track) > limit) lastTrack.usable = false;
    return !isStraight && !lastDrive.usable && !lastTrack?.usable && !this.curvePrediction;
  }

  /** Makes a track point at the current fix, and remembers the present directions. */
  private storeOnCourse(
    now: number,
    reason: TrackPointReason,
    current: GeoPosition,
    track: GeoDistance,
    drive?: GeoDistance,
  ): void {
    this.store(now, reason, current);
    if (drive) this.lastDrive = { vector: drive, usable: true };
    this.curvePrediction = undefined;
    this.lastTrack = { vector: track, usable: true };
  }

  /**
   * Stores a track point with the quality, speed and altitude of the fix. The place and time of the point may be
   * others.
   */
  private store(
    now: number,
    reason: TrackPointReason,
    fix: GeoPosition,
    place: Place = fix.coord,
    time = fix.coord.datetimeScalar,
    valid = true,
  ): void {
    this.lastStoreTime = now;
    if (valid) this.lastPoint = { latitude: place.latitude, longitude: place.longitude, time };
    const point = new GeoPosition();
    Object.assign(point.coord, {
      latitude: place.latitude,
      longitude: place.longitude,
      altitude: fix.coord.altitude,
      speed: fix.coord.speed,
      datetimeScalar: time,
    });
    point.quality = fix.quality.clone();
    point.systemTime = Date.now();
    this.storePoint.call(this.context, now, reason, valid, point);
  }
}
