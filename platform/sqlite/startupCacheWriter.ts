import { ExecuteMode, type ExecuteRequest, type ResultEntry } from '../../src/device/sqlite/plugin';
import type { Connection } from './connection';
import type { StartupCacheFile } from './startupCacheFile';

/** Milliseconds after the last change of the database until the answers are stored. */
const IDLE_TIME = 1000;
/**
 * The answers may have at most this many rows in total, because after each change of the database, all queries run
 * again and all answers are stored again.
 */
const MOST_ROWS = 500;
/** The greatest length of all answers together, as JSON. */
const LONGEST = 200_000;

const isQuery = ({ mode, statements }: ExecuteRequest): boolean =>
  mode === ExecuteMode.Plain && statements.every((text) => /^\s*SELECT\b/i.test(text));

const countRows = (answer: ResultEntry[]): number =>
  answer.reduce((sum, { rows = [] }) => sum + rows.length, 0);

/** Whether an answer can be stored. Failures are not stored, and JSON cannot contain bytes. */
const canBeKept = ({ type, rows = [] }: ResultEntry): boolean =>
  type === 'success' && rows.every((row) => Object.values(row).every((value) => !ArrayBuffer.isView(value)));

/**
 * Stores the answers to all queries of a start until its first page. The next start has the same queries, and gets the
 * stored answers without waiting for the database engine. They are deleted before each change of the database, and
 * stored again when it has not changed for a second. So they are either right or missing, even if the app is killed.
 */
export class StartupCacheWriter {
  private readonly queries: ExecuteRequest[] = [];
  private isStarting: boolean;
  private isComplete = true;
  private rows = 0;
  private connection?: Connection;
  private idleTimer?: ReturnType<typeof setTimeout>;

  /** @param name the database that the app opens first; empty on other pages, which store no answers */
  constructor(
    private readonly file: StartupCacheFile,
    private readonly name: string,
  ) {
    this.isStarting = !!name;
  }

  take(request: ExecuteRequest, answer: ResultEntry[], connection: Connection): void {
    if (!this.isStarting || request.name !== this.name) return;
    if (!this.file.agrees(request, answer)) this.file.forget();
    this.connection = connection;
    this.rows += countRows(answer);
    if (isQuery(request) && this.rows <= MOST_ROWS) this.queries.push(request);
    else this.isStarting = this.isComplete = false;
    this.keepLater();
  }

  end(): void {
    this.isStarting = false;
  }

  /** Deletes the stored answers, because the database is about to change. */
  forget(name: string): void {
    if (name === this.file.kept?.name) this.file.forget();
    if (name === this.name && this.connection) this.keepLater();
  }

  private keepLater(): void {
    clearTimeout(this.idleTimer);
    this.idleTimer = setTimeout(() => this.keep(this.connection!), IDLE_TIME);
  }

  private keep(connection: Connection): void {
    if (!connection.isOpen) return;
    // The answers are stored later, because now they could contain changes that are never committed.
    if (connection.inTransaction) {
      this.keepLater();
      return;
    }
    const answers = this.queries.map((query) => [query, connection.execute(query)] as const);
    const canKeep = answers.every(([, answer]) => answer.every(canBeKept));
    if (!canKeep || JSON.stringify(answers).length > LONGEST) {
      // This run of the app stores no answers any more.
      this.queries.length = answers.length = 0;
      this.isStarting = this.isComplete = false;
    }
    this.file.keep({ name: this.name, isComplete: this.isComplete, answers });
  }
}
