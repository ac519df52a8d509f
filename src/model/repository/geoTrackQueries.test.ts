/*
 * Runs the track queries on a repository from `startRepository`. The first test follows four
 * points from saving through loading by registration to deletion, and the second deletes more than
 * a thousand rows in one call.
 */
import { expect, test } from 'vitest';
import { GeoPosition } from '../data/geoPosition';
import { Registration } from '../data/registrationRecord';
import { sql } from './sql';
import { startRepository } from './testing/startRepository';

function createPoint(latitude: number): GeoPosition {
  const point = new GeoPosition();
  Object.assign(point.coord, {
    latitude,
    longitude: 10,
    altitude: null,
    speed: 80,
    datetime: '2024-05-17T12:00:00.750Z',
  });
  Object.assign(point.quality, { typeOfFix: 1, nrOfSatellites: 7, hdop: 1.2, accuracyInMeters: 5 });
  return point;
}

test('track points are stored once, and returned by registration', async () => {
  const repository = await startRepository();
  const registrations = ['1', '2'].map((tourNo) => Object.assign(new Registration(), { tourNo }));
  for (const registration of registrations) await repository.saveRegistration(registration);
  const points = [1, 2, 3, 4].map(createPoint);
  // Points 0 and 2 go to tour '2' and point 1 to tour '1'. No registration has the id 99, so point
  // 3 stands for a deleted registration.
  const ids = [registrations[1].dbId, registrations[0].dbId, registrations[1].dbId, 99];
  for (const [index, point] of points.entries()) await repository.saveGeoTrackPosition(ids[index], point);
  // The point got its `dbId` from the first save, so this call writes nothing, although it names a
  // registration.
  await repository.saveGeoTrackPosition(1, points[0]);

  const tracks = await repository.loadGeoTrackByRegistration();
  // Tracks are ordered by their first stored point, so tour '2' comes first although its
  // registration was saved second.
  expect(tracks.map(({ registration, track }) => [registration.tourNo, track])).toEqual([
    ['2', [points[0], points[2]]],
    ['1', [points[1]]],
    ['', [points[3]]],
  ]);
  await repository.deleteGeoTrack(points.slice(1));
  expect((await repository.loadGeoTrackByRegistration()).map(({ track }) => track)).toEqual([[points[0]]]);
});

test('a track of any length can be deleted', async () => {
  const repository = await startRepository();
  const ids = Array.from({ length: 1201 }, (_, index) => index + 1);
  await repository.write(
    ...ids.map((id) => sql`INSERT INTO geo_track (id, registration_id) VALUES (${id}, 1)`),
  );
  await repository.deleteGeoTrack(ids.slice(1).map((dbId) => Object.assign(new GeoPosition(), { dbId })));
  // An empty list must leave the remaining row alone.
  await repository.deleteGeoTrack([]);
  expect(await repository.select(sql`SELECT id FROM geo_track`)).toEqual([{ id: 1 }]);
});
