import { type DateTime, moment } from '../../core/date';
import { taskLevels } from '../data/taskLevel';
import { OnlineTaskPriority } from '../onlineTaskCategory';
import { deletePersistantSql, savePersistantSql } from './keyValueData';
import type { Repository } from './repository';
import { SendState } from './sendState';
import { joinSql, rawSql, type Sql, sql } from './sql';

/** The name of a stored text that exists while the device has the tours of training mode. */
export const TRAINING_TOURS = 'practisedTours';

/**
 * The names of two stored lists: changes of the office that wait for the end of a check, and changes that the office
 * has made during training mode.
 */
export const OFFICE_CHANGES = 'officeChanges';
export const CHANGES_IN_TRAINING = 'notedCouplings';

/**
 * The names of stored texts that stay real in training mode, such as the state of the device and the appearance of the
 * app.
 */
const realTexts = [
  TRAINING_TOURS,
  OFFICE_CHANGES,
  CHANGES_IN_TRAINING,
  'trainingMode',
  'theme',
  'langUser',
  'langCustomer',
  'privacyPolicyShown',
  'authenticationState',
  'lockWebrequests',
  'lockedVersions',
  'webservice_key',
  'navigationDeviceId',
  'reassignDevice',
  'lastRefusedOnlineTask',
  'vehicleHiddenAt',
];

export const isKeptAfterTraining = (name: string): boolean => realTexts.includes(name);

/**
 * The tables that training mode may change, each with a condition for the rows. New texts that the app stores are
 * included, unless `realTexts` has their names.
 */
const kept: Record<string, string> = {
  persistant_data: `name NOT IN (${realTexts.map((name) => `'${name}'`).join(', ')})`,
  tour: '1',
  registration: '1',
  md_driver: '1',
  md_vehicle: '1',
  // The box belongs to the vehicle, which may be another one in training mode.
  bluetooth_devices: "mox_type = 'DRAVIK'",
  message: '1',
  loading_unit: '1',
  misc_item: '1',
  image_pool: '1',
};

/** Returns the name of the table with the real rows of another table during training mode. */
export const backupTable = (table: string): string => `before_training_${table}`;

/**
 * Assigns tracks from training mode to the real registration, because the vehicle has really driven them. If there is
 * no real registration, the tracks are deleted.
 */
const keepTrack: readonly Sql[] = [
  rawSql(`UPDATE OR IGNORE geo_track SET registration_id = (SELECT id FROM registration WHERE active = 1)
    WHERE registration_id NOT IN (SELECT id FROM registration)`),
  rawSql('DELETE FROM geo_track WHERE registration_id NOT IN (SELECT id FROM registration)'),
];

/** Copies everything that training mode may change when it begins, and restores it at the end. */
export const trainingBackup = {
  /** Whether the driver has entered anything in this period that is open, paused, preliminary or not queued yet. */
  async hasUnsentWork(from: DateTime, to: DateTime): Promise<boolean> {
    const selects = taskLevels.map(
      (level) => sql`SELECT processing_id FROM ${rawSql(`status_${level}`)}
        WHERE date_time BETWEEN ${from.toISOString()} AND ${to.toISOString()}
          AND processing_id IN (SELECT id FROM processing WHERE send_state <> ${SendState.SEND_STATE_READY})`,
    );
    return (await this.select(sql`${joinSql(selects, ' UNION ALL ')} LIMIT 1`)).length > 0;
  },

  /** Copies everything that practice may change. Existing copies stay, because they have the real data. */
  async backUpRealData(): Promise<void> {
    await this.write(
      Object.entries(kept).map(([table, rows]) =>
        rawSql(`CREATE TABLE IF NOT EXISTS ${backupTable(table)} AS SELECT * FROM ${table} WHERE ${rows}`),
      ),
      savePersistantSql(TRAINING_TOURS, 'true'),
    );
  },

  /**
   * Deletes the practised tours and all work on them, and restores the real data.
   *
   * @param nextRequest category of the request for the real tours, which is recorded in the same transaction
   */
  async restoreRealData(nextRequest: number): Promise<void> {
    await this.deleteGroupageData({}, moment(), [
      sql`UPDATE processing SET send_state = ${SendState.SEND_STATE_READY}`,
      ...(await this._listRestoration()),
      deletePersistantSql(TRAINING_TOURS),
      this.qb.insertIfMissing(
        'online_task',
        { category: nextRequest, priority: OnlineTaskPriority.PRIORITY_NORMAL },
        sql`category = ${nextRequest}`,
      ),
    ]);
  },

  /**
   * Deletes the copies of the former registration after a login. The registration that comes with a login is real even
   * in training mode, and must not be replaced later.
   */
  async forgetFormerRegistration(): Promise<void> {
    const tables = ['registration', 'md_driver', 'md_vehicle'];
    await this.write(tables.map((table) => rawSql(`DROP TABLE IF EXISTS ${backupTable(table)}`)));
  },

  /**
   * Returns the statements that restore the real data. If the app was updated meanwhile, the copies may have other
   * columns, so only the common ones are restored.
   */
  async _listRestoration(): Promise<Sql[]> {
    const statements: Sql[] = [];
    for (const [table, rows] of Object.entries(kept)) {
      const copy = backupTable(table);
      const [columns, copied] = await Promise.all([this._listColumns(table), this._listColumns(copy)]);
      if (copied.length === 0) continue;
      if (copied.includes('id')) {
        const [row] = await this.select<{ last: number | null }>(
          rawSql(`SELECT MAX(id) AS last FROM ${copy}`),
        );
        this.reserveId(table, row.last ?? 0);
      }
      const shared = copied.filter((name) => columns.includes(name)).join(', ');
      statements.push(
        rawSql(`DELETE FROM ${table} WHERE ${rows}`),
        rawSql(`INSERT INTO ${table} (${shared}) SELECT ${shared} FROM ${copy}`),
        rawSql(`DROP TABLE ${copy}`),
      );
    }
    return statements.length > 0 ? [...statements, ...keepTrack] : [];
  },

  /** Returns the columns of a table, or an empty list if there is no such table. */
  async _listColumns(table: string): Promise<string[]> {
    const rows = await this.select<{ name: string }>(rawSql(`PRAGMA table_info(${table})`));
    return rows.map(({ name }) => name);
  },
} satisfies ThisType<Repository>;
