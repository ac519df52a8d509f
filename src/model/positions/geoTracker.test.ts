/*
 * Checks at which places and times the tracker makes track points, and which halts it recognises.
 * `createDrive` simulates a vehicle near 0/0 that moves in steps of one second, and keeps clock
 * and place across the calls of a test. The tracker gets the time with every call, so no timers
 * are needed. Expected points carry the time of their position, which can be earlier than the
 * moment at which the tracker reported them.
 */
import { expect, test } from 'vitest';
import { GeoPosition } from '../data/geoPosition';
import { defaultTrackerParams, GeoTracker, type TrackerParameters, TrackPointReason } from './geoTracker';

const START = 1_800_000_000;
/**
 * Used for both axes, because near the equator a degree of longitude is about as long as one of
 * latitude.
 */
const METRES_PER_DEGREE = 111_320;

/**
 * Drives a vehicle that sends one fix each second, and notes its track points: [reason, second, metres north, metres
 * east].
 */
function createDrive(parameters: Partial<TrackerParameters> = {}) {
  let second = 0;
  let north = 0;
  let east = 0;
  const points: [TrackPointReason, number, number, number][] = [];
  const tracker = new GeoTracker({ ...defaultTrackerParams, ...parameters }, (_now, reason, valid, point) => {
    expect(valid).toBe(true);
    // Takes the time of the point itself, not `_now`, so that points dated back can be recognised.
    const { latitude, longitude, datetimeScalar } = point.coord;
    const metres = [latitude * METRES_PER_DEGREE, longitude * METRES_PER_DEGREE].map(Math.round);
    points.push([reason, datetimeScalar - START, metres[0], metres[1]]);
  });
  const drive = (seconds: number, speed: number, heading: number | ((step: number) => number) = 0) => {
    for (let step = 0; step < seconds; step++) {
      const radians = ((typeof heading === 'number' ? heading : heading(step)) * Math.PI) / 180;
      // Moves before the fix is sent: at 36 km/h, the first fix is already 10 metres further.
      // Heading 0 is north, 90 is east.
      north += (speed / 3.6) * Math.cos(radians);
      east += (speed / 3.6) * Math.sin(radians);
      const position = new GeoPosition();
      // The heading is not part of the fix. A turn shows only in the coordinates.
      Object.assign(position.coord, {
        latitude: north / METRES_PER_DEGREE,
        longitude: east / METRES_PER_DEGREE,
        speed,
        datetimeScalar: START + second,
      });
      position.quality.typeOfFix = 1;
      tracker.takeNewPosition((START + second) * 1000, position);
      // Afterwards, `second` is the time of the next fix: after 60 seconds from the beginning, the
      // last fix has second 59.
      second++;
    }
  };
  /** Lets time pass without a fix. Meanwhile, the vehicle drives this many metres. */
  const hide = (seconds: number, metres = 0) => {
    second += seconds;
    north += metres;
  };
  const force = () => tracker.forceTrackPoint((START + second) * 1000, TrackPointReason.Forced);
  const checkSilence = () => tracker.checkSilence((START + second) * 1000);
  const getLastHalt = () => tracker.getLastHalt((START + second) * 1000);
  return {
    drive,
    hide,
    force,
    checkSilence,
    getLastHalt,
    points,
    reasons: () => points.map(([reason]) => reason),
  };
}

const { First, Started, Distance, Direction, LeftCorridor, Stopped, MaxDistance, Forced } = TrackPointReason;

test('a vehicle that stood starts at the place and time at which it was last seen standing', () => {
  const { drive, points } = createDrive();
  drive(10, 0);
  drive(5, 36);
  expect(points).toEqual([[First, 0, 0, 0]]);
  // The sixth moving fix, at second 15, confirms the start. The point is dated back to second 9,
  // the last fix at standstill.
  drive(1, 36);
  expect(points[1]).toEqual([Started, 9, 0, 0]);
});

test('only a long halt is a stop, which is reported with the time at which it began', () => {
  const { drive, points, reasons } = createDrive();
  drive(5, 0);
  drive(60, 50);
  drive(100, 0);
  drive(30, 50);
  expect(reasons()).not.toContain(Stopped);
  const haltedAt = 5 + 60 + 100 + 30;
  // The fixes run from second 195 to 314, so the halt has lasted only 119 seconds. The next two
  // fixes make it a stop.
  drive(120, 0);
  expect(reasons()).not.toContain(Stopped);
  drive(2, 0);
  expect(points.at(-1)?.slice(0, 2)).toEqual([Stopped, haltedAt]);
});

test('a time without positions is a stop in a hall, but not in a tunnel', () => {
  const { drive, hide, points } = createDrive();
  drive(60, 50);
  // 4000 metres in 300 seconds are 48 km/h, so the vehicle has driven on. The 100 metres in an
  // hour below mean that it stood.
  hide(300, 4000);
  drive(60, 50);
  hide(3600, 100);
  drive(10, 50);
  const changes = points.filter(([reason]) => [Started, Stopped].includes(reason));
  // The second of the last fix before the hall, 419. The new start is noted at the sixth fix after
  // the silence.
  const into = 60 + 300 + 60 - 1;
  expect(changes.map((point) => point.slice(0, 2))).toEqual([
    [Started, 5],
    [Stopped, into],
    [Started, into + 3600 + 6],
  ]);
});

test('a vehicle that was slow at the gate of a hall counts as standing if no positions follow', () => {
  const { drive, hide, checkSilence, points } = createDrive();
  drive(60, 50);
  drive(3, 10);
  hide(100);
  // Without fixes, only this call lets the tracker notice the time. The last fix was at second 62:
  // 101 seconds of silence are too few, 131 are enough.
  checkSilence();
  expect(points.at(-1)?.[0]).not.toBe(Stopped);
  hide(30);
  checkSilence();
  expect(points.at(-1)?.slice(0, 2)).toEqual([Stopped, 62]);
});

// After a standstill, 290 metres still count as the same place, but 400 do not. After a slow entry
// more is allowed, but less after a longer silence: 1500 metres pass after 3500 seconds, while
// 1100 fail after 3700.
test.each([
  { speed: 0, seconds: 600, metres: 400, isThere: false },
  { speed: 0, seconds: 36_000, metres: 290, isThere: true },
  { speed: 20, seconds: 3500, metres: 1500, isThere: true },
  { speed: 20, seconds: 36_000, metres: 900, isThere: true },
  { speed: 20, seconds: 3700, metres: 1100, isThere: false },
  { speed: 20, seconds: 600, metres: 5000, isThere: false },
])('a halt of $seconds s counts after $metres m if it can be the same place ($speed km/h)', (gap) => {
  const { drive, hide, checkSilence, getLastHalt } = createDrive();
  drive(60, 50);
  drive(gap.speed ? 3 : 150, gap.speed);
  // A standstill begins with its first fix, at second 60. A slow vehicle counts as standing from
  // its last fix, at second 62.
  const since = START + (gap.speed ? 62 : 60);
  hide(200);
  checkSilence();
  hide(gap.seconds - 200, gap.metres);
  drive(1, 20);
  // The first fix of the standstill that follows. A new halt begins here if the old one does not
  // continue.
  const end = START + 60 + (gap.speed ? 3 : 150) + gap.seconds + 1;
  expect(getLastHalt()?.since).toBe(gap.isThere ? since : undefined);
  drive(130, 0);
  expect(getLastHalt()).toEqual({ since: gap.isThere ? since : end, isOver: false });
});

test('a turn makes a point at the corner, a straight road none before the longest distance', () => {
  const { drive, points, reasons } = createDrive();
  drive(5, 0);
  drive(60, 72);
  drive(30, 72, 90);
  const corner = points.find(([reason]) => reason === Direction);
  // The point lies at the last fix before the turn: 60 seconds at 20 m/s are 1200 metres.
  expect(corner).toEqual([Direction, 64, 1200, 0]);
  const before = points.length;
  // The vehicle is now 9800 metres past the corner. The next 30 seconds bring it to 10,400, beyond
  // the longest distance.
  drive(460, 72, 90);
  expect(points).toHaveLength(before);
  drive(30, 72, 90);
  expect(reasons().at(-1)).toBe(MaxDistance);
});

test('a long bend makes only a few points', () => {
  const { drive, reasons } = createDrive();
  drive(5, 0);
  drive(20, 72);
  // Half a degree per second gives almost a quarter circle over 3600 metres.
  drive(180, 72, (step) => step / 2);
  const bends = reasons().filter((reason) => reason === LeftCorridor || reason === Direction).length;
  expect(bends).toBeGreaterThanOrEqual(2);
  expect(bends).toBeLessThanOrEqual(8);
});

test('without tests of direction and corridor only start, stop and distance make points', () => {
  const { drive, reasons } = createDrive({
    paramTrackMaxAngleDeviation: 0,
    paramTrackMaxShortRangeTrackDeviation: 0,
  });
  drive(5, 0);
  drive(300, 72, (step) => step * 3);
  drive(130, 0);
  expect(reasons().every((reason) => [First, Started, Distance, MaxDistance, Stopped].includes(reason))).toBe(
    true,
  );
});

test('a forced point is made once for each fix, and at the last point if the vehicle has hardly moved', () => {
  const { drive, force, points } = createDrive();
  // There is no fix yet, so there is nothing to make a point of.
  force();
  expect(points).toEqual([]);
  drive(3, 10);
  force();
  force();
  // The point has the time of the last fix, second 2, but the place of the first point at 3
  // metres, although the vehicle is at 8. The second call adds nothing, because no new fix came.
  expect(points.slice(1)).toEqual([[Forced, 2, 3, 0]]);
});
