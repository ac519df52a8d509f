/*
 * Goes through practice from beginning to end and checks what is restored: the tour state from
 * before, and an owner for the positions recorded meanwhile.
 */
import { expect, test } from 'vitest';
import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import { GeoPosition } from '../data/geoPosition';
import { Registration } from '../data/registration';
import { OnlineTaskCategory } from '../onlineTaskCategory';
import { startRepository } from './testing/startRepository';

test('practice ends also where the app was updated meanwhile, and begins only once', async () => {
  const plugin = createSqlitePlugin();
  const repository = await startRepository(plugin);
  await repository.saveTourState(3);
  await repository.beginPractice();
  await repository.saveTourState(5);
  await repository.queryDatabase('ALTER TABLE tour ADD COLUMN remark TEXT');
  const updated = await startRepository(plugin);
  await updated.beginPractice();
  // The copy holds state 3, and the second `beginPractice` must not replace it by 5. The first
  // round restores 3 although the table now has a column that the copy lacks. The second round
  // finds no copy any more, so the 7 saved in between stays.
  for (const state of [3, 7]) {
    await updated.endPractice(OnlineTaskCategory.CATEGORY_REAL_TOURS);
    expect(await updated.loadTourState()).toBe(state);
    await updated.saveTourState(7);
  }
});

test('the way driven for practice belongs to who was registered before, if anybody was', async () => {
  for (const isRegistered of [true, false]) {
    const repository = await startRepository();
    if (isRegistered) await repository.saveRegistration(Object.assign(new Registration(), { deviceId: '1' }));
    await repository.beginPractice();
    const practised = await repository.saveRegistration(Object.assign(new Registration(), { deviceId: '2' }));
    await repository.saveGeoTrackPosition(practised, new GeoPosition());
    await repository.endPractice(OnlineTaskCategory.CATEGORY_REAL_TOURS);
    // The registration made in practice is gone. Its position passes to device 1, or is deleted if
    // nobody was registered.
    const tracks = await repository.loadGeoTrackByRegistration();
    expect(tracks.map(({ registration }) => registration.deviceId)).toEqual(isRegistered ? ['1'] : []);
  }
});
