import type { PluginFactory } from '../bridge';
import type { LocationFix, LocationState } from '../plugins';

export interface Point {
  latitude: number;
  longitude: number;
}

/** A part of a drive: the way to a point, or a stop. */
export type Leg =
  | {
      to: Point;
      /** In km/h. */
      speed: number;
      /** Whether there is no signal from the satellites. */
      isTunnel?: boolean;
    }
  | { seconds: number };

const METRES_PER_DEGREE = 111_320;
/** The largest error of a position, in metres. */
const NOISE = 10;

const toRadians = (degrees: number) => (degrees * Math.PI) / 180;

/** Returns the distance in metres, which is exact enough within a region. */
export function distanceBetween(a: Point, b: Point): number {
  const scale = Math.cos(toRadians((a.latitude + b.latitude) / 2));
  const [north, east] = [b.latitude - a.latitude, (b.longitude - a.longitude) * scale];
  return Math.hypot(north, east) * METRES_PER_DEGREE;
}

/**
 * Simulates a vehicle on the road. Its plugin "Location" reports the position every second, with an error of a few
 * metres. The plugin can be passed to the next platform when the app is restarted, while the vehicle drives on.
 */
export class ScriptedDrive {
  private emit?: (eventName: string, record: unknown) => void;
  private isWatched = false;
  private random = 1;

  /** Changes a position before the app gets it. If it returns undefined, the app does not get the position. */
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

  /** Drives one part of the way. Each step of the generator is a second. */
  *advance(leg: Leg): Generator<void> {
    if ('seconds' in leg) {
      for (let second = 0; second < leg.seconds; second++) yield this.emitPosition(0);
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
      yield isTunnel ? undefined : this.emitPosition(speed / 3.6);
    }
  }

  private emitPosition(speed: number): void {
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

  /** Returns the error of a position in metres. The errors are the same in every drive. */
  private makeNoise(): number {
    this.random = (this.random * 48_271) % 2_147_483_647;
    return ((this.random / 2_147_483_647) * 2 - 1) * (NOISE / Math.SQRT2);
  }
}
