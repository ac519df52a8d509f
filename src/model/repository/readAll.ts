import type { Row } from '../../device/sqlite/plugin';
import type { ResultRows } from '../../device/sqlite/transaction';
import type { Repository } from './repository';
import { execute, type Sql } from './sql';

// biome-ignore lint/suspicious/noExplicitAny: each query has rows of its own kind
type AnyRows = ResultRows<any>;

/** Returns the rows of each query. Nothing is written between the queries. */
export async function readAll(repository: Repository, queries: readonly Sql[]): Promise<AnyRows[]> {
  const results: AnyRows[] = [];
  await repository.readTransaction((transaction) => {
    for (const query of queries) execute<Row>(transaction, query, ({ rows }) => results.push(rows));
  });
  return results;
}
