import type { StatementResult, TransactionImpl } from '../../device/sqlite/transaction';

/** So many fit into one statement, however old the engine is. */
export const MAX_VALUES = 500;

/** What a placeholder takes; nothing is stored as NULL, a flag as 1 or 0. */
export type BoundValue = string | number | boolean | null | undefined;

const valuesOf = (pieces: readonly Sql[]): BoundValue[] =>
  ([] as BoundValue[]).concat(...pieces.map(({ values }) => values));

/** A piece of SQL with the values of its placeholders in their order. */
export class Sql {
  constructor(
    readonly text: string,
    readonly values: readonly BoundValue[] = [],
    /** Gets the result of the statement once its transaction has taken effect. */
    readonly note?: (result: StatementResult) => void,
  ) {}
}

/** sql`SELECT value FROM persistant_data WHERE name = ${name}`: values are bound, pieces of SQL become part of it. */
export function sql(texts: TemplateStringsArray, ...inserts: (BoundValue | Sql)[]): Sql {
  const pieces = inserts.map((insert) => (insert instanceof Sql ? insert : new Sql('?', [insert])));
  return new Sql(
    texts.reduce((text, next, index) => text + pieces[index - 1].text + next),
    valuesOf(pieces),
  );
}

/** The name of a table or a column, or other SQL of the program's own. Nothing from outside may pass here. */
export const rawSql = (text: string): Sql => new Sql(text);

export const joinSql = (pieces: readonly Sql[], separator: string): Sql =>
  new Sql(pieces.map(({ text }) => text).join(separator), valuesOf(pieces));

/** The id of the row that it adds goes to the record; 0 when it adds none. */
export const noteRowId = ({ text, values }: Sql, record: { dbId: number }): Sql =>
  new Sql(text, values, ({ insertId = 0 }) => {
    record.dbId = insertId;
  });

/** Whether a column holds one of the values. */
export function isOneOf(column: string, values: readonly BoundValue[]): Sql {
  const list = joinSql(
    values.map((value) => sql`${value}`),
    ', ',
  );
  return sql`${rawSql(column)} IN (${list})`;
}

/** Chooses the rows that meet all conditions; without any, every row. */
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
