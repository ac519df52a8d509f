import type { Database, PreparedStatement, Sqlite3Static, SqlValue } from '@sqlite.org/sqlite-wasm';
import {
  ExecuteMode,
  type ExecuteRequest,
  type ResultEntry,
  type Row,
  type SQLValue,
} from '../../src/device/sqlite/plugin';
import { DatabaseFile } from './databaseFile';

/**
 * The settings of every connection. Exclusive locking comes first, because the write-ahead log then needs no shared
 * memory.
 */
const SETTINGS = [
  'PRAGMA locking_mode = exclusive',
  'PRAGMA foreign_keys = off',
  // Tables are renamed while they are rebuilt. References in other tables must not change with the name.
  'PRAGMA legacy_alter_table = on',
];

/** Statements that switch the write-ahead log on, and let each commit wait until its data are on the disk. */
const WAL_SETTINGS = ['PRAGMA journal_mode = wal', 'PRAGMA synchronous = full'];

/**
 * The most pages that stay in the write-ahead log while the database is not used. If a part of the log cannot be read,
 * everything after it is lost.
 */
const MAX_WAL_PAGES = 50;
/** Milliseconds after the last change until the write-ahead log is shortened, so that no call waits for that. */
const IDLE_TIME = 1000;

/** Matches a text that contains only blanks, semicolons and comments. */
const NOTHING_MORE = /^(?:[\s;]|--[^\n]*(?:\n|$)|\/\*(?:[^*]|\*(?!\/))*\*\/)*$/;

/**
 * Converts `bigint` to `number`, because a `bigint` cannot be written as JSON or added to other numbers. The engine
 * returns it for very large integers.
 */
const toPlain = (value: SqlValue): unknown => (typeof value === 'bigint' ? Number(value) : value);

const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

/** An open database. */
export class Connection {
  /**
   * Whether a call has begun a transaction, and no call has ended it. After an error, the engine may have ended the
   * transaction by itself.
   */
  private begun = false;
  private rowsAdded = false;
  private hasWal = false;
  private idleTimer?: ReturnType<typeof setTimeout>;
  private readonly file: DatabaseFile;

  constructor(
    private readonly sqlite3: Sqlite3Static,
    readonly database: Database,
  ) {
    this.file = new DatabaseFile(sqlite3, database);
    for (const setting of SETTINGS) database.exec(setting);
    if (Number(database.selectValue('PRAGMA schema_version')) > 0) this.startWal();
    const { SQLITE_INSERT, sqlite3_update_hook } = sqlite3.capi;
    sqlite3_update_hook(
      this.pointer,
      (_context, operation) => {
        if (operation === SQLITE_INSERT) this.rowsAdded = true;
      },
      0,
    );
  }

  private get pointer(): number {
    return this.database.pointer!;
  }

  get isOpen(): boolean {
    return this.database.isOpen();
  }

  get inTransaction(): boolean {
    return this.sqlite3.capi.sqlite3_get_autocommit(this.pointer) === 0;
  }

  /** Calls the function before each commit. */
  beforeCommit(callback: () => void): void {
    const commit = () => {
      callback();
      return 0;
    };
    this.sqlite3.capi.sqlite3_commit_hook(this.pointer, commit, 0);
  }

  close(): void {
    clearTimeout(this.idleTimer);
    this.database.close();
  }

  /** Returns the whole database as one file. */
  export(): Uint8Array<ArrayBuffer> {
    const bytes = this.sqlite3.capi.sqlite3_js_db_export(this.pointer);
    // Marks the file as one without a write-ahead log, because the copy has none.
    if (bytes.length > 0) bytes.fill(1, 18, 20);
    return bytes;
  }

  execute(request: ExecuteRequest): ResultEntry[] {
    switch (request.mode) {
      case ExecuteMode.Commit:
        this.commit();
        return [];
      case ExecuteMode.Rollback:
        this.rollback();
        return [];
      default:
        return this.run(request);
    }
  }

  private run({ mode, statements, executions }: ExecuteRequest): ResultEntry[] {
    const results: ResultEntry[] = [];
    const prepared = new Map<number, PreparedStatement>();
    try {
      if (mode !== ExecuteMode.Plain) this.begin();
      for (const [statement, ...params] of executions) {
        if (this.begun && !this.inTransaction) throw new Error('The transaction has ended');
        const compiled = prepared.get(statement) ?? this.prepare(statements[statement]!);
        prepared.set(statement, compiled);
        results.push({ idx: results.length, type: 'success', ...this.step(compiled, params) });
      }
      if (mode === ExecuteMode.Atomic) this.commit();
      return results;
    } catch (error) {
      if (executions.length === 0) throw error;
      const failed = Math.min(results.length, executions.length - 1);
      const message = messageOf(error);
      const statement = statements[executions[failed]?.[0] ?? 0];
      const failure = (idx: number): ResultEntry => ({ idx, type: 'failure', message, statement });
      if (mode === ExecuteMode.Atomic) {
        this.rollback();
        results.length = 0;
      }
      // Returns the successes, then the failures. The execution that has failed is the first failure, because the
      // receiver reads no further. All others were rolled back or not run.
      const others = executions.map((_, idx) => idx).filter((idx) => idx >= results.length && idx !== failed);
      return [...results, failure(failed), ...others.map(failure)];
    } finally {
      for (const compiled of prepared.values()) compiled.finalize();
    }
  }

  private prepare(sql: string): PreparedStatement {
    const compiled = this.database.prepare(sql);
    // The engine compiles only the first statement of a text and ignores the rest.
    const own = this.sqlite3.capi.sqlite3_sql(compiled.pointer!);
    if (NOTHING_MORE.test(sql.slice(own.length))) return compiled;
    compiled.finalize();
    throw new Error('More than one statement in a text');
  }

  private step(statement: PreparedStatement, params: SQLValue[]): Partial<ResultEntry> {
    const changesBefore = this.database.changes(true);
    this.rowsAdded = false;
    if (params.length > 0) statement.bind(params);
    const names = statement.columnCount > 0 ? statement.getColumnNames() : [];
    const rows: Row[] = [];
    while (statement.step()) {
      const values = statement.get([]);
      const row: Row = {};
      for (const [column, name] of names.entries()) row[name] = toPlain(values[column]!);
      rows.push(row);
    }
    statement.reset(true);
    // If a statement changes nothing, the engine still returns the number of changes and the last row id of an earlier
    // statement.
    const changed = this.database.changes(true) !== changesBefore;
    return {
      rows,
      rowsAffected: changed ? Number(this.database.changes()) : 0,
      insertId: this.addedRowId(),
    };
  }

  private addedRowId(): number | undefined {
    if (!this.rowsAdded) return undefined;
    return Number(this.sqlite3.capi.sqlite3_last_insert_rowid(this.pointer));
  }

  /**
   * Switches the write-ahead log on. A new database gets the log after its first commit. With a log, the new content
   * would be stored twice, and a full storage has no room for that.
   */
  startWal(): void {
    try {
      for (const setting of WAL_SETTINGS) this.database.exec(setting);
      this.hasWal = true;
    } catch {
      // The next commit tries again to switch the write-ahead log on. Even a damaged database can be read without it.
    }
  }

  private begin(): void {
    this.begun = true;
    this.database.exec('BEGIN');
  }

  private commit(): void {
    this.begun = false;
    const { size } = this.file;
    try {
      if (this.hasWal) this.reserveSpace();
      this.database.exec('COMMIT');
    } catch (error) {
      if (this.hasWal) this.file.shorten(size);
      // If the transaction stayed open, no later one could begin.
      this.rollback();
      this.overwriteFailed();
      throw error;
    }
    if (!this.hasWal) this.startWal();
    clearTimeout(this.idleTimer);
    this.idleTimer = setTimeout(() => this.shortenWal(), IDLE_TIME);
  }

  /**
   * Makes the database file large enough for everything that is in the log. Otherwise a full storage could not move the
   * pages from the log to the database. The log would never become empty, and would use all room that becomes free.
   */
  private reserveSpace(): void {
    const [pages, pageSize] = ['page_count', 'page_size'].map((name) =>
      Number(this.database.selectValue(`PRAGMA ${name}`)),
    );
    this.file.lengthen(pages! * pageSize!);
  }

  /**
   * Overwrites a failed change in the log. The log may contain it completely, and the next start would treat it as
   * committed.
   */
  private overwriteFailed(): void {
    if (!this.hasWal) return;
    try {
      this.database.exec('PRAGMA user_version = 0');
    } catch {
      // Even a failed attempt has overwritten the change.
    }
  }

  /** Moves the pages of the log to the database file if there are more than `longest`. */
  private shortenWal(longest = MAX_WAL_PAGES): void {
    try {
      const [, pages, moved] = this.database.selectArray('PRAGMA wal_checkpoint(NOOP)') as number[];
      if (pages! - moved! > longest) this.database.exec('PRAGMA wal_checkpoint');
    } catch {
      // The log is shortened after the next change instead.
    }
  }

  private rollback(): void {
    this.begun = false;
    if (this.inTransaction) this.database.exec('ROLLBACK');
    // On a full storage, this makes room in the log for the next attempt.
    this.shortenWal(0);
  }
}
