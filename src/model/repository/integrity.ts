/*
 * Runs two SQLite checks in one read and turns their rows into texts, one line for each finding.
 * The callbacks only collect rows. The texts are built after the read, when the key definitions
 * needed to name the columns have been collected too.
 */
import type { Row } from '../../device/sqlite/plugin';
import type { TransactionImpl } from '../../device/sqlite/transaction';

interface Violation {
  table: string;
  rowid: number;
  parent: string;
  /** The number of the foreign key in the table. */
  fkid: number;
}

interface ForeignKey {
  id: number;
  from: string;
  table: string;
  to: string;
}

/**
 * A violation in row 7 of `job` could read `job[7]: (tour_id) REFERENCES tour(id)`. If the key is
 * not found, it reads `job[7]: (?) REFERENCES tour(? 0)`, with the key number at the end.
 */
const describe = ({ table, rowid, parent, fkid }: Violation, key?: ForeignKey) =>
  `${table}[${rowid}]: ` +
  (key ? `(${key.from}) REFERENCES ${key.table}(${key.to})` : `(?) REFERENCES ${parent}(? ${fkid})`);

/** Searches for damage, and for rows that refer to missing ones. Both texts are empty if nothing is found. */
export async function findDatabaseFaults(
  read: (body: (transaction: TransactionImpl) => void, options: { allowNesting: true }) => Promise<void>,
): Promise<{ integrity: string; foreignKeys: string }> {
  const damages: string[] = [];
  const violations: Violation[] = [];
  const foreignKeys = new Map<string, ForeignKey[]>();

  await read(
    (transaction) => {
      transaction.execute<Row>('PRAGMA integrity_check;', [], ({ rows }) => {
        for (const { integrity_check: finding } of rows)
          if (finding !== 'ok') damages.push(String(finding).trim());
      });
      transaction.execute<Violation>('PRAGMA foreign_key_check;', [], ({ rows }) => {
        violations.push(...rows);
        // The Set asks for the keys of a table once, however many of its rows are faulty.
        for (const table of new Set(rows.map((row) => row.table)))
          transaction.execute<ForeignKey>(`PRAGMA foreign_key_list(${table});`, [], (keys) => {
            foreignKeys.set(table, keys.rows);
          });
      });
    },
    { allowNesting: true },
  );

  const describeViolation = (violation: Violation) =>
    describe(
      violation,
      foreignKeys.get(violation.table)?.find(({ id }) => id === violation.fkid),
    );
  return {
    integrity: damages.join('\n').trim(),
    foreignKeys: violations.map(describeViolation).join('\n'),
  };
}
