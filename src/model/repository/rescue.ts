import type { DatabaseImpl } from '../../device/sqlite/database';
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

type Table = keyof typeof columns;
type Row = Record<string, BoundValue>;
export type Rescued = { [Name in Table]?: Row[] };

/** Reads what the app has stored, from a database of which some places cannot be read, or that has another form. */
class Wreck {
  constructor(private readonly database: DatabaseImpl) {}

  /** @param source has the rows in the place of the table */
  async read(table: Table, source: string = table, condition = sql`1`): Promise<Row[]> {
    const rows: Row[] = [];
    for (const id of await this.listIds(source)) {
      const query = sql`SELECT ${rawSql(columns[table].join(', '))} FROM ${rawSql(source)}
        WHERE rowid = ${id} AND ${condition}`;
      // One that cannot be read costs only itself.
      rows.push(...((await this.select<Row>(query)) ?? []));
    }
    return rows;
  }

  async has(table: string): Promise<boolean> {
    return !!(await this.select(sql`SELECT 1 FROM ${rawSql(table)} LIMIT 1`));
  }

  /** A place that cannot be read ends each walk through the table. So there is one from each end. */
  private async listIds(table: string): Promise<number[]> {
    const ids: number[] = [];
    const walk = async (isForward: boolean, found: number[]) => {
      const [comparison, order] = isForward ? ['>', 'ASC'] : ['<', 'DESC'];
      for (;;) {
        const last = found[found.length - 1];
        const rest = last === undefined ? sql`1` : sql`rowid ${rawSql(comparison)} ${last}`;
        const rows = await this.select<{ id: number }>(
          sql`SELECT rowid AS id FROM ${rawSql(table)} WHERE ${rest} ORDER BY rowid ${rawSql(order)} LIMIT 1`,
        );
        const id = rows?.[0]?.id;
        if (id === undefined || ids.includes(id)) return !!rows;
        found.push(id);
      }
    };
    if (await walk(true, ids)) return ids;
    const others: number[] = [];
    await walk(false, others);
    return [...ids, ...others.reverse()];
  }

  private async select<Found>({ text, values }: Sql): Promise<Found[] | undefined> {
    return this.database.execute<Found>(text, values).then(
      ({ rows }) => rows,
      () => undefined,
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

/** Reads what waits for the back-end, the ids that it needs, and the open check. */
export async function rescue(database: DatabaseImpl): Promise<Rescued> {
  const wreck = new Wreck(database);
  // In training mode the real check is kept aside.
  const kept = copyOf('persistant_data');
  const source = (await wreck.has(kept)) ? kept : 'persistant_data';
  const ofCheck = sql`(name = ${UNFINISHED_CHECK} OR name GLOB ${`${UNFINISHED_CHECK}.*`})`;
  const check = await wreck.read('persistant_data', source, ofCheck);
  return {
    webservice_queue: (await wreck.read('webservice_queue')).map(withoutRegistration),
    webservice_data: await wreck.read('webservice_data'),
    persistant_data: isWhole(check) ? check : [],
  };
}

/** Puts it into a new database. */
export const storageOf = (rescued: Rescued): Sql[] =>
  ([] as Sql[]).concat(
    ...(Object.keys(columns) as Table[]).map((table) =>
      (rescued[table] ?? []).map((row) => {
        const values = columns[table].map((name) => sql`${row[name]}`);
        return sql`INSERT OR IGNORE INTO ${rawSql(table)} (${rawSql(columns[table].join(', '))})
          VALUES (${joinSql(values, ', ')})`;
      }),
    ),
  );
