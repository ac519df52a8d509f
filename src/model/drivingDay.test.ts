// @vitest-environment jsdom
import { webcrypto } from 'node:crypto';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { components } from 'knockout';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { type Backend, startBackend } from '../../backend/backend';
import { dayTour, depot } from '../../backend/tours';
import { distanceBetween, type Leg, type Point, ScriptedDrive } from '../../platform/testing/drive';
import { createSqlitePlugin } from '../../platform/testing/sqlite';
import { finish, settle } from '../core/testing/fakeClock';
import type { Model } from './model';

// The crypto object of jsdom has no subtle part, so the one of Node takes its place.
Object.defineProperty(globalThis, 'crypto', { value: webcrypto });

const tour = { ...dayTour, stops: dayTour.stops.slice(0, 3) };
/**
 * Metres from a place within which checkFlags expects the vehicle to be inside.
 */
const RADIUS = 150;
/** Metres that the vehicle drives between two checks of the geofences. */
const BLUR = 130;
/** Milliseconds after a start until the app knows where the vehicle is. */
const FIRST_CHECK = 20_000;
/** Milliseconds after a wrong position until the app has checked the geofences again. */
const NEXT_CHECK = 6000;

beforeEach(() => {
  // A fixed hour, because the log line checked at the end must contain a track that begins at 07.
  const now = new Date().setHours(7, 0, 0, 0);
  // Only these functions are faked. Others, such as setImmediate, stay real, so that work on files
  // and the network can go on while the clock stands still.
  vi.useFakeTimers({
    now,
    toFake: ['Date', 'performance', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
  });
  return () => vi.useRealTimers();
});

/** The test starts the app again, but Knockout keeps the components of the first start. So each start replaces them. */
const { register } = components;
// The original function was taken out before this spy, so the replacement does not call itself.
vi.spyOn(components, 'register').mockImplementation((name, config) => {
  components.unregister(name);
  register(name, config);
});

// biome-ignore lint/suspicious/noExplicitAny: each operation has parameters of its own
const received = ({ requests }: Backend, operation: string): any[] =>
  requests.filter((request) => request.operation === operation).map(({ parameters }) => parameters.Reqdata);

// Drives one tour second by second against a running back-end, closes the app at the third stop
// and starts it again on the way home. The geofence flags are compared with the true place during
// the drive, and what the back-end received is compared at the end.
test('the back-end gets the arrivals, departures and track of a day on the road', async () => {
  const lines: string[] = [];
  const receivedFolder = await mkdtemp(join(tmpdir(), 'received-'));
  const backend = await startBackend({
    appFolder: import.meta.dirname,
    log: (line) => lines.push(line),
    open: true,
    receivedFolder,
  });
  // Runs after a failure, too. The back-end is closed first, since it has the folder in use.
  onTestFinished(async () => {
    await backend.close();
    await rm(receivedFolder, { recursive: true });
  });
  const settings = {
    core: {
      backendCommunication: { backendUrl: `${backend.url}/DataServices/` },
      geo: { generateTrack: 1 },
      geoFencing: {
        mode: 'periodical',
        tourGeofence: { enterGeofenceActivity: 'ARR', leaveGeofenceActivity: 'DEP' },
        depotGeofence: { enableGeofence: true },
      },
    },
  };
  // The database and the vehicle are made outside startApp, so the second start finds what the
  // first one stored.
  const database = createSqlitePlugin();
  const vehicle = new ScriptedDrive(depot);
  let fixes = 0;
  let lastFault = 0;
  vehicle.receive = (fix) => {
    // Fixes 70 and 140 are vague, while 90 and 180 claim an accuracy of 10 although they are wrong
    // as well. Fix 630 fits both rules and counts as vague. The shift of 0.01 degrees is about 1.1
    // km, far outside the radius.
    const isVague = ++fixes % 70 === 0;
    if (!isVague && fixes % 90 !== 0) return fix;
    lastFault = Date.now();
    return { ...fix, latitude: fix.latitude + 0.01, accuracy: isVague ? 2000 : 10 };
  };
  const points: string[] = [];
  const { dispatcher, reports } = backend.state;
  dispatcher.tours = [tour];
  let model!: Model;
  /** Resolves when the workflow has stored all statuses. */
  let writing: Promise<unknown> = Promise.resolve();
  let startTime = 0;

  const startApp = async () => {
    // Timers of the closed app would otherwise go on beside the new one.
    vi.clearAllTimers();
    // Makes the imports below load fresh modules, so that nothing in memory survives from the
    // first start. Static imports would keep the old ones.
    vi.resetModules();
    const { startDrivingDevice } = await import('./testing/startDrivingDevice');
    const { workAtStop } = await import('./testing/workAtStop');
    model = await finish(startDrivingDevice(database, vehicle.plugin, settings));
    model.geoModule.addNewTrackPointListener((time) => points.push(time.toISOString()));
    model.geoModule.startWatch();
    const write = async (id: string, value: string, orderState: number) => {
      const work = await workAtStop(model, id);
      await work.report({ [id]: value }, orderState);
      await work.end();
    };
    vi.spyOn(model.router, 'routeTo').mockImplementation((route, params) => {
      // Only this route has an effect. For any other, the loop gets an empty list.
      for (const { ANKG = [], ABFG = [] } of route === 'geoFenceStatus' ? params!.status : []) {
        // Each write waits for the one before, so an arrival is stored before a departure from the
        // same report.
        for (const id of ANKG) writing = writing.then(() => write(id, 'ANKG', 1050));
        for (const id of ABFG) writing = writing.then(() => write(id, 'ABFG', 1100));
      }
      return null;
    });
    startTime = Date.now();
  };

  const checkFlags = () => {
    const isAt = (places: readonly Point[]) => {
      const distance = Math.min(...places.map((place) => distanceBetween(place, vehicle.place)));
      // Near the edge the result is undefined, and the flag of the model itself is then expected,
      // which cannot fail. At 15 m the vehicle must be inside, at 300 m outside, and at 200 m
      // either is accepted.
      return Math.abs(distance - RADIUS) < BLUR ? undefined : distance < RADIUS;
    };
    const expected = {
      depot: isAt([depot]) ?? model.getInsideDepotGeofence(),
      tour: isAt(tour.stops.map(({ place }) => place)) ?? model.getInsideTourGeofence(),
    };
    const found = { depot: model.getInsideDepotGeofence(), tour: model.getInsideTourGeofence() };
    expect(found, `${new Date().toTimeString()}, ${JSON.stringify(vehicle.place)}`).toEqual(expected);
  };

  const drive = async (...legs: Leg[]) => {
    for (const leg of legs)
      for (const _second of vehicle.advance(leg)) {
        // Moves the clock by the second that the vehicle has just driven, then lets the pending
        // promises finish before the flags are read.
        vi.advanceTimersByTime(1000);
        await settle();
        if (Date.now() - startTime > FIRST_CHECK && Date.now() - lastFault > NEXT_CHECK) checkFlags();
      }
  };

  const [first, second, third] = tour.stops.map(({ place }) => place);
  // Gives a point on the straight line: part 0 is the start, 1 the end. The tunnel below thus
  // covers the middle half of the way, from 0.2 to 0.7.
  const between = (from: Point, to: Point, part: number) => ({
    latitude: from.latitude + (to.latitude - from.latitude) * part,
    longitude: from.longitude + (to.longitude - from.longitude) * part,
  });
  const speed = 80;
  await startApp();
  await finish(model.registration.setRegistration('42', tour.no, tour.vehicleNo, '', '', '', '', '', '12'));
  await finish(model.requestGroupageServerData());
  await finish(model.updateDepotGeoFencing());
  await drive(
    { seconds: 60 },
    { to: first, speed },
    { seconds: 160 },
    { to: second, speed },
    { seconds: 80 },
  );
  // The plan changes while the vehicle stands at the second stop, after its arrival.
  dispatcher.change({ renew: 'T4711-2', addPickup: 'T4711' });
  await finish(model.requestGroupageServerDataUpdate());
  await drive(
    { seconds: 80 },
    { to: between(second, third, 0.2), speed },
    { to: between(second, third, 0.7), speed, isTunnel: true },
    { to: third, speed },
    { seconds: 80 },
  );
  // The statuses must all be stored before the transmission, or some would be left out of it.
  await finish(writing);
  await finish(model.triggerTransmission());
  // The driver has left the stop while the app was closed.
  vehicle.place = between(third, depot, 0.3);
  await startApp();
  await drive({ seconds: 20 }, { to: depot, speed }, { seconds: 160 });
  await finish(writing);
  await finish(model.transmitGeoTrack());
  await finish(model.triggerTransmission());

  const activities = received(backend, 'Activities/json/SetActivityStatus').flatMap(({ Activities }) =>
    Activities.map(({ Value }: { Value: string }) => Value),
  );
  // One pair of ARR and DEP for each of the three stops. The last DEP can only come from the
  // second start.
  expect(activities).toEqual(['OUT', 'ARR', 'DEP', 'ARR', 'DEP', 'ARR', 'DEP', 'IN']);
  const statuses = reports.statuses.map(({ id, value }) => `${id} ${value}`);
  // Removes the three statuses of the changed stop from the list, so the check after it sees just
  // the first and third stops.
  expect(statuses.splice(2, 3), 'the plan changed there').toEqual([
    'T4711-2 ANKG',
    'T4711-2@2 ANKG',
    'T4711-2@2 ABFG',
  ]);
  expect(statuses).toEqual(['T4711-1 ANKG', 'T4711-1 ABFG', 'T4711-3 ANKG', 'T4711-3 ABFG']);
  const track = received(backend, 'GeoData/json/SetGeoPosition').flatMap(({ GeoPositionList }) =>
    GeoPositionList.map(({ DateTime }: { DateTime: string }) => DateTime),
  );
  // Compares order and number as well, so a point lost or sent twice around the restart would
  // show.
  expect(track).toEqual(points);
  const line = /^Track of vehicle 815, 07:.* km from 51\.\d+ 9\.\d+ to .* points$/;
  expect(lines).toContainEqual(expect.stringMatching(line));
});
