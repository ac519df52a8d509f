// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import type { DateTime } from '../../core/date';
import type { GeoFence } from '../data/geoFence';
import type { Transaction } from '../data/task/transaction';
import { UpdateLockType } from '../tourData/updateLocks';
import { isInsideOfCircle, isInsideOfPolygon } from '../utils/geoFenceUtils';
import { GeoFenceState } from './geoFenceEntry';
import { circle, startMonitor } from './testing/startMonitor';

/**
 * Milliseconds by which `check` moves the clock. Tests that count checks rely on one check per
 * step.
 */
const PERIOD = 5000;

beforeEach(() => {
  // The fake clock also replaces `Date`, so the tests can compare times to the millisecond.
  vi.useFakeTimers();
  // Vitest runs the returned function after each test, so no fake timer reaches the next one.
  return () => vi.useRealTimers();
});

/** Starts the monitor with one stop, at the start of the road. */
function startAtStop(
  tourGeofence: object = {},
  geoFencing: object = {},
  geoFence: Partial<GeoFence> = {},
  visits = '{}',
) {
  const started = startMonitor({ tourGeofence, ...geoFencing });
  // Must be set before the first `rebuild`, so that visits from an earlier run are there when the
  // entry is made.
  started.monitor._visits = JSON.parse(visits);
  // Imitates an update of the tour: what is added between `prepareUpdate` and `finishUpdate` is
  // the new plan.
  const rebuild = (orderState = 0, ids = ['S1']) => {
    started.monitor.prepareUpdate();
    started.monitor.addGeoFence('tour', ids, [], circle(0, geoFence), 'A', orderState);
    started.monitor.finishUpdate();
  };
  rebuild();
  // The position is set before the clock moves, so the check at the end of the step sees the new
  // place. Null stands for no position. The result holds what was reported since reports were last
  // taken.
  const check = (metres: number | null, speed?: number) => {
    started.drive(metres, speed);
    vi.advanceTimersByTime(PERIOD);
    return started.takeReports();
  };
  // `getState` looks into the table at each call, because an update may have changed the first
  // entry.
  return { ...started, rebuild, check, getState: () => started.monitor._geoFenceTable[0]?.state };
}

test('a point at the edge of a circle is outside, and corners may be listed in either direction', () => {
  // Converts metres to degrees of latitude, at about 111,320 metres per degree.
  const north = (metres: number) => metres / 111_320;
  expect(isInsideOfCircle(0, 0, north(99.9), 0, 100)).toBe(true);
  expect(isInsideOfCircle(0, 0, north(100), 0, 100)).toBe(false);
  // A square with a notch cut into it from the top down to (1, 1). At longitude 1 the shape
  // therefore reaches only from latitude 0 to 1: 0.5 is inside, while 1.5 is outside although it
  // lies between the outer corners.
  const corners = [
    [0, 0],
    [0, 2],
    [2, 2],
    [1, 1],
    [2, 0],
  ].map(([latitude, longitude]) => ({ latitude, longitude }));
  for (const list of [corners, corners.slice().reverse()]) {
    expect(isInsideOfPolygon(0.5, 1, list)).toBe(true);
    expect(isInsideOfPolygon(1.5, 1, list), 'in the notch').toBe(false);
    expect(isInsideOfPolygon(0.5, 2.1, list)).toBe(false);
  }
  // A polygon without corners contains nothing, and the function must not fail on it.
  expect(isInsideOfPolygon(0, 0, [])).toBe(false);
});

test('the arrival at a stop and the departure are reported once, whatever the driver does there', () => {
  const { check, model, rebuild } = startAtStop({
    enterGeofenceActivity: 'ENT',
    leaveGeofenceActivity: 'LEA',
  });
  expect(check(null)).toEqual([]);
  expect(check(500)).toEqual([]);
  expect(check(50)).toEqual(['ENT', { ANKG: ['S1'] }]);
  expect(model.getInsideTourGeofence()).toBe(true);
  // The update comes while the vehicle is at the stop. It must neither clear the flag nor lead to
  // a second arrival.
  rebuild(1050);
  expect(model.getInsideTourGeofence(), 'after an update of the tour').toBe(true);
  expect(check(50)).toEqual([]);
  expect(check(150)).toEqual(['LEA', { ABFG: ['S1'] }]);
  expect(model.getInsideTourGeofence()).toBe(false);
  // The stop has ended with its departure, so coming back does not start another visit.
  expect(check(50)).toEqual([]);
});

test.each([
  ['off', () => undefined, GeoFenceState.STATE_INSIDE],
  ['speed', (at: ReturnType<typeof startAtStop>) => at.check(0, 9), GeoFenceState.STATE_INSIDE_VEHICLE_STOP],
  ['stop', (at: ReturnType<typeof startAtStop>) => at.stop(), GeoFenceState.STATE_INSIDE_VEHICLE_STOP],
])(
  'the arrival pause continues after updates, and the departure delay "%s" follows it',
  (mode, end, state) => {
    // The pause starts with the check that finds the vehicle inside. The update comes after 15 of
    // its 30 seconds; if it started the pause again, the state would not change after another 15
    // seconds. Then 14,999 ms must still be too short and one more millisecond enough. `end` does
    // what each mode waits for: nothing, a slow check or a halt.
    const at = startAtStop({ arrivalPauseTime: 30, departureDelayMode: mode });
    at.check(0, 30);
    expect(at.getState()).toBe(GeoFenceState.STATE_INSIDE_PAUSE);
    vi.advanceTimersByTime(15_000);
    at.rebuild();
    vi.advanceTimersByTime(14_999);
    expect(at.getState()).toBe(GeoFenceState.STATE_INSIDE_PAUSE);
    vi.advanceTimersByTime(1);
    expect(at.getState()).toBe(state);
    end(at);
    expect(at.getState()).toBe(GeoFenceState.STATE_INSIDE);
    expect(at.check(500)).toEqual([{ ABFG: ['S1'] }]);
  },
);

test('a departure is reported when the driver has finished the stop, with the time at which the vehicle left', () => {
  const { check, model } = startAtStop();
  check(0);
  // As long as this gives true, the driver counts as still working on the stop, which holds the
  // departure back.
  const inUse = vi.spyOn(model, 'checkTransactionsInUse').mockReturnValue(true);
  expect(check(500)).toEqual([]);
  // Read after the step, because the check runs at its end. The report comes two periods later,
  // yet must carry this time.
  const leaveTime = Date.now();
  expect(check(900)).toEqual([]);
  inUse.mockReturnValue(false);
  const [{ statusDateTime, ...status }] = check(900) as [{ statusDateTime: unknown }];
  expect(status).toEqual({ ABFG: ['S1'] });
  expect(Number(statusDateTime)).toBe(leaveTime);
});

test('a vehicle that has only been to the scales has not left the stop', () => {
  const { check, model } = startAtStop({ leaveGeofenceActivity: 'LEA' });
  check(0);
  const inUse = vi.spyOn(model, 'checkTransactionsInUse').mockReturnValue(true);
  // The activity is saved as soon as the vehicle leaves, but the status waits because the stop is
  // in use.
  expect(check(500)).toEqual(['LEA']);
  expect(check(0)).toEqual([]);
  expect(model.getInsideTourGeofence()).toBe(true);
  // The driver finishes while the vehicle is back. The earlier trip must not be reported as the
  // departure now; only the next time it leaves counts.
  inUse.mockReturnValue(false);
  expect(check(0)).toEqual([]);
  expect(check(500)).toEqual(['LEA', { ABFG: ['S1'] }]);
});

test('a status that the driver enters for one stop does not apply to others at the same address', () => {
  const { check, monitor, rebuild } = startAtStop();
  rebuild(0, ['S1', 'S2', 'S3']);
  // S1 gets an arrival from the driver, and S3 is finished outright, so S2 alone still needs an
  // arrival. A status for the whole geofence would have silenced S2 as well.
  monitor.updateGeoFenceState('S1', 1050);
  monitor.updateGeoFenceState('S3', 1100);
  expect(check(0)).toEqual([{ ANKG: ['S2'] }]);
  rebuild(0, ['S4', 'S1', 'S2']);
  expect(check(0), 'S4 was planned since').toEqual([{ ANKG: ['S4'] }]);
  // S2 is finished by hand, so the departure names only the other two stops, though all three
  // share the geofence.
  monitor.updateGeoFenceState('S2', 1100);
  expect(check(500)).toEqual([{ ABFG: ['S1', 'S4'] }]);
  rebuild(0, ['S4', 'S1', 'S5']);
  expect(check(0), 'S5 was planned after that').toEqual([{ ANKG: ['S5'] }]);
});

test('stops of one place stay in one geofence when their statuses differ', () => {
  const { check, monitor, rebuild } = startAtStop({ leaveGeofenceActivity: 'LEA' });
  rebuild(0, ['S1', 'S2']);
  expect(check(0)).toEqual([{ ANKG: ['S1', 'S2'] }]);
  // After the arrival, the same two stops come back in separate calls with different order states.
  // One joint `ABFG` below shows that they still share an entry; its ids follow the order of these
  // calls.
  monitor.prepareUpdate();
  monitor.addGeoFence('tour', ['S2'], [], circle(0), 'A', 1080);
  monitor.addGeoFence('tour', ['S1'], [], circle(0), 'A', 0);
  monitor.finishUpdate();
  expect(check(0)).toEqual([]);
  expect(check(500)).toEqual(['LEA', { ABFG: ['S2', 'S1'] }]);
});

test('a new version of a stop keeps the time of the arrival, unless it is at another place', () => {
  const { check, monitor, takeReports } = startAtStop({ enterGeofenceActivity: 'ENT' });
  // Each version has its own `taskRefId`, while the shared `taskGroupId` ties it to the visit of
  // the one before.
  const plan = (taskRefId: string, metres: number) => {
    const stop = { taskRefId, taskGroupId: 'G1', currentStatus: { orderState: 0 } } as Transaction;
    monitor.prepareUpdate();
    monitor.addGeoFence('tour', [taskRefId], [stop], circle(metres), 'A', 0);
    monitor.finishUpdate();
  };
  plan('S1', 0);
  // The check runs at the end of the next step, hence one period is added.
  const arrival = Date.now() + PERIOD;
  expect(check(0)).toEqual(['ENT', { ANKG: ['S1'] }]);
  vi.advanceTimersByTime(10 * 60_000);
  // The new place is only 20 metres away, so the visit goes on: the new id is reported with the
  // old arrival time, and the activity is not saved again.
  plan('S1@2', 20);
  const [report, ...others] = check(0) as { ANKG: string[]; statusDateTime: DateTime }[];
  expect([report!.ANKG, report!.statusDateTime.valueOf(), others]).toEqual([['S1@2'], arrival, []]);
  // At 5000 metres the old visit no longer applies. The vehicle has to drive there, and that
  // arrival is a new one with its own activity.
  plan('S1@3', 5000);
  expect(check(0)).toEqual([]);
  expect(check(5000)).toEqual(['ENT', { ANKG: ['S1@3'] }]);
  expect(takeReports()).toEqual([]);
});

test('a vehicle that was never seen at a stop cannot leave it, whatever the driver has reported', () => {
  const { check, monitor, rebuild } = startAtStop(
    {},
    {},
    { leaveTypeList: ['LEAVING', 'EXCEEDING_MAX_SPEED'], leaveMaxSpeed: 30 },
  );
  monitor.updateGeoFenceState('S1', 1050);
  // Neither the distance nor a speed of 50, above the limit of 30, may count as leaving while the
  // vehicle was never seen inside.
  expect([check(300), check(300, 50)]).toEqual([[], []]);
  expect([check(0), check(300)], 'the driver has reported the arrival early').toEqual([
    [],
    [{ ABFG: ['S1'] }],
  ]);
  // The order state now comes with the plan instead of from `updateGeoFenceState`, and must not
  // pass for a visit either.
  rebuild(1050, ['S2']);
  expect([check(300), check(300, 50)], 'after a restart').toEqual([[], []]);
});

test('arrivals and departures that wait for a screen or for the next start keep their time', () => {
  const { check, model, stored, monitor } = startAtStop();
  const arrival = Date.now() + PERIOD;
  // Under this lock the reports have to wait, while the checks go on and note the times.
  model.lockUpdates({ type: UpdateLockType.Hard });
  check(0);
  vi.advanceTimersByTime(10 * 60_000);
  const departure = Date.now() + PERIOD;
  check(500);
  vi.advanceTimersByTime(10 * 60_000);
  const expected = [
    { ANKG: ['S1'], statusDateTime: new Date(arrival) },
    { ABFG: ['S1'], statusDateTime: new Date(departure) },
  ];
  // Turns the times into plain dates, so that `toEqual` compares the instants and not the inner
  // fields of two `DateTime` objects.
  const read = (reports: unknown[]) =>
    (reports as { statusDateTime: DateTime }[]).map((status) => ({
      ...status,
      statusDateTime: status.statusDateTime.toDate(),
    }));

  // A second monitor starts with the stored visits of the first, as after a restart. It has to
  // report both statuses with the old times, and only once.
  const next = startAtStop({}, {}, {}, stored.visits);
  expect(read(next.check(900))).toEqual(expected);
  expect(next.check(900)).toEqual([]);
  // Once the driver has finished the stop, its visit is no longer needed and leaves the storage.
  next.monitor.updateGeoFenceState('S1', 1100);
  expect(next.stored.visits).toBe('{}');
  expect(monitor._geoFenceTable).toHaveLength(1);
});

test('an arrival or a departure counts after several checks, even if the vehicle leaves slowly', () => {
  const leaving = { leaveTypeList: ['LEAVING', 'EXCEEDING_MAX_SPEED'], leaveMaxSpeed: 50 };
  const { check } = startAtStop({}, { numberOfIntervalsForDetection: 2 }, leaving);
  // Two checks in a row are needed. The 500 in the middle starts the count again, so the last 0 is
  // only the first of two and the next check brings the arrival. The departure below works the
  // same way; its speed of 20 stays under the limit of 50, so the distance alone must be enough.
  for (const metres of [0, 500, 0]) expect(check(metres)).toEqual([]);
  expect(check(0)).toEqual([{ ANKG: ['S1'] }]);
  for (const metres of [500, 0, 500]) expect(check(metres, 20)).toEqual([]);
  expect(check(500, 20)).toEqual([{ ABFG: ['S1'] }]);
});

test('a vehicle that only passes a stop has not arrived in the mode "stop"', () => {
  const { check, stop, takeReports } = startAtStop({ enterGeofenceActivity: 'ENT' }, { mode: 'stop' });
  // Being inside at speed 50 is not enough in this mode; the halt that follows brings the arrival.
  // It comes without `ENT`, because a halt saves no activity, although one is set.
  expect(check(0, 50)).toEqual([]);
  stop();
  expect(takeReports()).toEqual([{ ANKG: ['S1'] }]);
  stop();
  expect(takeReports()).toEqual([]);
  expect(check(500)).toEqual([{ ABFG: ['S1'] }]);
});

test('an arrival or a departure that the driver has entered is not reported again', () => {
  const { check, monitor, model, rebuild } = startAtStop();
  // The result tells whether the id belongs to a watched stop.
  expect(monitor.updateGeoFenceState('S2', 1050)).toBe(false);
  expect(monitor.updateGeoFenceState('S1', 1050)).toBe(true);
  expect(check(0)).toEqual([]);
  // No status is sent, but the vehicle is still noted as being there.
  expect(model.getInsideTourGeofence()).toBe(true);
  monitor.updateGeoFenceState('S1', 1100);
  expect(model.getInsideTourGeofence(), 'the driver has finished the stop').toBe(false);
  expect(check(500)).toEqual([]);
  rebuild(1100);
  expect(check(0)).toEqual([]);
});

test('stops of one address are reached one after the other, with a pause between them', () => {
  const { check, monitor } = startAtStop({ sequentialProcessingMode: 'on', leavePauseTime: 60 });
  monitor.prepareUpdate();
  // Two calls with one address give two geofences. S1 takes the address first, so S2 stays silent
  // until S1 has been left.
  for (const id of ['S1', 'S2']) monitor.addGeoFence('tour', [id], [], circle(0), 'A', 0);
  monitor.finishUpdate();
  expect(check(0)).toEqual([{ ANKG: ['S1'] }]);
  expect(check(0)).toEqual([]);
  expect(check(500)).toEqual([{ ABFG: ['S1'] }]);
  // The pause starts with the departure. Eleven checks, at 5 to 55 seconds, fall into it; the
  // twelfth comes at 60 seconds and reports S2.
  for (let time = PERIOD; time < 60_000; time += PERIOD) expect(check(0)).toEqual([]);
  expect(check(0)).toEqual([{ ANKG: ['S2'] }]);
});

test('two geofences at one place save the activity of an arrival only once', () => {
  const { check, monitor } = startAtStop({ enterGeofenceActivity: 'ENT', leaveGeofenceActivity: 'LEA' });
  monitor.prepareUpdate();
  // Without sequential processing, both entries change in the same check. Each gives its own
  // status, but the activity belongs to the vehicle and is saved once.
  for (const id of ['S1', 'S2']) monitor.addGeoFence('tour', [id], [], circle(0), 'A', 0);
  monitor.finishUpdate();
  expect(check(0)).toEqual(['ENT', { ANKG: ['S1'] }, { ANKG: ['S2'] }]);
  expect(check(500)).toEqual(['LEA', { ABFG: ['S1'] }, { ABFG: ['S2'] }]);
});

test('an arrival is also reported for a stop that was planned at the same place before it', () => {
  const { check, rebuild } = startAtStop();
  // The update adds S3 before the vehicle gets there, so a single status names both stops.
  rebuild(0, ['S1', 'S3']);
  expect(check(0)).toEqual([{ ANKG: ['S1', 'S3'] }]);
});

test('the depot is entered and left once, however often the back-end sends its geofences', () => {
  const depot = { entriesInitInside: [{ workflow: "'open'", callParams: '\'{"gate":1}\'' }] };
  const { monitor, model, drive, takeReports, configure } = startMonitor({ depotGeofence: depot });
  const place = [circle(0, { id: 1 }), circle(50, { id: 2 })];
  const check = (metres: number | null) => {
    drive(metres);
    vi.advanceTimersByTime(PERIOD);
    return [takeReports(), model.getInsideDepotGeofence()];
  };
  // Each geofence is added twice, yet the workflow for a vehicle that is already inside must run
  // only once.
  for (const geoFence of [...place, ...place]) monitor.addDepotGeoFence(geoFence);
  expect(check(0)).toEqual([[['open', { gate: 1 }]], true]);
  monitor.removeAllDepotGeoFences();
  // Removing and adding again imitates the back-end sending the list anew. Until a position is
  // known, this must not look like leaving the depot.
  monitor.addDepotGeoFence(place[0]);
  expect(check(null), 'without a position, the flag stays').toEqual([[], true]);
  monitor.addDepotGeoFence(place[1]);
  expect(check(40)[1]).toBe(true);
  // The geofences lie around 0 and 50 metres. At 120 the first one is left, but the centre of the
  // second is only 70 metres away, so the flag stays until 900.
  expect(check(120), 'still inside of the second one').toEqual([['OUT'], true]);
  expect(check(900)).toEqual([['OUT'], false]);
  expect(check(120)).toEqual([['IN'], true]);
  // Switching off clears the flag at once, without waiting for a check.
  configure({ mode: 'off' });
  expect(model.getInsideDepotGeofence()).toBe(false);
  expect(check(900), 'nothing is watched').toEqual([[], false]);
});

test('geofences with an unknown shape or without coordinates are ignored', () => {
  const { monitor } = startMonitor({ stopGeofence: { enableGeofence: true } });
  const unusable = [circle(0, { type: 'ELLIPSE' }), circle(0, { geoCoordinateList: [] })];
  monitor.prepareUpdate();
  for (const geoFence of unusable) {
    monitor.addGeoFence('tour', ['S1'], [], geoFence, '', 0);
    monitor.addDepotGeoFence(geoFence);
  }
  // A list may mix usable and unusable geofences. Only the last of these three gives an entry, so
  // the table ends up with a single one in its initial state.
  monitor.addGeoFence('stop', ['S1'], [], [...unusable, circle(0)], '', 0);
  monitor.finishUpdate();
  expect(monitor._geoFenceTable.map(({ state }) => state)).toEqual([GeoFenceState.STATE_INIT_STOP]);
});

test('no timer runs if geofencing is switched off', () => {
  startMonitor({ mode: 'off' });
  expect(vi.getTimerCount()).toBe(0);
});
