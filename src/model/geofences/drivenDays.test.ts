// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { distanceBetween, type Point } from '../../../platform/testing/drive';
import { createRandom } from '../../core/testing/random';
import { DrivenDay, moved, RADIUS, type Stop } from './testing/drivenDay';

const MINUTE = 60_000;
/**
 * Milliseconds by which the app may notice an arrival or departure too late, because it may doubt a position, and
 * checks the geofences only at intervals.
 */
const DOUBT = MINUTE;
/**
 * The same as `DOUBT` after a drive without positions. It is longer, because the pauses after earlier departures begin
 * only then.
 */
const DOUBT_AFTER_GAP = 2 * MINUTE;
/** How long a vehicle must stand before the mode "stop" detects an arrival, in milliseconds, with some reserve. */
const HALT = 2.5 * MINUTE;
/** The number of positions that the app needs to detect a visit in a hall. */
const ENOUGH = 5;

beforeEach(() => {
  vi.useFakeTimers({
    now: Date.UTC(2027, 0, 4, 7),
    toFake: ['Date', 'performance', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
  });
  return () => vi.useRealTimers();
});

const onRoad = (from: Point, to: Point, part: number): Point => ({
  latitude: from.latitude + (to.latitude - from.latitude) * part,
  longitude: from.longitude + (to.longitude - from.longitude) * part,
});

/** Returns the distance between a place and a straight road. */
function distanceFrom(place: Point, from: Point, to: Point): number {
  const parts = Array.from({ length: 101 }, (_, step) => step / 100);
  return Math.min(...parts.map((part) => distanceBetween(place, onRoad(from, to, part))));
}

/** Returns random places that the vehicle does not pass on its way to others. */
function findPlaces(start: Point, count: number, random: () => number): Point[] {
  const places = [start];
  while (places.length <= count) {
    const last = places.at(-1)!;
    const next = moved(last, 3000 + 4000 * random(), 7 * random());
    const isFree = places.every((place, at) => {
      const isAway = place === last || distanceFrom(place, last, next) > 2000;
      return isAway && (at === 0 || distanceFrom(next, places[at - 1]!, place) > 2000);
    });
    if (isFree) places.push(next);
  }
  return places;
}

const kinds = ['plain', 'hall', 'scales', 'opened there', 'closed there', 'by hand', 'ramp'] as const;

/** Kinds of stops that the vehicle may reach while the app gets no positions. */
const open: readonly unknown[] = ['plain', 'by hand'];

/** The real visit of a place, with the range of times that each status may have. */
interface Visit {
  kind: (typeof kinds)[number];
  stops: Stop[];
  arrival?: [from: number, to: number];
  departure?: [from: number, to: number];
  fixes: number;
}

/** Drives a random day. Returns a description of all faults, if there are any. */
async function driveDay(seed: number, mode: string): Promise<string | undefined> {
  const random = createRandom(seed);
  const between = (least: number, most: number) => least + random() * (most - least);
  const happens = (chance: number) => random() < chance;
  const places = findPlaces({ latitude: 51.3, longitude: 9.5 }, 5, random);
  const geoFencing = {
    mode,
    numberOfIntervalsForDetection: Math.ceil(between(0, 3)),
    tourGeofence: {
      departureDelayMode: ['off', 'speed', 'stop'][Math.floor(between(0, 3))],
      arrivalPauseTime: happens(0.3) ? 30 : 0,
      leavePauseTime: happens(0.3) ? 30 : 0,
    },
  };
  const day = new DrivenDay(geoFencing, places[0]!, random);
  const { vehicle } = day;
  const visits = places.slice(1, -1).map((place, at): Visit => {
    const stops = ['a', 'b'].slice(0, happens(0.5) ? 2 : 1).map((letter): Stop => {
      const id = `S${at + 1}${letter}`;
      return { id, group: `G${id}`, place, orderState: 0, arrivals: [], departures: [] };
    });
    day.stops.push(...stops);
    return { kind: kinds[Math.floor(random() * kinds.length)]!, stops, fixes: 0 };
  });
  const log = [`Seed ${seed}, ${JSON.stringify(geoFencing)}`];
  const note = (text: string) => log.push(`${new Date().toISOString().slice(11, 19)} ${text}`);
  await day.start();
  /** Whether the app gets no positions until the next stop, for example because another app is in front. */
  let isBlind = false;

  for (const [at, visit] of visits.entries()) {
    const { stops } = visit;
    const [place, next] = [places[at + 1]!, places[at + 2]!];
    const from = vehicle.place;
    const before = (metres: number) => onRoad(place, from, metres / distanceBetween(place, from));
    const behind = (metres: number) => onRoad(place, next, metres / distanceBetween(place, next));
    // The way from the ramp leads past the address, so the app would rightly detect a visit there.
    if (distanceFrom(place, before(600), next) < 2 * RADIUS && visit.kind === 'ramp') visit.kind = 'plain';
    const { kind } = visit;
    let wasThere = false;
    let unknown: [from: number, to: number] | undefined;
    const doubt = isBlind ? DOUBT_AFTER_GAP : DOUBT;
    const watch = () => {
      const now = Date.now();
      const isThere = distanceBetween(place, vehicle.place) < RADIUS;
      if (isThere !== wasThere) {
        note(isThere ? 'arrives' : 'leaves');
        unknown = [isThere && !isBlind ? Math.min(now, day.lastFix) : now, Number.POSITIVE_INFINITY];
        if (isThere) visit.arrival ??= unknown;
        else visit.departure = unknown;
      }
      wasThere = isThere;
      if (!day.isRunning || day.lastFix !== now) return;
      if (isThere) visit.fixes++;
      if (unknown) unknown[1] = now + doubt;
      unknown = undefined;
    };
    const go = (to: Point, speed: number) => day.drive({ to, speed }, watch);
    const wait = (least: number, most: number) =>
      day.drive({ seconds: Math.round(between(least, most)) }, watch);
    const end = () => {
      note('the app ends');
      day.end();
    };
    const restart = async (most: number) => {
      if (day.isRunning) end();
      await wait(0, most);
      await day.start();
      note('the app starts');
    };
    const work = (isOpen: boolean) => {
      for (const { id } of stops)
        if (isOpen) day.open.add(id);
        else day.open.delete(id);
    };

    note(`to ${stops.map(({ id }) => id)}: ${kind}`);
    await go(onRoad(from, place, between(0.1, 0.3)), between(50, 90));
    if (!isBlind && happens(0.3)) await restart(30);
    if (happens(0.3)) await wait(10, 300);
    day.hasReception = !isBlind && happens(0.7);
    await go(onRoad(from, place, between(0.4, 0.6)), between(50, 90));
    day.hasReception = !isBlind;
    if (happens(0.3)) day.plan();
    await go(before(600), between(40, 70));
    if (kind === 'opened there') end();
    if (kind === 'by hand') day.report(stops[0]!.id, 1050, Number.NaN);
    if (happens(0.3)) day.lock(between(5, 600));
    if (kind === 'ramp') {
      await go(before(300), between(10, 40));
      for (const { id } of stops) day.report(id, 1050, Number.NaN);
      await wait(200, 1200);
      if (happens(0.5)) await restart(100);
      await wait(100, 1200);
      await go(before(600), 30);
      await go(onRoad(before(600), next, 0.3), 50);
      continue;
    }
    const edge = between(30, 110);
    await go(before(edge), between(20, 40));
    day.hasReception = !isBlind && kind !== 'hall';
    await go(place, between(8, 25));
    if (isBlind) await wait(0, 60);
    isBlind = day.isAsleep = false;
    day.hasReception = kind !== 'hall';
    if (kind === 'scales') work(true);
    await wait(180, 900);
    if (open.includes(kind) && happens(0.4)) {
      if (happens(0.3)) end();
      note('the plan of the first stop changes');
      stops.push(day.renew(stops[0]!));
    }
    if (kind === 'opened there' || !day.isRunning || happens(0.5)) await restart(300);
    if (happens(0.2)) day.plan();
    await wait(180, 900);
    if (kind === 'scales') {
      await go(behind(between(400, 1500)), 40);
      await wait(60, 600);
      if (happens(0.3)) await restart(60);
      await go(place, 40);
      await wait(10, 600);
      work(false);
      await wait(180, 600);
    }
    if (kind === 'by hand' && !stops[0]!.isReplaced) day.report(stops[0]!.id, 1100, Number.NaN);
    if (kind === 'closed there') end();
    isBlind = (kind === 'hall' || open.includes(kind)) && open.includes(visits[at + 1]?.kind) && happens(0.5);
    if (isBlind) {
      note('the app gets no positions until the next stop');
      day.hasReception = false;
      day.isAsleep = happens(0.5);
      // The gap must be long: otherwise the vehicle may have driven all the time, and no halt is detected.
      if (kind === 'hall' || happens(0.5)) await wait(4000, 40_000);
    }
    await go(behind(edge), between(8, 25));
    day.hasReception = !isBlind;
    await go(behind(600), between(15, 40));
    if (kind === 'closed there') await restart(100);
  }
  await day.drive({ to: places.at(-1)!, speed: 60 }, () => undefined);
  day.end();

  const judge = (times: number[], [from, to]: [number, number] = [0, 0]) =>
    times
      .map((time) => {
        if (Number.isNaN(time)) return 'by hand';
        if (time < from - 10_000) return 'early';
        return time > to + (mode === 'stop' ? HALT : 0) ? 'late' : 'right';
      })
      .join();
  const wrong = visits.flatMap(({ kind, stops, arrival, departure, fixes }) =>
    stops.flatMap(({ id, isReplaced, arrivals, departures }, index) => {
      const isByHand = kind === 'ramp' || (kind === 'by hand' && index === 0);
      const expected = [
        isByHand ? 'by hand' : 'right',
        kind === 'ramp' || isReplaced ? '' : isByHand ? 'by hand' : 'right',
      ];
      const found = [judge(arrivals, arrival), judge(departures, departure)];
      // If the statuses of a replaced stop had to wait for a screen, they are reported for its new version instead.
      if (isReplaced && found.join('') === '') return [];
      if (found.join(';') === expected.join(';') || (kind === 'hall' && fixes < ENOUGH)) return [];
      const show = (time: number) =>
        Number.isNaN(time) ? 'by hand' : new Date(time).toISOString().slice(11, 19);
      return `${id}: arrival ${found[0]} (${arrivals.map(show)}), departure ${found[1]} (${departures.map(show)})`;
    }),
  );
  return wrong.length > 0 ? [...log, ...wrong].join('\n') : undefined;
}

/** `SEEDS="1000 500" npx vitest run …` drives 500 other days. */
const [first, count] = (process.env.SEEDS ?? '0 12').split(' ').map(Number) as [number, number];

test.each(['periodical', 'stop'])(
  'each visit of a stop is reported with one arrival and one departure (mode "%s")',
  async (mode) => {
    const faults: string[] = [];
    for (let seed = first; seed < first + count; seed++) {
      const fault = await driveDay(seed, mode);
      if (fault) faults.push(fault);
    }
    expect(faults.length, faults.slice(0, 3).join('\n\n')).toBe(0);
  },
  120_000 + 5000 * count,
);
