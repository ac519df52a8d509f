import type { GeoPosition } from '../data/geoPosition';

/** In metres per second. No lorry is faster. */
const TOP_SPEED = 150 / 3.6;
/**
 * The reported accuracy is multiplied by this. In one case of three, the vehicle is further from the reported position
 * than the accuracy says, but hardly ever three times as far.
 */
const ACCURACY_FACTOR = 3;
/**
 * A place is certain if no fix has contradicted it for this many milliseconds. If no fix arrives for longer than this,
 * the time begins again with the next fix.
 */
const CONFIRMATION_TIME = 15_000;
/**
 * If the fixes keep reporting another place for this many milliseconds, it is accepted, even if the vehicle cannot have
 * driven there.
 */
const ACCEPTANCE_TIME = 30_000;

/** A series of good fixes. A vehicle can have driven from each to the next one. */
interface FixSeries {
  position: GeoPosition;
  /** When the last fix arrived, by `elapsedTime`. */
  end: number;
  /** How long these fixes have been arriving without a long pause, in milliseconds. */
  age: number;
}

export enum Step {
  /** The position is so far away that no vehicle can have driven there. */
  Jump = 0,
  Follows = 1,
  /** The vehicle is not where it was assumed to be. It has not driven from there to this position. */
  Relocated = 2,
}

const distanceOf = ({ position }: FixSeries, { coord }: GeoPosition): number =>
  position.coord.distanceTo(coord.latitude, coord.longitude);

function canReach(series: FixSeries, position: GeoPosition, now: number): boolean {
  const tolerance =
    ACCURACY_FACTOR * (series.position.quality.accuracyInMeters + position.quality.accuracyInMeters);
  // Compares the times of arrival and the times of measurement, and uses the longer difference, because some receivers
  // report several fixes at once.
  const seconds = Math.max(
    (now - series.end) / 1000,
    position.coord.datetimeScalar - series.position.coord.datetimeScalar,
  );
  return distanceOf(series, position) <= tolerance + TOP_SPEED * seconds;
}

/**
 * Separates the way of the vehicle from fixes that claim to be good, but are in another town: reflections, old
 * positions that a receiver remembers, or nonsense.
 */
export class JumpFilter {
  private trusted?: FixSeries;
  private doubted?: FixSeries;

  /**
   * Decides whether the vehicle can be at a new position.
   *
   * @param now the present time, by `elapsedTime`
   */
  take(position: GeoPosition, now: number): Step {
    const { trusted, doubted } = this;
    const series: FixSeries = { position, end: now, age: 0 };
    if (!trusted) {
      this.trusted = series;
      return Step.Relocated;
    }
    // After some time, a vehicle can have reached any place. So the fix also has to be nearer to the trusted place than
    // to the doubted one.
    const isBack = !doubted || distanceOf(trusted, position) <= distanceOf(doubted, position);
    if (isBack && canReach(trusted, position, now)) {
      if (now - trusted.end <= CONFIRMATION_TIME) series.age = trusted.age + now - trusted.end;
      this.trusted = series;
      this.doubted = undefined;
      return Step.Follows;
    }
    // A time without fixes adds at most CONFIRMATION_TIME to the age, because nothing has confirmed the place
    // meanwhile.
    if (doubted && canReach(doubted, position, now))
      series.age = doubted.age + Math.min(now - doubted.end, CONFIRMATION_TIME);
    // The place that was reported for longer is accepted. So the first fix of a day, which is often wrong, is soon
    // replaced.
    const isBelieved = series.age > Math.min(ACCEPTANCE_TIME, trusted.age);
    this.doubted = isBelieved ? undefined : series;
    if (!isBelieved) return Step.Jump;
    this.trusted = series;
    return Step.Relocated;
  }

  /** Whether nothing has contradicted the trusted position for long enough. */
  isSure(now: number): boolean {
    const { trusted, doubted } = this;
    const isDoubted = !!doubted && now - doubted.end < CONFIRMATION_TIME;
    return !!trusted && !isDoubted && trusted.age + now - trusted.end >= CONFIRMATION_TIME;
  }
}
