import type { Database } from '@sqlite.org/sqlite-wasm';
import type { ReportingPlugin, ReportingQuery } from '../plugins';
import type { Connection } from './connection';

type Entry = Record<string, string | number>;
type Limits = Parameters<ReportingPlugin['configure']>[0];

/** A table for entries of one kind. The id of a deleted entry is never used again. */
class EntryTable {
  private readonly columns: string;

  constructor(
    private readonly database: Database,
    private readonly name: string,
    private readonly fields: string[],
  ) {
    this.columns = fields.map((field) => `"${field}"`).join();
    database.exec(
      `CREATE TABLE IF NOT EXISTS ${name} (id INTEGER PRIMARY KEY AUTOINCREMENT, ${this.columns})`,
    );
    database.exec(`CREATE INDEX IF NOT EXISTS ${name}_timestamp ON ${name} (timestamp)`);
  }

  insert(entries: Entry[]): void {
    const values = this.fields.map(() => '?').join();
    const statement = this.database.prepare(`INSERT INTO ${this.name} (${this.columns}) VALUES (${values})`);
    try {
      this.database.transaction(() => {
        for (const entry of entries)
          statement.bind(this.fields.map((field) => entry[field] ?? null)).stepReset();
      });
    } finally {
      statement.finalize();
    }
  }

  read({ minTimestamp = 0, maxTimestamp = 0, offset = 0, count = 0, ascending }: Partial<ReportingQuery>) {
    const order = ascending ? 'ASC' : 'DESC';
    return this.select(
      `WHERE timestamp >= ? AND timestamp <= ? ORDER BY timestamp ${order}, id ${order} LIMIT ? OFFSET ?`,
      [
        minTimestamp * 1000,
        maxTimestamp ? maxTimestamp * 1000 : Number.MAX_SAFE_INTEGER,
        count || -1,
        offset,
      ],
    );
  }

  /** Returns the entries that have one of the values in a field. */
  search(field: string, values: unknown[]) {
    return this.select(`WHERE "${field}" IN (SELECT value FROM json_each(?)) ORDER BY id`, [
      JSON.stringify(values),
    ]);
  }

  /** Returns the number of deleted entries. */
  delete(ids: number[]): number {
    return this.remove('id IN (SELECT value FROM json_each(?))', JSON.stringify(ids));
  }

  deleteBefore(timestamp: number): void {
    this.remove('timestamp < ?', timestamp);
  }

  /** Deletes the oldest tenth of the entries, but at least one. Returns their number. */
  deleteOldestTenth(): number {
    return this.remove(
      `id IN (SELECT id FROM ${this.name} ORDER BY id LIMIT (SELECT (COUNT(*) + 9) / 10 FROM ${this.name}))`,
    );
  }

  private select(condition: string, bind: (string | number)[]) {
    return this.database.selectObjects(`SELECT ${this.columns}, id FROM ${this.name} ${condition}`, bind);
  }

  private remove(condition: string, bind?: string | number): number {
    this.database.exec({ sql: `DELETE FROM ${this.name} WHERE ${condition}`, bind });
    return Number(this.database.changes());
  }
}

/** Stores the log and the statistics until they are uploaded, too old or too large. */
export class ReportStore {
  readonly reports: EntryTable;
  readonly stats: EntryTable;
  private readonly database: Database;
  private limits: Partial<Limits> = {};

  constructor(private readonly connection: Connection) {
    const { database } = connection;
    this.database = database;
    const reportFields = ['timestamp', 'level', 'tags', 'module', 'function', 'text', 'errorCode', 'values'];
    this.reports = new EntryTable(database, 'reports', reportFields);
    this.stats = new EntryTable(database, 'stats', ['reason', 'timestamp', 'data']);
    connection.startWal();
  }

  /** Whether the database is still open. It is closed when the log is deleted to make room. */
  get isOpen(): boolean {
    return this.connection.isOpen;
  }

  configure(limits: Limits): void {
    this.limits = limits;
    this.applyLimits();
    // Free pages are used again, but the file itself only shrinks here.
    if (this.pages('page_count') > limits.maxFileSize) this.database.exec('VACUUM');
  }

  insert(kind: 'reports' | 'stats', entries: Entry[]): void {
    this[kind].insert(entries);
    this.applyLimits();
  }

  /** Returns the whole store as one file. */
  export(): Uint8Array<ArrayBuffer> {
    return this.connection.export();
  }

  /** In bytes. */
  get size(): number {
    return this.pages('page_count') - this.pages('freelist_count');
  }

  private pages(counter: 'page_count' | 'freelist_count'): number {
    return (
      Number(this.database.selectValue(`PRAGMA ${counter}`)) *
      Number(this.database.selectValue('PRAGMA page_size'))
    );
  }

  /** Deletes old entries until no limit is exceeded. A limit that is no number, or not above 0, is ignored. */
  private applyLimits(): void {
    const { maxReportTime = 0, maxStatTime = 0, maxFileSize = 0 } = this.limits;
    if (maxReportTime > 0) this.reports.deleteBefore(Date.now() - maxReportTime * 1000);
    if (maxStatTime > 0) this.stats.deleteBefore(Date.now() - maxStatTime * 1000);
    if (maxFileSize > 0)
      while (
        this.size > maxFileSize &&
        this.reports.deleteOldestTenth() + this.stats.deleteOldestTenth() > 0
      );
  }
}
