import type { GeoPosition } from '../data/geoPosition';

/** In metres per second. No lorry is faster. */
const TOP_SPEED = 150 / 3.6;
/** One position in three lies farther off than its accuracy says, hardly any three times as far. */
const BLUR = 3;
/** Milliseconds after which a place is sure that nothing has contradicted, and without a fix no longer. */
const GAP = 15_000;
/** Milliseconds for which another place has to be told before it is believed, whatever was told before. */
const ENOUGH = 30_000;

/** Good fixes that a vehicle can have driven to, one after the other. */
interface Run {
  position: GeoPosition;
  /** When the last one came, by `elapsedTime`. */
  end: number;
  /** For how many milliseconds they have been told. */
  age: number;
}

export enum Step {
  /** No vehicle can be there. */
  Jump = 0,
  Follows = 1,
  /** The vehicle is somewhere else than it was taken to be: it has not driven there. */
  Anew = 2,
}

const distanceOf = ({ position }: Run, { coord }: GeoPosition): number =>
  position.coord.distanceTo(coord.latitude, coord.longitude);

function canReach(run: Run, position: GeoPosition, now: number): boolean {
  const blur = BLUR * (run.position.quality.accuracyInMeters + position.quality.accuracyInMeters);
  // Some receivers tell several fixes at once.
  const seconds = Math.max(
    (now - run.end) / 1000,
    position.coord.datetimeScalar - run.position.coord.datetimeScalar,
  );
  return distanceOf(run, position) <= blur + TOP_SPEED * seconds;
}

/**
 * Tells the way of the vehicle from fixes that say they are good and lie in another town: reflections, what a receiver
 * remembers from yesterday, or nonsense.
 */
export class JumpFilter {
  private trusted?: Run;
  private doubted?: Run;

  /** @param now by `elapsedTime` */
  take(position: GeoPosition, now: number): Step {
    const { trusted, doubted } = this;
    const run: Run = { position, end: now, age: 0 };
    if (!trusted) {
      this.trusted = run;
      return Step.Anew;
    }
    // With time a vehicle can get everywhere: that alone does not make a jump true.
    const isBack = !doubted || distanceOf(trusted, position) <= distanceOf(doubted, position);
    if (isBack && canReach(trusted, position, now)) {
      if (now - trusted.end <= GAP) run.age = trusted.age + now - trusted.end;
      this.trusted = run;
      this.doubted = undefined;
      return Step.Follows;
    }
    // What comes again after a silence has not been told in between.
    if (doubted && canReach(doubted, position, now)) run.age = doubted.age + Math.min(now - doubted.end, GAP);
    // Whatever was told for longer is right; the first fix of a day is wrong more often than the second.
    const isBelieved = run.age > Math.min(ENOUGH, trusted.age);
    this.doubted = isBelieved ? undefined : run;
    if (!isBelieved) return Step.Jump;
    this.trusted = run;
    return Step.Anew;
  }

  /** Whether nothing has contradicted the last position that was no jump, for long enough. */
  isSure(now: number): boolean {
    const { trusted, doubted } = this;
    const isDoubted = !!doubted && now - doubted.end < GAP;
    return !!trusted && !isDoubted && trusted.age + now - trusted.end >= GAP;
  }
}
