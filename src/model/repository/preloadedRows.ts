import type { ResultRows, TransactionImpl } from '../../device/sqlite/transaction';
import type { Repository } from './repository';
import { SendState } from './sendState';
import { execute, type Sql, sql } from './sql';

/** Longer texts are not read at the start, only when they are needed. */
const LONGEST_TEXT = 10_000;

const findShortTexts = sql`SELECT name, CASE WHEN length(value) <= ${LONGEST_TEXT} THEN value END AS value
  FROM persistant_data`;

/**
 * Calls all reads that every start needs, except for the small texts. A read that is missing here still works, but
 * makes the start slower.
 */
function callStartupReads(repository: Repository): void {
  repository.fetchAutoIds();
  repository.loadTourState();
  repository.loadMasterData({}, true);
  repository.loadWebserviceData();
  repository.loadRegistration();
  repository.loadTrailerData();
  repository.loadOnlineTasks();
  repository.retrieveNumberOfUnreadMessages();
  repository.getProcessingsBySendState(SendState.SEND_STATE_TO_BE_SENT);
  repository.hasTours();
}

/** Returns the queries of `callStartupReads` without running them. */
function listStartupQueries(repository: Repository): Sql[] {
  const queries: Sql[] = [];
  const select = (query: Sql) => {
    queries.push(query);
    return new Promise(() => undefined);
  };
  callStartupReads(Object.create(repository, { select: { value: select } }));
  return queries;
}

const toKey = ({ text, values }: Sql): string => JSON.stringify([text, values]);

/**
 * The results of all queries of a start, read in one transaction. Each result is used only once, and all are dropped
 * when something is written.
 */
export class PreloadedRows {
  private readonly rows = new Map<string, ResultRows>();
  /** The small texts by name. Null stands for a longer text, which was not read. */
  private texts?: Map<string, string | null>;

  constructor(private readonly repository: Repository) {}

  read(transaction: TransactionImpl): void {
    execute<{ name: string; value: string | null }>(transaction, findShortTexts, ({ rows }) => {
      this.texts = new Map(rows.map(({ name, value }) => [name, value] as const));
    });
    for (const query of listStartupQueries(this.repository))
      execute(transaction, query, ({ rows }) => this.rows.set(toKey(query), rows as ResultRows));
  }

  takeRows(query: Sql): ResultRows | undefined {
    if (this.rows.size === 0) return undefined;
    const key = toKey(query);
    const rows = this.rows.get(key);
    this.rows.delete(key);
    return rows;
  }

  /** Returns the stored texts by their names, or undefined if some of them have not been read. */
  getTexts(names: string[]): Map<string, string> | undefined {
    const { texts } = this;
    if (!texts || names.some((name) => texts.get(name) === null)) return undefined;
    return new Map(names.filter((name) => texts.has(name)).map((name) => [name, texts.get(name)!] as const));
  }

  forget(): void {
    this.rows.clear();
    this.texts = undefined;
  }
}
