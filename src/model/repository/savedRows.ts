import type { Row } from '../../device/sqlite/plugin';
import type { ColumnValues } from './queryBuilder';
import type { Repository } from './repository';
import { SendState } from './sendState';
import { type BoundValue, joinSql, noteRowId, rawSql, Sql, sql } from './sql';

const { SEND_STATE_READY, SEND_STATE_TO_BE_SENT } = SendState;

interface Stored {
  /** 0: it has no row. */
  dbId: number;
}

/** Of the records that are being saved just now. */
const lastSaves = new WeakMap<Stored, Promise<void>>();
/** As they were read for sending. */
const unsentRows = new WeakMap<Stored, Row>();

/** For records that outlive their rows. */
export interface Identity {
  /** Finds the row that another record of the same thing has got since. */
  isSame: Sql;
  /** Where there is none, the record gets a row again. */
  comesBack: boolean;
  /** An unsent row like this tells something else. It stays, and the record goes on in a new one. */
  isOther?: Sql;
}

/** Adds the row of a record, or changes it. */
export function storageOf(
  repository: Repository,
  table: string,
  record: Stored,
  columns: ColumnValues,
  { isSame, comesBack, isOther }: Identity,
): Sql {
  const { qb } = repository;
  const { dbId } = record;
  if (!dbId)
    return noteRowId(qb.insertIntoTable(table, { id: repository.nextAutoId(table), ...columns }), record);
  const rows = rawSql(table);
  const successor = sql`SELECT MAX(id) FROM ${rows}
    WHERE ${isSame} AND NOT EXISTS (SELECT 1 FROM ${rows} WHERE id = ${dbId})`;
  if (!comesBack) return qb.updateTable(table, columns, sql`id IN (${dbId}, (${successor}))`);
  const isUnsent = sql`send_state = ${SEND_STATE_TO_BE_SENT}`;
  const next = isOther
    ? sql`SELECT ${repository.nextAutoId(table)} FROM ${rows} WHERE id = ${dbId} AND ${isUnsent} AND ${isOther}`
    : rawSql('NULL');
  const id = sql`COALESCE((${successor}), (${next}), ${dbId})`;
  const isWaiting = sql`SELECT 1 FROM ${rows} WHERE id = ${id} AND ${isUnsent}`;
  // What the back-end told before it has heard of an entry does not take its place.
  const isFree = columns.send_state === SEND_STATE_READY ? sql`WHERE NOT EXISTS (${isWaiting})` : undefined;
  const { text, values } = qb.replaceInTable(table, { id, ...columns }, isFree);
  return new Sql(text, values, ({ insertId }) => {
    record.dbId = insertId || dbId;
  });
}

/** A record that is saved again while its row is being added waits for the id of that row. */
export function saveRow(
  repository: Repository,
  table: string,
  record: Stored,
  columns: ColumnValues,
  identity: Identity,
): Promise<void> {
  const last = lastSaves.get(record);
  const save = async () => {
    if (last) await last.catch(() => undefined);
    await repository.write(storageOf(repository, table, record, columns, identity));
  };
  const saving = save();
  const end = () => {
    if (lastSaves.get(record) === saving) lastSaves.delete(record);
  };
  saving.then(end, end);
  lastSaves.set(record, saving);
  return saving;
}

export async function selectUnsent<T extends Stored>(
  repository: Repository,
  table: string,
  read: (row: Row) => T,
): Promise<T[]> {
  const rows = await repository.select(
    sql`SELECT * FROM ${rawSql(table)} WHERE send_state = ${SEND_STATE_TO_BE_SENT}
      ORDER BY date_time, id`,
  );
  return rows.map((row) => {
    const record = read(row);
    unsentRows.set(record, row);
    return record;
  });
}

/**
 * The records count as sent, but for those that were saved again after they had been read for it.
 *
 * @param added columns that are also filled in later, which makes no other record
 */
export const readinessOf = (
  table: string,
  records: readonly Stored[],
  added: readonly string[] = [],
): Sql[] =>
  records.map((record) => {
    const row = unsentRows.get(record) ?? { id: record.dbId };
    const compared = Object.entries(row).filter(([column]) => !added.includes(column));
    const isSame = compared.map(([column, value]) => sql`${rawSql(column)} IS ${value as BoundValue}`);
    return sql`UPDATE ${rawSql(table)} SET send_state = ${SEND_STATE_READY}
      WHERE ${joinSql(isSame, ' AND ')}`;
  });
