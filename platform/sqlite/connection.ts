import type { Database, PreparedStatement, Sqlite3Static, SqlValue } from '@sqlite.org/sqlite-wasm';
import {
  ExecuteMode,
  type ExecuteRequest,
  type ResultEntry,
  type Row,
  type SQLValue,
} from '../../src/device/sqlite/plugin';
import { DatabaseFile } from './databaseFile';

/** With exclusive locking, which comes first, the log of written pages needs no shared memory. */
const SETTINGS = [
  'PRAGMA locking_mode = exclusive',
  'PRAGMA foreign_keys = off',
  // Tables are rebuilt under temporary names, and references to them must not follow.
  'PRAGMA legacy_alter_table = on',
];

/** What was committed is on disk. */
const LOG_SETTINGS = ['PRAGMA journal_mode = wal', 'PRAGMA synchronous = full'];

/** In pages, when the database rests. One place in the log that cannot be read costs all that follows there. */
const LONGEST_LOG = 50;
/** In milliseconds without a change. */
const REST = 1000;

/** Blanks, semicolons and comments. */
const NOTHING_MORE = /^(?:[\s;]|--[^\n]*(?:\n|$)|\/\*(?:[^*]|\*(?!\/))*\*\/)*$/;

/** Whole numbers beyond the exact range arrive as `bigint`, which JSON and arithmetic refuse. */
const toPlain = (value: SqlValue): unknown => (typeof value === 'bigint' ? Number(value) : value);

const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

/** One open database. */
export class Connection {
  /** A call has begun a transaction and none has ended it, whatever the engine did meanwhile. */
  private begun = false;
  private rowsAdded = false;
  private hasLog = false;
  private rest?: ReturnType<typeof setTimeout>;
  private readonly file: DatabaseFile;

  constructor(
    private readonly sqlite3: Sqlite3Static,
    readonly database: Database,
  ) {
    this.file = new DatabaseFile(sqlite3, database);
    for (const setting of SETTINGS) database.exec(setting);
    if (Number(database.selectValue('PRAGMA schema_version')) > 0) this.startLog();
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

  /** Calls back each time before something new is stored. */
  beforeCommit(callback: () => void): void {
    const commit = () => {
      callback();
      return 0;
    };
    this.sqlite3.capi.sqlite3_commit_hook(this.pointer, commit, 0);
  }

  close(): void {
    clearTimeout(this.rest);
    this.database.close();
  }

  /** The whole database as one file. */
  export(): Uint8Array<ArrayBuffer> {
    const bytes = this.sqlite3.capi.sqlite3_js_db_export(this.pointer);
    // The file stands alone: readers must not look for a log of written pages beside it.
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
      // The one that failed comes first, since the receiver stops there; nothing else of the call took effect
      // or will run.
      const others = executions.map((_, idx) => idx).filter((idx) => idx >= results.length && idx !== failed);
      return [...results, failure(failed), ...others.map(failure)];
    } finally {
      for (const compiled of prepared.values()) compiled.finalize();
    }
  }

  private prepare(sql: string): PreparedStatement {
    const compiled = this.database.prepare(sql);
    // The engine compiles the first statement of a text and leaves out the rest.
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
    // Both figures keep their last value while other statements run.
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

  /** Not before there is something: a full storage has room for a new database once, not twice. */
  startLog(): void {
    try {
      for (const setting of LOG_SETTINGS) this.database.exec(setting);
      this.hasLog = true;
    } catch {
      // The next change tries it again. What is damaged can still be read.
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
      if (this.hasLog) this.takePlace();
      this.database.exec('COMMIT');
    } catch (error) {
      if (this.hasLog) this.file.shorten(size);
      // Left open, it would refuse every later one.
      this.rollback();
      this.overwriteFailed();
      throw error;
    }
    if (!this.hasLog) this.startLog();
    clearTimeout(this.rest);
    this.rest = setTimeout(() => this.shortenLog(), REST);
  }

  /**
   * What goes into the log has its place in the database from the start. Otherwise a full storage would keep it in the log,
   * which could never begin anew, and would take all the room that is made.
   */
  private takePlace(): void {
    const [pages, pageSize] = ['page_count', 'page_size'].map((name) =>
      Number(this.database.selectValue(`PRAGMA ${name}`)),
    );
    this.file.lengthen(pages! * pageSize!);
  }

  /** The log may hold all of a change that has failed, and the next start would take it for one that was made. */
  private overwriteFailed(): void {
    if (!this.hasLog) return;
    try {
      this.database.exec('PRAGMA user_version = 0');
    } catch {
      // What it has written takes the place of that change all the same.
    }
  }

  /** What is in the log goes to its place in the database. Nobody waits for that. */
  private shortenLog(longest = LONGEST_LOG): void {
    try {
      const [, pages, moved] = this.database.selectArray('PRAGMA wal_checkpoint(NOOP)') as number[];
      if (pages! - moved! > longest) this.database.exec('PRAGMA wal_checkpoint');
    } catch {
      // After the next change it is tried again.
    }
  }

  private rollback(): void {
    this.begun = false;
    if (this.inTransaction) this.database.exec('ROLLBACK');
    // On a full storage the next try has room in the log.
    this.shortenLog(0);
  }
}
