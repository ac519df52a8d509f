/*
 * Stores recorded points in `geo_track` and reads them back as one track for each registration.
 * Saving puts the id of the new row into `dbId`, which later prevents a second insert and selects
 * the row to delete.
 */
import { GeoPosition } from '../data/geoPosition';
import { Registration } from '../data/registrationRecord';
import { toColumns } from './columnFields';
import { trackPointFields } from './mapping/geoTrackColumns';
import type { Repository } from './repository';
import { isOneOf, MAX_VALUES, type Sql, sql } from './sql';

/** The points that were recorded under one registration. */
export interface Track {
  registration: Registration;
  track: GeoPosition[];
}

export const geoTrack = {
  /** Stores a point, unless it is stored already. */
  async saveGeoTrackPosition(registrationId: number, point: GeoPosition): Promise<void> {
    if (point.dbId) return;
    const columns = { registration_id: registrationId, ...toColumns(trackPointFields, point) };
    // Without an insert id `dbId` becomes 0, so the point still counts as not stored.
    const [{ insertId = 0 }] = await this.write(this.qb.insertIntoTable('geo_track', columns));
    point.dbId = insertId;
  },

  async loadGeoTrackByRegistration(): Promise<Track[]> {
    // A Map keeps the order of insertion, so the tracks are ordered by their lowest point id.
    // Points without a registration share one key and end up in one track.
    const tracks = new Map<unknown, Track>();
    for (const row of await this.select(sql`${this.qb.getGeoTrackByRegistration()} ORDER BY geo.id`)) {
      let found = tracks.get(row.reg__id);
      if (!found) {
        const stored = row.reg__id ? row : null; // the registration may have been deleted
        const registration = this.objectMapper.map(stored, new Registration(), 'registration', 'reg__');
        found = { registration, track: [] };
        tracks.set(row.reg__id, found);
      }
      found.track.push(this.objectMapper.map(row, new GeoPosition(), 'geoPosition'));
    }
    return Array.from(tracks.values());
  },

  async deleteGeoTrack(points: readonly GeoPosition[]): Promise<void> {
    if (points.length > 0) await this.write(this.deleteGeoTrackSql(points));
  },

  deleteGeoTrackSql(points: readonly GeoPosition[]): Sql[] {
    const ids = points.map(({ dbId }) => dbId);
    const statements: Sql[] = [];
    // Each statement takes at most `MAX_VALUES` ids. With a limit of 500, for example, 1200 ids
    // would give statements for 500, 500 and 200.
    for (let start = 0; start < ids.length; start += MAX_VALUES)
      statements.push(
        sql`DELETE FROM geo_track WHERE ${isOneOf('id', ids.slice(start, start + MAX_VALUES))}`,
      );
    return statements;
  },
} satisfies ThisType<Repository>;
