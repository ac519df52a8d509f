import type { StatementResult, TransactionImpl } from '../../device/sqlite/transaction';

/** The number of values that fit into one statement, even in old engines. */
export const MAX_VALUES = 500;

/** A value for a placeholder. Undefined is stored as NULL, and a boolean as 1 or 0. */
export type BoundValue = string | number | boolean | null | undefined;

const valuesOf = (pieces: readonly Sql[]): BoundValue[] =>
  ([] as BoundValue[]).concat(...pieces.map(({ values }) => values));

/** A piece of SQL with the values of its placeholders in their order. */
export class Sql {
  constructor(
    readonly text: string,
    readonly values: readonly BoundValue[] = [],
    /** Called with the result of the statement when its transaction has succeeded. */
    readonly note?: (result: StatementResult) => void,
  ) {}
}

/**
 * Builds a statement, as in sql`SELECT value FROM persistant_data WHERE name = ${name}`. Values are bound to
 * placeholders, and pieces of SQL are inserted.
 */
export function sql(texts: TemplateStringsArray, ...inserts: (BoundValue | Sql)[]): Sql {
  const pieces = inserts.map((insert) => (insert instanceof Sql ? insert : new Sql('?', [insert])));
  return new Sql(
    texts.reduce((text, next, index) => text + pieces[index - 1].text + next),
    valuesOf(pieces),
  );
}

/**
 * Returns a piece of SQL that is inserted as it is, such as the name of a table. Never use it for data from outside.
 */
export const rawSql = (text: string): Sql => new Sql(text);

export const joinSql = (pieces: readonly Sql[], separator: string): Sql =>
  new Sql(pieces.map(({ text }) => text).join(separator), valuesOf(pieces));

/** Returns a statement that also sets the row id of a record when its row is added. The id is 0 if no row is added. */
export const noteRowId = ({ text, values }: Sql, record: { dbId: number }): Sql =>
  new Sql(text, values, ({ insertId = 0 }) => {
    record.dbId = insertId;
  });

/** Returns the condition that a column has one of the values. */
export function isOneOf(column: string, values: readonly BoundValue[]): Sql {
  const list = joinSql(
    values.map((value) => sql`${value}`),
    ', ',
  );
  return sql`${rawSql(column)} IN (${list})`;
}

/** Returns a WHERE clause for the rows that meet all conditions. Without conditions, it is empty. */
export const where = (conditions: readonly Sql[]): Sql =>
  conditions.length > 0 ? sql`WHERE ${joinSql(conditions, ' AND ')}` : rawSql('');

/** Queues a statement on a transaction. */
export function execute<T>(
  transaction: TransactionImpl,
  { text, values }: Sql,
  success?: (result: StatementResult<T>) => void,
): void {
  transaction.execute<T>(text, values, success);
}
