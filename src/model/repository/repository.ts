import { applyMixin } from '../../core/applyMixin';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ErrorHandler } from '../../core/errorHandler';
import { SQLError } from '../../core/errors';
import { RepositoryMapper } from '../../core/objectMapper';
import { type LogValues, ReportingLevel } from '../../device/logRecord';
import { Reporting } from '../../device/reporting';
import { type DatabaseImpl, deleteDatabase, openDatabase } from '../../device/sqlite';
import type { TransactionOptions } from '../../device/sqlite/database';
import {
  DamageError,
  IO_ERROR_MESSAGE,
  isStorageFailure,
  isTransientError,
  NewerDatabaseError,
  type StatementError,
} from '../../device/sqlite/errors';
import type { Row } from '../../device/sqlite/plugin';
import { ResultRows, type StatementResult, type TransactionBody } from '../../device/sqlite/transaction';
import { MdSettings } from '../../masterData/mdSettings';
import { doneTasks } from './doneTasks';
import { geoTrack } from './geoTrackQueries';
import { imagePool } from './imagePool';
import { findDatabaseFaults } from './integrity';
import { jsonObjects } from './jsonObjects';
import { keyValueData } from './keyValueData';
import { loadingUnits } from './loadingUnitQueries';
import { masterData } from './masterDataQueries';
import { masterDataRecords } from './masterDataRecordQueries';
import { messages } from './messageQueries';
import { miscItems } from './miscItemQueries';
import { onlineTasks } from './onlineTaskQueries';
import { pausedProcessings } from './pausedProcessingQueries';
import { PreloadedRows } from './preloadedRows';
import { processings } from './processingQueries';
import { QueryBuilder } from './queryBuilder';
import { DATABASE_NAME, Recovery } from './recovery';
import { registrations } from './registrationQueries';
import { createScript, scriptVersion } from './scripts/createScript';
import { getUpdateScript } from './scripts/migrations';
import { SendState } from './sendState';
import { serverUpdates } from './serverUpdates';
import { execute, rawSql, type Sql } from './sql';
import { statusHistory } from './statusHistory';
import { tasks } from './taskQueries';
import { trainingBackup } from './trainingBackup';
import { unfinishedProcessings } from './unfinishedProcessings';
import { unsentProcessings } from './unsentProcessings';
import { vehicles } from './vehicleQueries';
import { webserviceQueueData } from './webserviceQueueData';

export { SendState };

/** The name of `openAndUpdate` in the log. It stays the same, so that support finds the records of all app versions. */
const LOGGED_NAME = 'openNewestForm';

/** The operations of the repository. Each file has the reads and writes of one domain. */
const operations = {
  ...keyValueData,
  ...jsonObjects,
  ...registrations,
  ...vehicles,
  ...masterData,
  ...masterDataRecords,
  ...webserviceQueueData,
  ...onlineTasks,
  ...geoTrack,
  ...statusHistory,
  ...imagePool,
  ...loadingUnits,
  ...miscItems,
  ...messages,
  ...tasks,
  ...serverUpdates,
  ...unsentProcessings,
  ...processings,
  ...pausedProcessings,
  ...trainingBackup,
  ...unfinishedProcessings,
  ...doneTasks,
};
type Operations = typeof operations;

/**
 * The tables whose rows get their ids before they are written. So rows that refer to each other can be written in one
 * transaction, and no row gets the id of a deleted one, which a record in memory may still have.
 */
const COUNTED_TABLES = [
  'status_pro',
  'status_tra',
  'status_job',
  'status_uni',
  'processing',
  'add_info',
  'addr',
  'message',
  'misc_item',
  'loading_unit',
];
const MAX_TEXT_LENGTH = 262144;
/** Findings of the integrity check which mean that rows cannot be read, or that new ones would overwrite others. */
const LOSS = /^(?:Tree|Freelist|database disk image is malformed).*/m;
/** Findings for a part of the file that could not be read. The storage may only have been asleep. */
const MISSED = /(?:unable|failed) to get (?:the )?page/;
/** The error code of a log record that makes the app upload this record with those before and after it. */
const UPLOAD_LOG = 'MOXCNTRLSYNC';

const shorten = (text = '') =>
  text.length > MAX_TEXT_LENGTH ? `${text.slice(0, MAX_TEXT_LENGTH - 3)}...` : text;

interface OpenedDatabase {
  database: DatabaseImpl;
  /** The version of the schema. Missing in a new database. */
  version?: number;
}

export interface Repository extends Operations {}

/** Stores the data of the app on the device. All access to the app's database is here. */
@Service()
export class Repository {
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => RepositoryMapper) readonly objectMapper!: RepositoryMapper;
  @Inject(() => Reporting) readonly reporting!: Reporting;
  @Inject(() => ErrorHandler) readonly errorHandler!: ErrorHandler;
  @Inject(() => QueryBuilder) readonly qb!: QueryBuilder;

  readonly preloadedRows = new PreloadedRows(this);
  readonly recovery = new Recovery(this);
  private database?: DatabaseImpl;
  private opening?: Promise<OpenedDatabase>;
  /** The number of calls of `write`. */
  private writes = 0;
  /** The next id of each counted table. */
  private readonly autoIds = new Map<string, number>();

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** Opens the database and reads everything that the start needs, while the device services start. */
  openEarly(): void {
    this.opening = this.open();
    // The error is not lost: `initialize` waits for the same promise.
    this.opening.catch(() => undefined);
  }

  /** Opens the database. It is created or updated first, if necessary. */
  async initialize(): Promise<void> {
    this.database = await this.openAndUpdate();
    try {
      await this.fetchAutoIds();
    } catch (error) {
      this.database = undefined;
      throw error;
    }
  }

  /** Runs one reading statement. */
  async select<T = Row>(query: Sql): Promise<ResultRows<T>> {
    const known = this.preloadedRows.takeRows(query);
    if (known) return known as ResultRows<T>;
    let rows = new ResultRows<T>();
    await this.readTransaction((transaction) =>
      execute<T>(transaction, query, (result) => {
        rows = result.rows;
      }),
    );
    return rows;
  }

  /**
   * Runs statements in their order: either all take effect, or none. Returns the result of each. A long list has to be
   * passed as one argument, because engines limit the number of arguments. If the storage is full, the log and old
   * copies are deleted, and the statements are tried again.
   */
  async write(...given: (Sql | readonly Sql[])[]): Promise<StatementResult[]> {
    const statements = ([] as Sql[]).concat(...given);
    let results: StatementResult[] = [];
    const run = () => {
      results = [];
      return this.transaction((transaction) => {
        for (const statement of statements)
          execute<Row>(transaction, statement, (result) => results.push(result));
      });
    };
    const turn = ++this.writes;
    await run().catch(async (error) => {
      if (!isStorageFailure(error)) throw error;
      await this.recovery.makeRoom();
      // Later calls may already have written newer data, which this call would overwrite.
      if (turn !== this.writes) throw error;
      await run();
    });
    for (const [index, { note }] of statements.entries()) note?.(results[index]);
    return results;
  }

  /**
   * Runs a transaction that is not just a list of statements. Errors are reported here, and the promise rejects as
   * well.
   */
  transaction(body: TransactionBody, options?: TransactionOptions): Promise<void> {
    return this.run('transaction', body, options);
  }

  readTransaction(body: TransactionBody, options?: TransactionOptions): Promise<void> {
    return this.run('readTransaction', body, options);
  }

  handleTransactionError(error: StatementError): never {
    this.reportFailure('handleTransactionError', 'SQLite error, transaction failed', error);
    throw error;
  }

  /** Returns the id for a new row, or -1 if the table is not in `COUNTED_TABLES`. */
  nextAutoId(table: string): number {
    const id = this.autoIds.get(table);
    if (!id) return -1;
    this.autoIds.set(table, id + 1);
    return id;
  }

  /** Reserves the id of a row that is restored, so that no new row gets the same id. */
  reserveId(table: string, id: number): void {
    if (id >= (this.autoIds.get(table) ?? Number.POSITIVE_INFINITY)) this.autoIds.set(table, id + 1);
  }

  /**
   * Reads the next ids. Called once in each run of the app, because records in memory keep their ids even if all rows
   * are deleted.
   */
  async fetchAutoIds(): Promise<void> {
    const columns = COUNTED_TABLES.map((table) => `(SELECT MAX(id) FROM ${table}) AS ${table}`);
    const [row] = await this.select<Record<string, number | null>>(rawSql(`SELECT ${columns.join(', ')}`));
    for (const table of COUNTED_TABLES) this.autoIds.set(table, (row?.[table] ?? 0) + 1);
  }

  /** Runs any statement, for support. */
  async queryDatabase(text: string): Promise<StatementResult> {
    let result: StatementResult = { rows: new ResultRows() };
    await this.transaction((transaction) => {
      transaction.execute(text, [], (done) => {
        result = done;
      });
    });
    return result;
  }

  /** Copies the database to a file. */
  async exportDatabase(uri: string): Promise<void> {
    if (!this.database) throw new SQLError('Database is closed');
    await this.database.export(uri).catch((error) => {
      this.reportFailure('exportDatabase', 'SQLite error, database export failed', error);
      throw error;
    });
  }

  /** Deletes the database and all rescued data. The app has to be restarted afterwards. */
  async deleteDatabase(): Promise<void> {
    await this.recovery.giveUpRescued();
    await this.removeDatabase();
  }

  /** Deletes the database, but keeps the rescued data for the new one. */
  async removeDatabase(): Promise<void> {
    this.database = undefined;
    await deleteDatabase(DATABASE_NAME).catch((error) => {
      this.reportFailure('deleteDatabase', 'SQLite error, database delete failed', error);
      throw error;
    });
  }

  private async run(
    kind: 'transaction' | 'readTransaction',
    body: TransactionBody,
    options?: TransactionOptions,
  ): Promise<void> {
    if (!this.database) throw new SQLError('Database is closed');
    if (kind === 'transaction') this.preloadedRows.forget();
    await this.database[kind](body, options).catch((error) => this.handleTransactionError(error));
  }

  private async open(): Promise<OpenedDatabase> {
    const database = await openDatabase(DATABASE_NAME).catch((error) => {
      this.reportFailure('open', 'SQLite error, open database failed', error);
      throw error;
    });
    let version: number | undefined;
    const readVersion = database.readTransaction((transaction) => {
      const query = 'SELECT version, creation_date FROM database_info';
      transaction.execute<{ version: number }>(query, [], ({ rows }) => {
        version = rows[0]?.version ?? -1;
      });
      this.preloadedRows.read(transaction);
    });
    await readVersion.catch((error) => {
      // Other errors are expected: a new database has no version, and one of an older version may lack tables or
      // columns.
      if (version === undefined && isTransientError(error)) throw error;
    });
    if (version !== scriptVersion) this.preloadedRows.forget();
    return { database, version };
  }

  /** Opens the database without updating it. */
  async openAsItIs(): Promise<void> {
    this.database = await openDatabase(DATABASE_NAME);
  }

  async openAndUpdate(): Promise<DatabaseImpl> {
    const opening = this.opening ?? this.open();
    this.opening = undefined;
    const { database, version } = await opening;
    if (version === undefined) {
      this.report(ReportingLevel.IMPORTANT, LOGGED_NAME, 'No database available');
      await this.runScript(database, createScript, await this.recovery.loadRescued());
      return database;
    }
    this.report(ReportingLevel.NORMAL, LOGGED_NAME, 'Database version', ['Version', version]);
    if (version === scriptVersion) return database;

    this.report(ReportingLevel.IMPORTANT, LOGGED_NAME, 'Database update', [
      ['Currentversion', version],
      ['Updateversion', scriptVersion],
    ]);
    const update = getUpdateScript(version);
    if (!update) {
      this.report(ReportingLevel.IMPORTANT, LOGGED_NAME, 'Wrong database version', ['Version', version]);
      throw new NewerDatabaseError(version);
    }
    // Without this, renaming a table would also change the foreign keys of other tables, which would then refer to a
    // deleted table.
    const script = ['PRAGMA legacy_alter_table = ON', ...update, 'PRAGMA legacy_alter_table = OFF'];
    await this.runScript(database, script).catch((error) => {
      // The schema does not match the version, so another try would fail as well.
      throw isTransientError(error) ? error : new DamageError(error.message);
    });
    return database;
  }

  /** @param rows are stored in the same transaction */
  private async runScript(
    database: DatabaseImpl,
    statements: readonly string[],
    rows: readonly Sql[] = [],
  ): Promise<void> {
    const run = database.transaction((transaction) => {
      for (const statement of statements) if (statement.trim()) transaction.execute(statement.trim());
      for (const row of rows) execute(transaction, row);
    });
    await run.catch((error) => {
      this.reportFailure('runScript', 'SQLite error, transaction failed', error);
      throw error;
    });
  }

  /** Reads the whole database. Rejects if any data are lost or cannot be read. Other faults are only reported. */
  async verifyIntegrity(): Promise<void> {
    const { integrity, foreignKeys } = await findDatabaseFaults((body, options) =>
      this.readTransaction(body, options),
    );
    if (integrity || foreignKeys)
      this.report(ReportingLevel.CRITICAL, 'verifyIntegrity', 'Database integrity check failed', [
        ['integrity error', shorten(integrity)],
        ['foreign key error', shorten(foreignKeys)],
      ]);
    else this.report(ReportingLevel.NORMAL, 'verifyIntegrity', 'Database integrity check succeeded');
    const [loss] = integrity.match(LOSS) ?? [];
    if (loss) throw MISSED.test(loss) ? new SQLError(`${IO_ERROR_MESSAGE}; ${loss}`) : new DamageError(loss);
  }

  private reportFailure(functionName: string, text: string, error: StatementError): void {
    const values = [
      ['message', shorten(error.message)],
      ['statement', shorten(error.statement)],
      ['stack', shorten(error.stack)],
    ] as const;
    this.report(ReportingLevel.CRITICAL, functionName, text, values, UPLOAD_LOG);
  }

  private report(
    level: ReportingLevel,
    functionName: string,
    text: string,
    values?: LogValues,
    errorCode?: string,
  ): void {
    this.reporting.report(level, 'repository', 'model/repository', functionName, text, values, errorCode);
  }
}

applyMixin(Repository.prototype, operations);
