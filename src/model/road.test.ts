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
import type { Model } from './model';

Object.defineProperty(globalThis, 'crypto', { value: webcrypto });

/**
 * The route below names exactly three stops, and the expected activities count on three.
 */
const tour = { ...dayTour, stops: dayTour.stops.slice(0, 3) };
const RADIUS = 150;
/** Metres that the vehicle drives between two looks at the geofences. */
const BLUR = 100;
/** After it the app knows where it is. */
const FIRST_LOOK = 10_000;

// The clock starts at 7:00 local time. setImmediate is not faked, so settle can still wait for
// real input and output while the app's time stands still.
beforeEach(() => {
  const now = new Date().setHours(7, 0, 0, 0);
  vi.useFakeTimers({
    now,
    toFake: ['Date', 'performance', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
  });
  return () => vi.useRealTimers();
});

/** The app starts anew, but the library that keeps the components does not. */
const { register } = components;
// Knockout throws when a name is registered twice, which the second start of the app would do. The
// original function is taken out before the spy replaces it, otherwise the mock would call itself.
vi.spyOn(components, 'register').mockImplementation((name, config) => {
  components.unregister(name);
  register(name, config);
});

/** Requests and the database take no time of the day. */
const settle = () => new Promise((resolve) => setImmediate(resolve));

/** Some work also waits for the clock. */
async function finish<T>(work: Promise<T>): Promise<T> {
  let isOver = false;
  const end = () => {
    isOver = true;
  };
  // A rejection ends the loop as well; returning the work then passes the error on to the caller.
  work.then(end, end);
  while (!isOver) {
    await settle();
    vi.advanceTimersByTime(1);
  }
  return work;
}

// biome-ignore lint/suspicious/noExplicitAny: each operation has parameters of its own
const received = ({ requests }: Backend, operation: string): any[] =>
  requests.filter((request) => request.operation === operation).map(({ parameters }) => parameters.Reqdata);

// Drives a simulated vehicle from the depot past three stops and back, against a real test
// back-end, with a tunnel and a restart of the app on the way. During the drive the geofence flags
// are compared with the true position every second; at the end the activities, statuses and track
// points are compared with what the back-end received or the app reported.
test('a day on the road reaches the back-end as it was', async () => {
  const lines: string[] = [];
  const receivedFolder = await mkdtemp(join(tmpdir(), 'received-'));
  const backend = await startBackend({
    appFolder: import.meta.dirname,
    log: (line) => lines.push(line),
    open: true,
    receivedFolder,
  });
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
  // Database and vehicle live outside startApp, so the second start finds the stored data and the
  // position of the first.
  const database = createSqlitePlugin();
  const vehicle = new ScriptedDrive(depot);
  const points: string[] = [];
  const statuses: string[] = [];
  /** What the workflow behind the statuses writes down. */
  const orderStates: Record<string, number> = {};
  let model!: Model;
  let updateTour!: () => void;
  let startTime = 0;

  const startApp = async () => {
    // Timers of the previous app would otherwise go on beside the new one. The modules are reset
    // before the import, so that it yields fresh ones without the old state.
    vi.clearAllTimers();
    vi.resetModules();
    const { startOnRoad, bringTour } = await import('./testing/startOnRoad');
    model = await finish(startOnRoad(database, vehicle.plugin, settings));
    updateTour = () => bringTour(model, tour, orderStates);
    model.geoModule.addNewTrackPointListener((time) => points.push(time.toISOString()));
    model.geoModule.startWatch();
    // Takes the place of the status workflow: each status is recorded, and its order state is kept
    // for the next bringTour and told to the model. Other routes do nothing.
    vi.spyOn(model.router, 'routeTo').mockImplementation((route, params) => {
      for (const status of route === 'geoFenceStatus' ? params!.status : [])
        for (const [value, orderState] of [
          ['ANKG', 1050],
          ['ABFG', 1100],
        ] as const)
          for (const id of status[value] ?? []) {
            statuses.push(`${id} ${value}`);
            orderStates[id] = orderState;
            model._updateGeoFencingStates({ [id]: { level: 'tra', orderState } as never });
          }
      return null;
    });
    updateTour();
    startTime = Date.now();
  };

  const checkFlags = () => {
    const isAt = (places: readonly Point[]) => {
      const distance = Math.min(...places.map((place) => distanceBetween(place, vehicle.place)));
      // Near the border the app may lag behind, so the answer stays open. At 40 m from the nearest
      // place the vehicle is inside, at 300 m outside, and at 200 m, only 50 m from the border,
      // either is accepted.
      return Math.abs(distance - RADIUS) < BLUR ? undefined : distance < RADIUS;
    };
    // Where the position decides nothing, the app's own flag is expected, so that comparison
    // cannot fail.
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
        vi.advanceTimersByTime(1000);
        // The app's requests and database work triggered by this second must get their turn before
        // the flags are read.
        await settle();
        if (Date.now() - startTime > FIRST_LOOK) checkFlags();
      }
  };

  const [first, second, third] = tour.stops.map(({ place }) => place);
  // A point on the straight line between the second and third stop: 0 is the second, 1 the third.
  const onTheWay = (part: number) => ({
    latitude: second.latitude + (third.latitude - second.latitude) * part,
    longitude: second.longitude + (third.longitude - second.longitude) * part,
  });
  const speed = 60;
  await startApp();
  await finish(model.registration.setRegistration('42', tour.no, tour.vehicleNo, '', '', '', '', '', '12'));
  await drive(
    { seconds: 60 },
    { to: first, speed },
    { seconds: 300 },
    { to: second, speed },
    { seconds: 150 },
  );
  // The tour arrives again while the vehicle stands at the second stop. This must not produce
  // another arrival there.
  updateTour();
  await drive({ seconds: 150 }, { to: onTheWay(0.2), speed }, { to: onTheWay(0.7), speed, isTunnel: true });
  await drive({ to: third, speed }, { seconds: 150 });
  // The app restarts in the middle of the stay at the third stop; the expected lists still allow
  // just one arrival and one departure for it.
  await startApp();
  await drive({ seconds: 150 }, { to: depot, speed }, { seconds: 300 });
  await finish(model.transmitGeoTrack());
  await finish(model.triggerTransmission());

  // One request can carry several activities, so the lists are joined before they are compared.
  const activities = received(backend, 'Activities/json/SetActivityStatus').flatMap(({ Activities }) =>
    Activities.map(({ Value }: { Value: string }) => Value),
  );
  expect(activities).toEqual(['OUT', 'ARR', 'DEP', 'ARR', 'DEP', 'ARR', 'DEP', 'IN']);
  expect(statuses).toEqual(tour.stops.flatMap(({ id }) => [`${id} ANKG`, `${id} ABFG`]));
  const track = received(backend, 'GeoData/json/SetGeoPosition').flatMap(({ GeoPositionList }) =>
    GeoPositionList.map(({ DateTime }: { DateTime: string }) => DateTime),
  );
  // Points from before and after the restart must arrive in order, with none missing or doubled.
  expect(track).toEqual(points);
  const line = /^Track of vehicle 815, 07:.* km from 51\.\d+ 9\.\d+ to .* points$/;
  expect(lines).toContainEqual(expect.stringMatching(line));
});
