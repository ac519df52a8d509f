import { elapsedTime } from '../../core/time';
import type { DatabaseImpl } from '../../device/sqlite/database';
import { isTransientError } from '../../device/sqlite/errors';
import { UNFINISHED_CHECK } from '../data/unfinishedCheck';
import { type BoundValue, joinSql, rawSql, type Sql, sql } from './sql';
import { backupTable } from './trainingBackup';

const namedPhotos = new RegExp(`"(${UNFINISHED_CHECK}\\.[^"]+)"`, 'g');

/** The tables and columns that a new database gets from one that cannot be used any more. */
const columns = {
  webservice_queue: ['id', 'task_type', 'parameters', 'send_tries', 'unique_request_id'],
  webservice_data: ['name', 'value'],
  persistant_data: ['name', 'value'],
} as const;

/** The search around unreadable parts ends after this many milliseconds, because the driver is waiting. */
const SEARCH_TIMEOUT = 1000;

const powers = Array.from({ length: 50 }, (_, exponent) => 2 ** exponent);
/** The ids at which an unreadable range is divided first. Most of them are small, like most row ids. */
const landmarks = [...powers.map((power) => -power).reverse(), 0, ...powers];

/**
 * Divides the rest of a range of ids into parts. `first` is left out, because the search has found no readable row
 * there.
 */
function divide(first: number, end: number): [first: number, end: number][] {
  const inside = landmarks.filter((mark) => mark > first + 1 && mark < end);
  const borders = inside.length > 0 ? inside : [Math.ceil((first + 1 + end) / 2)];
  return [...borders, end].map((border, index) => [borders[index - 1] ?? first + 1, border]);
}

type Table = keyof typeof columns;
type Row = Record<string, BoundValue>;
export type Rescued = { [Name in Table]?: Row[] };

/** Reads data from a database that is partly unreadable or has another schema. */
class DamagedDatabase {
  private searched = 0;

  constructor(
    private readonly database: DatabaseImpl,
    private readonly isLost: boolean,
  ) {}

  /** Returns all readable rows of a table that meet the condition. */
  async read(source: string, condition = sql`1`): Promise<Row[]> {
    const rows: Row[] = [];
    for (const id of await this.listIds(source)) {
      const query = sql`SELECT * FROM ${rawSql(source)} WHERE rowid = ${id} AND ${condition}`;
      // Each row is read separately, so that an unreadable one does not affect the others.
      rows.push(...((await this.select<Row>(query)) ?? []));
    }
    return rows;
  }

  /** Whether there is a table with this name. Also true if the list of tables cannot be read. */
  async has(table: string): Promise<boolean> {
    const found = await this.select(sql`SELECT 1 FROM sqlite_master WHERE name = ${table}`);
    return !found || found.length > 0;
  }

  /**
   * Returns the row ids of a table. A search ends at the first unreadable part, and does not show which ids this part
   * contains. So the rest is divided again and again, until all readable rows are found.
   */
  private async listIds(table: string): Promise<number[]> {
    const ids: number[] = [];
    const ranges = [[landmarks[0]!, landmarks[landmarks.length - 1]!]];
    // The loop also visits the ranges that it adds.
    for (const [first, end] of ranges) {
      let next = first!;
      while (next < end!) {
        const start = elapsedTime();
        const rows = await this.select<{ id: number }>(
          sql`SELECT rowid AS id FROM ${rawSql(table)} WHERE rowid >= ${next} AND rowid < ${end}
            ORDER BY rowid LIMIT 1`,
        );
        if (!rows) {
          this.searched += elapsedTime() - start;
          if (this.searched < SEARCH_TIMEOUT) ranges.push(...divide(next, end!));
        }
        if (!rows?.[0]) break;
        ids.push(rows[0].id);
        next = rows[0].id + 1;
      }
    }
    return ids;
  }

  /** Returns undefined if the data are lost. Rejects if they may be readable later. */
  async select<Found>({ text, values }: Sql): Promise<Found[] | undefined> {
    return this.database.execute<Found>(text, values).then(
      ({ rows }) => rows,
      (error) => {
        if (isTransientError(error) && !this.isLost) throw error;
        return undefined;
      },
    );
  }
}

/**
 * Removes the row id of the registration from a request. The new database does not have that registration, and gives
 * its id to another one.
 */
function withoutRegistration(row: Row): Row {
  if (row.task_type !== 'registerToDevice') return row;
  try {
    const { dbId, ...parameters } = JSON.parse(String(row.parameters));
    return { ...row, parameters: JSON.stringify(parameters) };
  } catch {
    return row;
  }
}

/**
 * Whether the unfinished check has all of its photos. If a photo is missing, the check would send the name of the photo
 * instead of the picture.
 */
function isWhole(texts: readonly Row[]): boolean {
  const names = texts.map(({ name }) => name);
  const check = texts.find(({ name }) => name === UNFINISHED_CHECK);
  return (
    !!check &&
    (String(check.value).match(namedPhotos) ?? []).every((name) => names.includes(name.slice(1, -1)))
  );
}

/**
 * Reads the queue, the values that its requests share, and the unfinished check. Returns undefined if there are no
 * tables, because a failed start may have left an empty database.
 *
 * @param isLost whether to give up data that cannot be read now. Otherwise, the promise rejects if they may be readable
 * later.
 */
export async function rescue(database: DatabaseImpl, isLost: boolean): Promise<Rescued | undefined> {
  const damaged = new DamagedDatabase(database, isLost);
  // Without this, a single damaged table definition would make all tables unreadable.
  await damaged.select(rawSql('PRAGMA writable_schema = ON'));
  if (!(await damaged.has('webservice_queue'))) return undefined;
  // In training mode, the real check is in the copy of the table.
  const kept = backupTable('persistant_data');
  const source = (await damaged.has(kept)) ? kept : 'persistant_data';
  const ofCheck = sql`(name = ${UNFINISHED_CHECK} OR name GLOB ${`${UNFINISHED_CHECK}.*`})`;
  return {
    webservice_queue: (await damaged.read('webservice_queue')).map(withoutRegistration),
    webservice_data: await damaged.read('webservice_data'),
    persistant_data: await damaged.read(source, ofCheck),
  };
}

/** Returns the statements that store the rescued data in a new database. */
export const insertRescuedSql = ({ persistant_data = [], ...others }: Rescued): Sql[] => {
  const rescued: Rescued = { ...others, persistant_data: isWhole(persistant_data) ? persistant_data : [] };
  return ([] as Sql[]).concat(
    ...(Object.keys(columns) as Table[]).map((table) =>
      (rescued[table] ?? []).map((row) => {
        // Another version of the app may have other columns.
        const known = columns[table].filter((name) => row[name] != null);
        const values = known.map((name) => sql`${row[name]}`);
        return sql`INSERT OR IGNORE INTO ${rawSql(table)} (${rawSql(known.join(', '))})
          VALUES (${joinSql(values, ', ')})`;
      }),
    ),
  );
};
