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
function askAll(repository: Repository): void {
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

/** Returns the queries of these reads without running them. */
function listQuestions(repository: Repository): Sql[] {
  const questions: Sql[] = [];
  const select = (question: Sql) => {
    questions.push(question);
    return new Promise(() => undefined);
  };
  askAll(Object.create(repository, { select: { value: select } }));
  return questions;
}

const toKey = ({ text, values }: Sql): string => JSON.stringify([text, values]);

/**
 * The results of all queries of a start, read in one transaction. Each result is used only once, and all are dropped
 * when something is written.
 */
export class StartAnswers {
  private readonly rows = new Map<string, ResultRows>();
  /** The small texts by name. Null for a longer one. */
  private texts?: Map<string, string | null>;

  constructor(private readonly repository: Repository) {}

  read(transaction: TransactionImpl): void {
    execute<{ name: string; value: string | null }>(transaction, findShortTexts, ({ rows }) => {
      this.texts = new Map(rows.map(({ name, value }) => [name, value] as const));
    });
    for (const question of listQuestions(this.repository))
      execute(transaction, question, ({ rows }) => this.rows.set(toKey(question), rows as ResultRows));
  }

  takeRows(question: Sql): ResultRows | undefined {
    if (this.rows.size === 0) return undefined;
    const key = toKey(question);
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
