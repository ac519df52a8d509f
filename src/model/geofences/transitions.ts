import { type DateTime, moment } from '../../core/date';
import { deepEquals } from '../../core/deepEquals';
import type { geoFencing } from '../../settings/core/geoFencing';
import type { GeoFence } from '../data/geoFence';
import type { GeoPosition } from '../data/geoPosition';
import type { LastHalt } from '../positions/trackRecorder';
import { isInsideOfCircle, isInsideOfPolygon } from '../utils/geoFenceUtils';
import { GeoFenceState, type GeoFenceTableEntry } from './geoFenceEntry';

/** Everything that a check depends on. */
export interface Situation {
  position: GeoPosition;
  /** The time of the position. It may be long past, because a halt can be detected late. */
  now: DateTime;
  settings: typeof geoFencing;
  /** Whether the vehicle has halted at this position. */
  isHalt?: boolean;
  halt: LastHalt | null;
  /**
   * Whether the vehicle is at another stop of the same address, and the settings demand that it reaches such stops one
   * after the other.
   */
  isAddressTaken(entry: GeoFenceTableEntry): boolean;
  /** Whether the driver works on the stops of an entry. */
  isInUse(entry: GeoFenceTableEntry): boolean;
}

export type GeoFenceEvent = 'foundInside' | 'foundOutside' | 'entered' | 'returned' | 'left' | 'released';

/** The new state that a check has found. Without an event, nothing is reported. */
export interface Transition {
  state: GeoFenceState;
  event?: GeoFenceEvent;
  /** The leave type of the geofence by which the app has noticed the departure, such as "EXCEEDING_MAX_SPEED". */
  reason?: string;
}

/** How much the clocks of the satellites and of the device may differ, in milliseconds. */
const CLOCK_DIFFERENCE = 5000;

type Check = (entry: GeoFenceTableEntry, situation: Situation) => Transition | undefined;
type Settings = Situation['settings'];
type Point = GeoFence['geoCoordinateList'][number];

const hasLasted = (periods: number, { numberOfIntervalsForDetection }: Settings): boolean =>
  periods >= (numberOfIntervalsForDetection || 1);

function isWithin({ type, geoCoordinateList, radius }: GeoFence, { coord }: { coord: Point }): boolean {
  const { latitude, longitude } = coord;
  if (type === 'POLYGON') return isInsideOfPolygon(latitude, longitude, geoCoordinateList);
  const [centre] = geoCoordinateList;
  return !!centre && isInsideOfCircle(centre.latitude, centre.longitude, latitude, longitude, radius);
}

/** Whether two geofences are at the same place. The back-end may have moved one of them a little. */
export const isSamePlace = (a: GeoFence, b: GeoFence): boolean =>
  deepEquals(a.geoCoordinateList, b.geoCoordinateList) ||
  a.geoCoordinateList.some((coord) => isWithin(b, { coord })) ||
  b.geoCoordinateList.some((coord) => isWithin(a, { coord }));

/** Counts the position if it is inside the geofence. Returns whether enough positions in a row were inside. */
function confirmsInside(entry: GeoFenceTableEntry, { position, settings, isHalt }: Situation): boolean {
  if (!isWithin(entry.geoFence, position)) {
    entry.numberOfPeriodsInside = 0;
    entry.outsideTime = position.coord.datetime;
    return false;
  }
  // A halt is reported only once, so no further checks can confirm it.
  if (settings.mode === 'stop' || isHalt) return true;
  return hasLasted(++entry.numberOfPeriodsInside, settings);
}

/** Counts the position if it is outside the geofence. Returns whether enough positions in a row were outside. */
function confirmsOutside(entry: GeoFenceTableEntry, { position, settings }: Situation): boolean {
  entry.numberOfPeriodsOutside = isWithin(entry.geoFence, position) ? 0 : entry.numberOfPeriodsOutside + 1;
  return hasLasted(entry.numberOfPeriodsOutside, settings);
}

function confirmsTooFast(entry: GeoFenceTableEntry, { position, settings }: Situation): boolean {
  const isFast = (position.coord.speed ?? 0) > entry.geoFence.leaveMaxSpeed;
  entry.numberOfPeriodsTooFast = isFast ? entry.numberOfPeriodsTooFast + 1 : 0;
  return hasLasted(entry.numberOfPeriodsTooFast, settings);
}

/**
 * For each leave type of a geofence, the test whether the vehicle has left. If several succeed, the last one is logged.
 */
const leaveTests = { LEAVING: confirmsOutside, EXCEEDING_MAX_SPEED: confirmsTooFast };

function findLeaveReason(entry: GeoFenceTableEntry, situation: Situation): string | undefined {
  const listed = Object.entries(leaveTests).filter(([type]) => entry.geoFence.leaveTypeList.includes(type));
  // All tests have to run, because each of them counts the position.
  return listed.filter(([, test]) => test(entry, situation)).pop()?.[0];
}

/** Returns the state after the pause that follows an arrival. */
export const afterPause = ({ tourGeofence }: Settings): GeoFenceState =>
  tourGeofence.departureDelayMode === 'off'
    ? GeoFenceState.STATE_INSIDE
    : GeoFenceState.STATE_INSIDE_VEHICLE_STOP;

export const afterArrival = (settings: Settings): GeoFenceState =>
  settings.tourGeofence.arrivalPauseTime > 0 ? GeoFenceState.STATE_INSIDE_PAUSE : afterPause(settings);

/** Returns the time of the last halt, if it began after the given time. */
const haltedSince = (time: DateTime, { halt }: Situation): DateTime | undefined =>
  halt?.time.isAfter(moment(time).subtract(CLOCK_DIFFERENCE)) ? halt.time : undefined;

/**
 * Whether the vehicle stands, or has halted since the given time. A halt in a hall may be detected only when the
 * vehicle comes out.
 */
const hasHalted = (since: DateTime, situation: Situation): boolean =>
  situation.halt?.isOver === false || !!haltedSince(since, situation);

/** Whether the vehicle is at the stops. In the mode "stop", it must also have halted there. */
function isThere(entry: GeoFenceTableEntry, situation: Situation): boolean {
  const { settings, isHalt } = situation;
  return (
    confirmsInside(entry, situation) &&
    (settings.mode !== 'stop' || !!isHalt || hasHalted(entry.outsideTime, situation))
  );
}

const arrive: Check = (entry, situation) => {
  if (situation.isAddressTaken(entry)) {
    // Halts until now belong to the other stop, so they are ignored here.
    entry.outsideTime = situation.now;
    return undefined;
  }
  if (!isThere(entry, situation)) return undefined;
  entry.enterTime = haltedSince(entry.outsideTime, situation) ?? situation.now;
  return { state: afterArrival(situation.settings), event: 'entered' };
};

/**
 * Checks of places that the vehicle enters and leaves repeatedly. The first check only finds out whether the vehicle is
 * already inside.
 */
const placeChecks = (init: GeoFenceState, inside: GeoFenceState, outside: GeoFenceState) => ({
  [init]: ({ geoFence }: GeoFenceTableEntry, { position }: Situation): Transition =>
    isWithin(geoFence, position)
      ? { state: inside, event: 'foundInside' }
      : { state: outside, event: 'foundOutside' },
  [inside]: (entry: GeoFenceTableEntry, situation: Situation): Transition | undefined =>
    confirmsOutside(entry, situation) ? { state: outside, event: 'left' } : undefined,
  [outside]: (entry: GeoFenceTableEntry, situation: Situation): Transition | undefined =>
    confirmsInside(entry, situation) ? { state: inside, event: 'entered' } : undefined,
});

const checks: { [State in GeoFenceState]?: Check } = {
  [GeoFenceState.STATE_OUTSIDE_START]: arrive,
  [GeoFenceState.STATE_INSIDE_VEHICLE_STOP]: (entry, situation) => {
    const { departureDelayMode, departureDelaySpeedThreshold } = situation.settings.tourGeofence;
    const isSlow = (situation.position.coord.speed ?? 0) < departureDelaySpeedThreshold;
    const isOver =
      (departureDelayMode === 'speed' && isSlow) ||
      hasHalted(entry.enterTime ?? entry.outsideTime, situation);
    return isOver ? { state: GeoFenceState.STATE_INSIDE } : undefined;
  },
  [GeoFenceState.STATE_INSIDE]: (entry, situation) => {
    // If the driver has reported the arrival before the vehicle was there, the time of the arrival is still missing.
    if (!entry.enterTime && isWithin(entry.geoFence, situation.position)) entry.enterTime = situation.now;
    if (!entry.enterTime || entry.orderState < situation.settings.tourGeofence.departureMinOrderState)
      return undefined;
    const reason = findLeaveReason(entry, situation);
    if (!reason) return undefined;
    entry.leaveTime = situation.now;
    const state = situation.isInUse(entry)
      ? GeoFenceState.STATE_OUTSIDE_DELAYED
      : GeoFenceState.STATE_OUTSIDE_END;
    return { state, event: 'left', reason };
  },
  [GeoFenceState.STATE_OUTSIDE_DELAYED]: (entry, situation) => {
    // If the vehicle comes back, for example from the scales, the visit continues.
    if (isThere(entry, situation)) return { state: GeoFenceState.STATE_INSIDE, event: 'returned' };
    const isBack = isWithin(entry.geoFence, situation.position);
    return isBack || situation.isInUse(entry)
      ? undefined
      : { state: GeoFenceState.STATE_OUTSIDE_END, event: 'released' };
  },
  ...placeChecks(
    GeoFenceState.STATE_INIT_STOP,
    GeoFenceState.STATE_INSIDE_STOP,
    GeoFenceState.STATE_OUTSIDE_STOP,
  ),
  ...placeChecks(
    GeoFenceState.STATE_INIT_DEPOT,
    GeoFenceState.STATE_INSIDE_DEPOT,
    GeoFenceState.STATE_OUTSIDE_DEPOT,
  ),
  ...placeChecks(
    GeoFenceState.STATE_INIT_VEHICLE,
    GeoFenceState.STATE_INSIDE_VEHICLE,
    GeoFenceState.STATE_OUTSIDE_VEHICLE,
  ),
};

/** Returns what a position changes. It does not set the state of the entry, but updates its counters and times. */
export const checkGeoFence: Check = (entry, situation) => checks[entry.state]?.(entry, situation);

/**
 * Whether the vehicle is still inside a geofence that it has entered. Also works in states that are not checked for a
 * departure.
 */
export function isStillAround(
  entry: GeoFenceTableEntry,
  position: GeoPosition | undefined,
  settings: Settings,
): boolean {
  if (position)
    entry.numberOfPeriodsAway = isWithin(entry.geoFence, position) ? 0 : entry.numberOfPeriodsAway + 1;
  return !hasLasted(entry.numberOfPeriodsAway, settings);
}
