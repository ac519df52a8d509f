import type { MasterDataFilter, MasterDataTable, MasterDataVersion } from '../../contracts/model';
import { type DateTime, moment, parseDateTime } from '../../core/date';
import { compareVersions } from '../../core/text';
import type { Repository } from './repository';
import { execute, rawSql, sql, where } from './sql';

/** How many former versions of each type of master data are kept for the running version of the app. */
const FORMER_VERSIONS = 3;

const FILTER_COLUMNS: Record<keyof MasterDataFilter, string> = {
  id: 'id =',
  softwareVersion: 'software_version =',
  version: 'version =',
  plannedActivationDate: 'planned_activation_date =',
  activationDate: 'activation_date =',
  active: 'active =',
  mdType: 'md_type LIKE',
};

interface VersionRow {
  id: number;
  version: string;
  content?: string;
  planned_activation_date: string | null;
  activation_date: string | null;
  active: 0 | 1;
  md_type: string;
  software_version: string;
}

const readTime = (text: string | null) => (text ? parseDateTime(text) : null);

/** Returns the time as text, or null if it is missing or invalid. */
const timeText = (time?: DateTime | null): string | null => time?.toISOString() ?? null;

const readVersion = (row: VersionRow): MasterDataVersion => ({
  id: row.id,
  softwareVersion: row.software_version,
  version: row.version,
  plannedActivationDate: readTime(row.planned_activation_date),
  activationDate: readTime(row.activation_date),
  active: row.active,
  mdType: row.md_type,
  ...(row.content !== undefined && { content: JSON.parse(row.content) }),
});

/** The stored versions of the settings and of other master data. One version of each type is active. */
export const masterData = {
  async loadMasterData(filter, withoutContent = false): Promise<MasterDataVersion[]> {
    const conditions = (Object.keys(FILTER_COLUMNS) as (keyof MasterDataFilter)[])
      .filter((name) => name in filter)
      .map((name) => {
        const value = filter[name];
        return sql`${rawSql(FILTER_COLUMNS[name])} ${moment.isMoment(value) ? timeText(value) : value}`;
      });
    const rows = await this.select<VersionRow>(
      sql`SELECT id, version, planned_activation_date, activation_date, active, md_type, software_version
          ${rawSql(withoutContent ? '' : ', content')}
        FROM master_data ${where(conditions)}
        ORDER BY activation_date DESC, planned_activation_date, id`,
    );
    return rows.map(readVersion);
  },

  /**
   * Saves a version. If the same version is already stored for the same time and not active, it is replaced. The active
   * version only changes if the new version is active.
   */
  async saveMasterData(
    softwareVersion,
    version,
    content,
    plannedActivationDate,
    activationDate,
    active,
    mdType,
  ): Promise<void> {
    const columns = {
      software_version: softwareVersion ?? '',
      version,
      content: JSON.stringify(content),
      planned_activation_date: timeText(plannedActivationDate),
      activation_date: timeText(activationDate),
      active,
      md_type: mdType,
    };
    const isSame = sql`md_type = ${mdType} AND version = ${version} AND active = 0
      AND software_version = ${columns.software_version}
      AND planned_activation_date IS ${columns.planned_activation_date}`;
    await this.write(
      ...(active ? [sql`UPDATE master_data SET active = 0 WHERE md_type = ${mdType} AND active = 1`] : []),
      this.qb.insertIfMissing('master_data', columns, isSame),
      this.qb.updateTable(
        'master_data',
        columns,
        sql`id = (SELECT MIN(id) FROM master_data WHERE ${isSame})`,
      ),
    );
  },

  /** Activates or deactivates a version. If it does not exist, nothing changes. */
  async setMasterDataActive(id, mdType, active): Promise<string> {
    const now = moment().toISOString();
    const isNamed = sql`id = ${id} AND md_type = ${mdType}`;
    await this.write(
      sql`UPDATE master_data SET active = 0
        WHERE md_type = ${mdType} AND active = 1 AND EXISTS (SELECT 1 FROM master_data WHERE ${isNamed})`,
      sql`UPDATE master_data SET activation_date = ${now}, active = ${active} WHERE ${isNamed}`,
    );
    return now;
  },

  async getPlannedActivationDateFromMasterData(
    softwareVersion,
    mdType,
  ): Promise<{ id: number; plannedActivationDate: string } | null> {
    const [next] = await this.select<{ id: number; plannedActivationDate: string }>(
      sql`SELECT id, planned_activation_date AS plannedActivationDate FROM master_data
        WHERE md_type = ${mdType} AND software_version = ${softwareVersion} AND active = 0
          AND activation_date IS NULL AND planned_activation_date IS NOT NULL
        ORDER BY planned_activation_date, id LIMIT 1`,
    );
    return next ?? null;
  },

  /**
   * Deletes old versions. Versions that wait for their time or for a newer version of the app are kept, even if their
   * time has just come.
   */
  async deleteOldMasterData(softwareVersion, mdType): Promise<void> {
    const findInactive = sql`SELECT id, software_version,
        planned_activation_date IS NOT NULL AND activation_date IS NULL AS is_due
      FROM master_data
      WHERE md_type = ${mdType} AND active = 0
        AND (planned_activation_date IS NULL OR datetime(planned_activation_date) < datetime('now'))
      ORDER BY activation_date DESC, planned_activation_date DESC, id DESC`;
    await this.transaction(
      (transaction) => {
        let former = 0;
        execute<Pick<VersionRow, 'id' | 'software_version'> & { is_due: 0 | 1 }>(
          transaction,
          findInactive,
          ({ rows }) => {
            for (const row of rows) {
              const age = compareVersions(softwareVersion, row.software_version || '0');
              if (age > 0 || (age === 0 && !row.is_due && ++former > FORMER_VERSIONS))
                execute(transaction, sql`DELETE FROM master_data WHERE id = ${row.id}`);
            }
          },
        );
      },
      { allowNesting: true },
    );
  },
} satisfies MasterDataTable & ThisType<Repository>;
