import { elapsedTime } from '../../core/time';
import type { DatabaseImpl } from '../../device/sqlite/database';
import { mayPass } from '../../device/sqlite/errors';
import { UNFINISHED_CHECK } from '../data/unfinishedCheck';
import { copyOf } from './practice';
import { type BoundValue, joinSql, rawSql, type Sql, sql } from './sql';

const namedPhotos = new RegExp(`"(${UNFINISHED_CHECK}\\.[^"]+)"`, 'g');

/** What goes over into a new database where the old one is of no use any more. */
const columns = {
  webservice_queue: ['id', 'task_type', 'parameters', 'send_tries', 'unique_request_id'],
  webservice_data: ['name', 'value'],
  persistant_data: ['name', 'value'],
} as const;

/** In milliseconds. After that, no place that cannot be read is searched any further: the driver waits. */
const LONGEST_SEARCH = 1000;

const powers = Array.from({ length: 50 }, (_, exponent) => 2 ** exponent);
/** Where ids are looked for first when nobody knows the next one: most of them are small. */
const landmarks = [...powers.map((power) => -power).reverse(), 0, ...powers];

/** A range without its first id, in parts. */
function divide(first: number, end: number): [first: number, end: number][] {
  const inside = landmarks.filter((mark) => mark > first + 1 && mark < end);
  const borders = inside.length > 0 ? inside : [Math.ceil((first + 1 + end) / 2)];
  return [...borders, end].map((border, index) => [borders[index - 1] ?? first + 1, border]);
}

type Table = keyof typeof columns;
type Row = Record<string, BoundValue>;
export type Rescued = { [Name in Table]?: Row[] };

/** Reads what the app has stored, from a database of which some places cannot be read, or that has another form. */
class Wreck {
  private searched = 0;

  constructor(
    private readonly database: DatabaseImpl,
    private readonly isLost: boolean,
  ) {}

  /** @param source has the rows in the place of the table */
  async read(source: string, condition = sql`1`): Promise<Row[]> {
    const rows: Row[] = [];
    for (const id of await this.listIds(source)) {
      const query = sql`SELECT * FROM ${rawSql(source)} WHERE rowid = ${id} AND ${condition}`;
      // One that cannot be read costs only itself.
      rows.push(...((await this.select<Row>(query)) ?? []));
    }
    return rows;
  }

  /** Also when nothing of it can be read, or nobody knows. */
  async has(table: string): Promise<boolean> {
    const found = await this.select(sql`SELECT 1 FROM sqlite_master WHERE name = ${table}`);
    return !found || found.length > 0;
  }

  /**
   * A place that cannot be read ends the walk through the table, and nobody knows which ids it holds. So the rest is
   * divided again and again, until readable rows are found wherever they are.
   */
  private async listIds(table: string): Promise<number[]> {
    const ids: number[] = [];
    const ranges = [[landmarks[0]!, landmarks[landmarks.length - 1]!]];
    // The list grows on the way.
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
          if (this.searched < LONGEST_SEARCH) ranges.push(...divide(next, end!));
        }
        if (!rows?.[0]) break;
        ids.push(rows[0].id);
        next = rows[0].id + 1;
      }
    }
    return ids;
  }

  /** Gives nothing where a place is lost. */
  async select<Found>({ text, values }: Sql): Promise<Found[] | undefined> {
    return this.database.execute<Found>(text, values).then(
      ({ rows }) => rows,
      (error) => {
        if (mayPass(error) && !this.isLost) throw error;
        return undefined;
      },
    );
  }
}

/** The registration that it belongs to stays behind, and its number will be that of another one. */
function withoutRegistration(row: Row): Row {
  if (row.task_type !== 'registerToDevice') return row;
  try {
    const { dbId, ...parameters } = JSON.parse(String(row.parameters));
    return { ...row, parameters: JSON.stringify(parameters) };
  } catch {
    return row;
  }
}

/** Without one of its photos the check would send the name of that photo as a picture. */
function isWhole(texts: readonly Row[]): boolean {
  const names = texts.map(({ name }) => name);
  const check = texts.find(({ name }) => name === UNFINISHED_CHECK);
  return (
    !!check &&
    (String(check.value).match(namedPhotos) ?? []).every((name) => names.includes(name.slice(1, -1)))
  );
}

/**
 * Reads what waits for the back-end, the ids that it needs, and the open check. Gives nothing when there are no tables: a
 * start that failed may have left an empty database.
 *
 * @param isLost whether what the storage does not give now is lost; otherwise this fails there
 */
export async function rescue(database: DatabaseImpl, isLost: boolean): Promise<Rescued | undefined> {
  const wreck = new Wreck(database, isLost);
  // Otherwise a single table whose form is lost would close all others.
  await wreck.select(rawSql('PRAGMA writable_schema = ON'));
  if (!(await wreck.has('webservice_queue'))) return undefined;
  // In training mode the real check is kept aside.
  const kept = copyOf('persistant_data');
  const source = (await wreck.has(kept)) ? kept : 'persistant_data';
  const ofCheck = sql`(name = ${UNFINISHED_CHECK} OR name GLOB ${`${UNFINISHED_CHECK}.*`})`;
  return {
    webservice_queue: (await wreck.read('webservice_queue')).map(withoutRegistration),
    webservice_data: await wreck.read('webservice_data'),
    persistant_data: await wreck.read(source, ofCheck),
  };
}

/** Puts it into a new database. */
export const storageOf = ({ persistant_data = [], ...others }: Rescued): Sql[] => {
  const rescued: Rescued = { ...others, persistant_data: isWhole(persistant_data) ? persistant_data : [] };
  return ([] as Sql[]).concat(
    ...(Object.keys(columns) as Table[]).map((table) =>
      (rescued[table] ?? []).map((row) => {
        // Another version may have others.
        const known = columns[table].filter((name) => row[name] != null);
        const values = known.map((name) => sql`${row[name]}`);
        return sql`INSERT OR IGNORE INTO ${rawSql(table)} (${rawSql(known.join(', '))})
          VALUES (${joinSql(values, ', ')})`;
      }),
    ),
  );
};
