import { type DateTime, moment } from '../../core/date';
import { taskLevels } from '../data/taskLevel';
import { OnlineTaskPriority } from '../onlineTaskCategory';
import { deletePersistant, savePersistant } from './keyValueData';
import type { Repository } from './repository';
import { SendState } from './sendState';
import { joinSql, rawSql, type Sql, sql } from './sql';

/** There while the tours of the device are those of training mode. */
export const PRACTISED_TOURS = 'practisedTours';

/** What the office changes, while it waits for the end of a check, and what it has changed during practice. */
export const OFFICE_CHANGES = 'officeChanges';
export const CHANGES_IN_PRACTICE = 'notedCouplings';

/** Texts that are no practice: what the device, the back-end and the vehicle do in training mode, and how the app looks. */
const realTexts = [
  PRACTISED_TOURS,
  OFFICE_CHANGES,
  CHANGES_IN_PRACTICE,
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

export const isRealText = (name: string): boolean => realTexts.includes(name);

/**
 * The tables that training mode may change, and which of their rows. Texts that the app stores one day are among them
 * unless they are named above.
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

/** Where the rows of a table are in training mode that it does not change. */
export const copyOf = (table: string): string => `before_training_${table}`;

/** The vehicle has really been there, whoever was registered for practice. */
const keepTrack: readonly Sql[] = [
  rawSql(`UPDATE OR IGNORE geo_track SET registration_id = (SELECT id FROM registration WHERE active = 1)
    WHERE registration_id NOT IN (SELECT id FROM registration)`),
  rawSql('DELETE FROM geo_track WHERE registration_id NOT IN (SELECT id FROM registration)'),
];

/** What is practised leaves no trace: all that it may change is kept aside meanwhile. */
export const practice = {
  /** Whether the driver has entered something in that time that is open, put aside, held back or not handed on yet. */
  async hasUnsentWork(from: DateTime, to: DateTime): Promise<boolean> {
    const selects = taskLevels.map(
      (level) => sql`SELECT processing_id FROM ${rawSql(`status_${level}`)}
        WHERE date_time BETWEEN ${from.toISOString()} AND ${to.toISOString()}
          AND processing_id IN (SELECT id FROM processing WHERE send_state <> ${SendState.SEND_STATE_READY})`,
    );
    return (await this.select(sql`${joinSql(selects, ' UNION ALL ')} LIMIT 1`)).length > 0;
  },

  /** Copies that are there already hold what is real, and stay. */
  async beginPractice(): Promise<void> {
    await this.write(
      Object.entries(kept).map(([table, rows]) =>
        rawSql(`CREATE TABLE IF NOT EXISTS ${copyOf(table)} AS SELECT * FROM ${table} WHERE ${rows}`),
      ),
      savePersistant(PRACTISED_TOURS, 'true'),
    );
  },

  /**
   * Practised tours and all work on them go, and what was kept comes back.
   *
   * @param nextRequest the category of the request for the real tours: it is recorded in the same transaction
   */
  async endPractice(nextRequest: number): Promise<void> {
    await this.deleteGroupageData({}, moment(), [
      sql`UPDATE processing SET send_state = ${SendState.SEND_STATE_READY}`,
      ...(await this._listRestoration()),
      deletePersistant(PRACTISED_TOURS),
      this.qb.insertIfMissing(
        'online_task',
        { category: nextRequest, priority: OnlineTaskPriority.PRIORITY_NORMAL },
        sql`category = ${nextRequest}`,
      ),
    ]);
  },

  /** What came with a login is real, also in training mode: no former registration takes its place. */
  async forgetFormerRegistration(): Promise<void> {
    const tables = ['registration', 'md_driver', 'md_vehicle'];
    await this.write(tables.map((table) => rawSql(`DROP TABLE IF EXISTS ${copyOf(table)}`)));
  },

  /** An app that was updated meanwhile may have other columns than the copies. */
  async _listRestoration(): Promise<Sql[]> {
    const statements: Sql[] = [];
    for (const [table, rows] of Object.entries(kept)) {
      const copy = copyOf(table);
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

  /** None: there is no such table. */
  async _listColumns(table: string): Promise<string[]> {
    const rows = await this.select<{ name: string }>(rawSql(`PRAGMA table_info(${table})`));
    return rows.map(({ name }) => name);
  },
} satisfies ThisType<Repository>;
