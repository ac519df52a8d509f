import type { Row } from '../../device/sqlite/plugin';
import type { ColumnValues } from './queryBuilder';
import type { Repository } from './repository';
import { SendState } from './sendState';
import { type BoundValue, joinSql, noteRowId, rawSql, Sql, sql } from './sql';

const { SEND_STATE_READY, SEND_STATE_TO_BE_SENT } = SendState;

interface Stored {
  /** 0 if the record has no row. */
  dbId: number;
}

/** The last save of each record that is being saved now. */
const lastSaves = new WeakMap<Stored, Promise<void>>();
/** The rows of records as they were read for sending. */
const unsentRows = new WeakMap<Stored, Row>();

/** How the row of a record is found if the record's own row was deleted. */
export interface Identity {
  /** Condition for the row of a newer record for the same message, loading unit or item. */
  isSame: Sql;
  /** Whether the record gets a new row if there is no row for which `isSame` is true. */
  recreateIfDeleted: boolean;
  /**
   * Condition that the record's row contains a different entry. If that entry is unsent, its row is kept, and the
   * record gets a new row.
   */
  isOther?: Sql;
}

/** Returns the statement that adds or changes the row of a record. */
export function saveRowSql(
  repository: Repository,
  table: string,
  record: Stored,
  columns: ColumnValues,
  { isSame, recreateIfDeleted, isOther }: Identity,
): Sql {
  const { qb } = repository;
  const { dbId } = record;
  if (!dbId)
    return noteRowId(qb.insertIntoTable(table, { id: repository.nextAutoId(table), ...columns }), record);
  const rows = rawSql(table);
  const successor = sql`SELECT MAX(id) FROM ${rows}
    WHERE ${isSame} AND NOT EXISTS (SELECT 1 FROM ${rows} WHERE id = ${dbId})`;
  if (!recreateIfDeleted) return qb.updateTable(table, columns, sql`id IN (${dbId}, (${successor}))`);
  const isUnsent = sql`send_state = ${SEND_STATE_TO_BE_SENT}`;
  const next = isOther
    ? sql`SELECT ${repository.nextAutoId(table)} FROM ${rows} WHERE id = ${dbId} AND ${isUnsent} AND ${isOther}`
    : rawSql('NULL');
  const id = sql`COALESCE((${successor}), (${next}), ${dbId})`;
  const isWaiting = sql`SELECT 1 FROM ${rows} WHERE id = ${id} AND ${isUnsent}`;
  // Data from the back-end do not replace an unsent entry, because the back-end does not know it yet.
  const isFree = columns.send_state === SEND_STATE_READY ? sql`WHERE NOT EXISTS (${isWaiting})` : undefined;
  const { text, values } = qb.replaceInTable(table, { id, ...columns }, isFree);
  return new Sql(text, values, ({ insertId }) => {
    record.dbId = insertId || dbId;
  });
}

/** Saves a record. If it is still being saved, this waits for the id of its row. */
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
    await repository.write(saveRowSql(repository, table, record, columns, identity));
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
 * Returns the statements that mark records as sent, except for those that were saved again after they had been read for
 * sending.
 *
 * @param added columns that do not count as changes, because they may be filled in later
 */
export const markSentSql = (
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
