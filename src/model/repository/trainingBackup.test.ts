/*
 * Runs practice on a SQLite database and checks what its end leaves: the real tour state, and
 * tracks only if a real registration can take them over.
 */
import { expect, test } from 'vitest';
import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import { GeoPosition } from '../data/geoPosition';
import { Registration } from '../data/registrationRecord';
import { OnlineTaskCategory } from '../onlineTaskCategory';
import { startRepository } from './testing/startRepository';

test('practice can end after an update of the app, and a second beginning changes nothing', async () => {
  const plugin = createSqlitePlugin();
  const repository = await startRepository(plugin);
  await repository.saveTourState(3);
  await repository.backUpRealData();
  await repository.saveTourState(5);
  // The copy lacks this column, so restoring has to name the shared ones.
  await repository.queryDatabase('ALTER TABLE tour ADD COLUMN remark TEXT');
  const updated = await startRepository(plugin);
  // Copies with state 3 exist already, so the practised 5 must not replace them.
  await updated.backUpRealData();
  // The first pass restores 3 and drops the copies; the second finds none, so 7 stays.
  for (const state of [3, 7]) {
    await updated.restoreRealData(OnlineTaskCategory.CATEGORY_REAL_TOURS);
    expect(await updated.loadTourState()).toBe(state);
    await updated.saveTourState(7);
  }
});

test('a track from practice belongs to the real registration, or is deleted if there is none', async () => {
  for (const isRegistered of [true, false]) {
    const repository = await startRepository();
    if (isRegistered) await repository.saveRegistration(Object.assign(new Registration(), { deviceId: '1' }));
    await repository.backUpRealData();
    const practised = await repository.saveRegistration(Object.assign(new Registration(), { deviceId: '2' }));
    await repository.saveGeoTrackPosition(practised, new GeoPosition());
    // This removes the registration of device 2, so its track needs a new owner.
    await repository.restoreRealData(OnlineTaskCategory.CATEGORY_REAL_TOURS);
    const tracks = await repository.loadGeoTrackByRegistration();
    expect(tracks.map(({ registration }) => registration.deviceId)).toEqual(isRegistered ? ['1'] : []);
  }
});
