/*
 * Keeps photos in the table `image_pool`, with the photo id as the key for replacing and deleting.
 * Saving and deleting pass one statement for each photo to a single `write`.
 */
import type { DateTime } from '../../core/date';
import { Image } from '../data/image';
import { toColumns } from './columnFields';
import type { Repository } from './repository';
import { type Sql, sql } from './sql';

/**
 * Maps columns to members of `Image`. The aliases in `loadImagesFromPool` name the same members,
 * so both have to change together.
 */
const imageFields = { date_time: 'datetime', image_id: 'id', series_id: 'seriesId', content: 'content' };

export const removeFromPool = (images: readonly Image[]): Sql[] =>
  images.map(({ id }) => sql`DELETE FROM image_pool WHERE image_id = ${id}`);

/** Photos of aborted work, which the driver can use again. */
export const imagePool = {
  async saveImagesToPool(images: Image[]): Promise<void> {
    await this.write(
      ...images.map((image) => this.qb.replaceInTable('image_pool', toColumns(imageFields, image))),
    );
  },

  /** Returns the photos, the oldest first. */
  async loadImagesFromPool(): Promise<Image[]> {
    const rows = await this.select<Partial<Image>>(
      sql`SELECT image_id AS id, series_id AS seriesId, date_time AS datetime, content
        FROM image_pool ORDER BY date_time`,
    );
    return rows.map((row) => Object.assign(new Image(), row));
  },

  async deleteOldImagesFromPool(before: DateTime): Promise<void> {
    // SQLite compares these as texts, which follows the order of time only while the stored times
    // have the same UTC format as `toISOString`.
    await this.write(sql`DELETE FROM image_pool WHERE date_time < ${before.toISOString()}`);
  },

  async deleteImagesFromPool(images: Image[]): Promise<void> {
    await this.write(removeFromPool(images));
  },
} satisfies ThisType<Repository>;
