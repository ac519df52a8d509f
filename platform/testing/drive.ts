import type { PluginFactory } from '../bridge';
import type { LocationFix, LocationState } from '../plugins';

export interface Point {
  latitude: number;
  longitude: number;
}

/** One part of a day on the road. */
export type Leg =
  | { to: Point /** In km/h. */; speed: number /** Nobody sees the satellites there. */; isTunnel?: boolean }
  | { seconds: number };

const METRES_PER_DEGREE = 111_320;
/** In metres. */
const NOISE = 10;

const toRadians = (degrees: number) => (degrees * Math.PI) / 180;

/** In metres, exact enough for a region. */
export function distanceBetween(a: Point, b: Point): number {
  const scale = Math.cos(toRadians((a.latitude + b.latitude) / 2));
  const [north, east] = [b.latitude - a.latitude, (b.longitude - a.longitude) * scale];
  return Math.hypot(north, east) * METRES_PER_DEGREE;
}

/**
 * A vehicle that drives by a script, one second with each call of `advance`. Its plugin "Location" tells every second
 * where it is, a few metres beside the truth. It can be given to several platforms in turn: the vehicle drives on while
 * the app starts again.
 */
export class ScriptedDrive {
  private emit?: (eventName: string, record: unknown) => void;
  private isWatched = false;
  private random = 1;

  /** What the receiver makes of a fix; without an answer it says nothing. */
  receive: (fix: LocationFix) => LocationFix | undefined = (fix) => fix;

  constructor(public place: Point) {}

  readonly plugin: PluginFactory = (emit) => {
    this.emit = emit;
    this.isWatched = false;
    const state = (activityState: string): LocationState => ({
      providerState: 'available',
      enabledState: 'enabled',
      activityState,
      timeToFirstFix: 0,
    });
    return {
      getState: () => state(this.isWatched ? 'started' : 'stopped'),
      start: () => {
        this.isWatched = true;
        emit('state', state('started'));
      },
      stop: () => {
        this.isWatched = false;
        emit('state', state('stopped'));
      },
    };
  };

  /** Takes so many steps as there are seconds in the leg. */
  *advance(leg: Leg): Generator<void> {
    if ('seconds' in leg) {
      for (let second = 0; second < leg.seconds; second++) yield this.tell(0);
      return;
    }
    const { to, speed, isTunnel } = leg;
    const from = this.place;
    const seconds = Math.ceil(distanceBetween(from, to) / (speed / 3.6));
    for (let second = 1; second <= seconds; second++) {
      const part = second / seconds;
      this.place = {
        latitude: from.latitude + (to.latitude - from.latitude) * part,
        longitude: from.longitude + (to.longitude - from.longitude) * part,
      };
      yield isTunnel ? undefined : this.tell(speed / 3.6);
    }
  }

  private tell(speed: number): void {
    if (!this.isWatched) return;
    const { latitude, longitude } = this.place;
    const scale = METRES_PER_DEGREE * Math.cos(toRadians(latitude));
    const fix: LocationFix = {
      systemTime: Date.now(),
      time: Date.now(),
      live: true,
      latitude: latitude + this.makeNoise() / METRES_PER_DEGREE,
      longitude: longitude + this.makeNoise() / scale,
      accuracy: NOISE,
      speed,
    };
    const received = this.receive(fix);
    if (received) this.emit?.('location', received);
  }

  /** Each drive is the same one. */
  private makeNoise(): number {
    this.random = (this.random * 48_271) % 2_147_483_647;
    return ((this.random / 2_147_483_647) * 2 - 1) * (NOISE / Math.SQRT2);
  }
}
