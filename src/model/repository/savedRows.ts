import type { Row } from '../../device/sqlite/plugin';
import type { ColumnValues, QueryBuilder } from './queryBuilder';
import type { Repository } from './repository';
import { SendState } from './sendState';
import { type BoundValue, joinSql, noteRowId, rawSql, type Sql, sql } from './sql';

interface Stored {
  /** 0: it has no row. */
  dbId: number;
}

/** Of the records that are being saved just now. */
const lastSaves = new WeakMap<Stored, Promise<void>>();
/** As they were read for sending. */
const unsentRows = new WeakMap<Stored, Row>();

/** Adds the row of a record, or changes it. */
export const storageOf = (qb: QueryBuilder, table: string, record: Stored, columns: ColumnValues): Sql =>
  record.dbId
    ? qb.updateTable(table, columns, sql`id = ${record.dbId}`)
    : noteRowId(qb.insertIntoTable(table, columns), record);

/** A record that is saved again while its row is being added waits for the id of that row. */
export function saveRow(
  repository: Repository,
  table: string,
  record: Stored,
  columns: ColumnValues,
): Promise<void> {
  const last = lastSaves.get(record);
  const save = async () => {
    if (last) await last.catch(() => undefined);
    await repository.write(storageOf(repository.qb, table, record, columns));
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
    sql`SELECT * FROM ${rawSql(table)} WHERE send_state = ${SendState.SEND_STATE_TO_BE_SENT}
      ORDER BY date_time, id`,
  );
  return rows.map((row) => {
    const record = read(row);
    unsentRows.set(record, row);
    return record;
  });
}

/** The records count as sent, but for those that were saved again after they had been read for it. */
export const readinessOf = (table: string, records: readonly Stored[]): Sql[] =>
  records.map((record) => {
    const row = unsentRows.get(record) ?? { id: record.dbId };
    const isSame = Object.entries(row).map(
      ([column, value]) => sql`${rawSql(column)} IS ${value as BoundValue}`,
    );
    return sql`UPDATE ${rawSql(table)} SET send_state = ${SendState.SEND_STATE_READY}
      WHERE ${joinSql(isSame, ' AND ')}`;
  });
