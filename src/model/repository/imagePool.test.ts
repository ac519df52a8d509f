/*
 * Saves photos to the pool, replaces one of them, and then deletes by age and by id until a single
 * photo is left.
 */
import { expect, test } from 'vitest';
import { moment } from '../../core/date';
import { Image } from '../data/image';
import { startRepository } from './testing/startRepository';

test('the pool has one photo of each id until it is deleted or too old', async () => {
  const repository = await startRepository();
  const create = (id: string, minute: number, content = 'data:image/png;base64,AA==') => {
    const datetime = moment.utc('2024-05-17T08:00:00Z').minute(minute);
    return Object.assign(new Image(), { id, seriesId: 's', datetime, content });
  };
  await repository.saveImagesToPool([create('c', 3), create('a', 9), create('b', 2)]);
  // The same id replaces the row, so 'a' moves from minute 9 to minute 1 and becomes the oldest.
  await repository.saveImagesToPool([create('a', 1, 'data:new')]);
  const images = await repository.loadImagesFromPool();
  expect(images.map(({ id }) => id)).toEqual(['a', 'b', 'c']);
  expect(images[0]).toMatchObject({ seriesId: 's', content: 'data:new' });
  expect(images[0].datetime.toISOString()).toBe('2024-05-17T08:01:00.000Z');

  // The limit is the time of 'b' itself. Only 'a' is older, and 'b' stays because the comparison
  // is strict.
  await repository.deleteOldImagesFromPool(images[1].datetime);
  await repository.deleteImagesFromPool([create('c', 0)]);
  expect((await repository.loadImagesFromPool()).map(({ id }) => id)).toEqual(['b']);
});
