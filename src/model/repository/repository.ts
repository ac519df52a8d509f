import { moment } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ErrorHandler } from '../../core/errorHandler';
import { SQLError } from '../../core/errors';
import { ignoreError } from '../../core/ignoreError';
import { joinMembers } from '../../core/joinMembers';
import { RepositoryMapper } from '../../core/objectMapper';
import { readSafely } from '../../core/readSafely';
import { elapsedTime } from '../../core/time';
import { File } from '../../device/file';
import { type LogValues, ReportingLevel } from '../../device/logRecord';
import { Reporting } from '../../device/reporting';
import { copyFile, type DatabaseImpl, deleteDatabase, deleteLog, openDatabase } from '../../device/sqlite';
import type { TransactionOptions } from '../../device/sqlite/database';
import {
  DamageError,
  isDamage,
  isStorageFailure,
  mayPass,
  NewerDatabaseError,
  type StatementError,
  toError,
} from '../../device/sqlite/errors';
import { DATABASE_PATIENCE } from '../../device/sqlite/patience';
import type { Row } from '../../device/sqlite/plugin';
import { ResultRows, type StatementResult, type TransactionBody } from '../../device/sqlite/transaction';
import { MdSettings } from '../../masterData/mdSettings';
import { doneTasks } from './doneTasks';
import { geoTrack } from './geoTrack';
import { imagePool } from './imagePool';
import { findDatabaseFaults } from './integrity';
import { jsonObjects } from './jsonObjects';
import { keyValueData } from './keyValueData';
import { loadingUnits } from './loadingUnits';
import { masterData } from './masterData';
import { masterDataRecords } from './masterDataRecords';
import { messages } from './messages';
import { miscItems } from './miscItems';
import { onlineTasks } from './onlineTasks';
import { pausedProcessings } from './pausedProcessings';
import { practice } from './practice';
import { processings } from './processings';
import { QueryBuilder } from './queryBuilder';
import { registrations } from './registrations';
import { type Rescued, rescue, storageOf } from './rescue';
import { createScript, scriptVersion } from './scripts/createScript';
import { getUpdateScript } from './scripts/migrations';
import { SendState } from './sendState';
import { serverUpdates } from './serverUpdates';
import { execute, rawSql, type Sql } from './sql';
import { StartAnswers } from './startAnswers';
import { statusHistory } from './statusHistory';
import { tasks } from './tasks';
import { unfinishedProcessings } from './unfinishedProcessings';
import { unsentProcessings } from './unsentProcessings';
import { vehicles } from './vehicles';
import { webserviceQueueData } from './webserviceQueueData';

export { SendState };

/** The domains of the repository: each file holds the reads and writes of one. */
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
  ...practice,
  ...unfinishedProcessings,
  ...doneTasks,
};
type Operations = typeof operations;

const DATABASE_NAME = 'app';
/** Shows whether any can be used. */
const OTHER_NAME = 'probe';
/** In milliseconds, before one that fails is tried again. */
const PAUSE = 1000;
/**
 * Their rows get ids here, before they are written: rows that refer to each other go in one transaction, and no row gets
 * the id of a deleted one, which records in memory still have.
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
/** So begin the findings of the engine where rows cannot be read, or new ones would overwrite others. */
const LOSS = /^(?:Tree|Freelist|database disk image is malformed).*/m;
/** Databases that were copied for support. */
const COPY = /-(?:application|report)\.db$/;
/** What a new database takes over of the one before. */
const RESCUED = 'rescued.json';
/** Makes the app upload the log around the record. */
const UPLOAD_LOG = 'MOXCNTRLSYNC';

const shorten = (text = '') =>
  text.length > MAX_TEXT_LENGTH ? `${text.slice(0, MAX_TEXT_LENGTH - 3)}...` : text;

interface OpenedDatabase {
  database: DatabaseImpl;
  /** Missing in a new database. */
  version?: number;
}

export interface Repository extends Operations {}

/** Everything that the app keeps on the device: the one owner of its database. */
@Service()
export class Repository {
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => RepositoryMapper) readonly objectMapper!: RepositoryMapper;
  @Inject(() => Reporting) readonly reporting!: Reporting;
  @Inject(() => ErrorHandler) readonly errorHandler!: ErrorHandler;
  @Inject(() => QueryBuilder) readonly qb!: QueryBuilder;
  @Inject(() => File) private readonly file!: File;

  readonly startAnswers = new StartAnswers(this);
  private database?: DatabaseImpl;
  private opening?: Promise<OpenedDatabase>;
  /** From the database that this run replaces. */
  private rescued?: Rescued;
  /** How often something was given to `write`. */
  private writes = 0;
  /** The next id of each counted table. */
  private readonly autoIds = new Map<string, number>();

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** The database opens, and is asked for all that the start needs, while the device services start. */
  openEarly(): void {
    this.opening = this.open();
    // `initialize` hears of it.
    this.opening.catch(() => undefined);
  }

  /** Opens the database in its newest form, whatever the last start left. */
  async initialize(): Promise<void> {
    this.database = await this.openNewestForm();
    try {
      await this.fetchAutoIds();
    } catch (error) {
      this.database = undefined;
      throw error;
    }
  }

  /** Runs one reading statement. */
  async select<T = Row>(query: Sql): Promise<ResultRows<T>> {
    const known = this.startAnswers.takeRows(query);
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
   * Runs statements in their order: all take effect, or none. Gives the result of each. A long list is handed over as
   * one: an engine takes only so many arguments. On a full storage the log and old copies make room for it.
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
      await this.makeRoom();
      // What was given since is newer, and may stand there by now.
      if (turn !== this.writes) throw error;
      await run();
    });
    for (const [index, { note }] of statements.entries()) note?.(results[index]);
    return results;
  }

  /** For what `write` cannot say. A failure is reported here; the caller gets it too. */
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

  /** The id for a new row of a table that gets its ids here, else -1. */
  nextAutoId(table: string): number {
    const id = this.autoIds.get(table);
    if (!id) return -1;
    this.autoIds.set(table, id + 1);
    return id;
  }

  /** A row comes back with its former id, which another run may have forgotten. */
  reserveId(table: string, id: number): void {
    if (id >= (this.autoIds.get(table) ?? Number.POSITIVE_INFINITY)) this.autoIds.set(table, id + 1);
  }

  /** Once for each run: records in memory keep their ids, also when all rows are deleted. */
  async fetchAutoIds(): Promise<void> {
    const columns = COUNTED_TABLES.map((table) => `(SELECT MAX(id) FROM ${table}) AS ${table}`);
    const [row] = await this.select<Record<string, number | null>>(rawSql(`SELECT ${columns.join(', ')}`));
    for (const table of COUNTED_TABLES) this.autoIds.set(table, (row?.[table] ?? 0) + 1);
  }

  /** Runs whatever support asks for. */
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

  /**
   * A start has failed. The next one must not end in the same way: it gets room, and a new database where the old one is of
   * no use any more.
   *
   * @returns whether there is a new database
   */
  async makeWay(error: unknown): Promise<boolean> {
    const isNewer = error instanceof NewerDatabaseError;
    const { fault, isWhole } = isStorageFailure(error) ? await this.findFault() : { fault: error };
    const isFailing = isStorageFailure(fault);
    if (!isNewer && !isDamage(fault) && !isFailing) return false;
    await this.replaceDatabase(isNewer ? error.version : 'damaged', isFailing && !isWhole);
    return true;
  }

  /** A storage that is full or sleeps fails with the same words as a worn one. But all can be read there, and it can have room. */
  private async findFault(): Promise<{ fault: unknown; isWhole: boolean }> {
    let isWhole = false;
    const findOpenFault = () => this.openNewestForm().then(() => undefined, toError);
    const use = async () => {
      isWhole = false;
      this.database = await openDatabase(DATABASE_NAME);
      await this.verifyIntegrity();
      isWhole = true;
      if (!(await findOpenFault())) return undefined;
      await this.makeRoom();
      await this.writeLittle();
      // It does not sleep. Where it still refuses more, it is full, and no waiting gives it room.
      return findOpenFault();
    };
    const fault = await this.tryForLong(use).catch(toError);
    if (isStorageFailure(fault) && !isWhole) await this.tryOther();
    return { fault, isWhole };
  }

  /** What fails now may succeed when the storage has woken up. */
  private async tryForLong<Result>(use: () => Promise<Result>): Promise<Result> {
    const start = elapsedTime();
    for (;;) {
      try {
        return await use();
      } catch (error) {
        if (!mayPass(error) || elapsedTime() - start > DATABASE_PATIENCE) throw error;
      }
      await new Promise((resolve) => setTimeout(resolve, PAUSE));
    }
  }

  /** Fails where the database or its log of written pages takes nothing. */
  private async writeLittle(): Promise<void> {
    const database = await openDatabase(DATABASE_NAME);
    // Nobody reads this value.
    await database.execute('PRAGMA application_id = 0');
    await database.execute('PRAGMA wal_checkpoint');
  }

  /** Fails where no database can be written and read: then a storage sleeps for longer. */
  private async tryOther(): Promise<void> {
    const other = await openDatabase(OTHER_NAME);
    await other.execute('PRAGMA user_version = 1');
    // Reads what is there now.
    await openDatabase(OTHER_NAME);
    await deleteDatabase(OTHER_NAME);
  }

  /** The log and copies for support give way to what the driver enters. Never fails. */
  private async makeRoom(): Promise<void> {
    await deleteLog().catch(ignoreError);
    const folder = this.file.getDataUri();
    const entries = folder ? await this.file.readDirectory(folder).catch(() => []) : [];
    const copies = entries.filter(({ name }) => COPY.test(name));
    await Promise.all(copies.map(({ name }) => this.file.deleteFile(this.file.getDataUri(name)!)));
  }

  /**
   * The new database takes over what the driver has entered and can still be read.
   *
   * @param reason stands in the name of the copy for support
   * @param isLost whether what the storage does not give now is lost
   */
  private async replaceDatabase(reason: string | number, isLost: boolean): Promise<void> {
    // Where there is nothing, an earlier start may have come so far.
    this.rescued = await this.tryForLong(() => this.readWreck(isLost)).catch(() =>
      this.tryOther().then(() => this.readWreck(true)),
    );
    await this.keepRescued();
    const copy = this.file.getDataUri(`${moment().format('YYYYMMDD-HHmmss')}-${reason}-application.db`);
    // A worn storage cannot be copied as a whole, and a full one has no room for it.
    if (copy) await copyFile(DATABASE_NAME, copy).catch(ignoreError);
    await this.removeDatabase();
    const create = () => this.openNewestForm();
    await create()
      .catch(() => this.makeRoom().then(create))
      // Then the next start has to.
      .catch(() => this.keepRescued());
  }

  /** @param isLost whether what the storage does not give now is lost; otherwise this fails there */
  private async readWreck(isLost: boolean): Promise<Rescued | undefined> {
    const database = await openDatabase(DATABASE_NAME).catch((error) => {
      if (mayPass(error) && !isLost) throw error;
      return undefined;
    });
    return database && rescue(database, isLost);
  }

  /**
   * A kill may come before the new database has it. Where the storage is so full that only the old database can make room,
   * it keeps what fits. A storage that takes nothing fails here, and loses nothing.
   */
  private async keepRescued(): Promise<void> {
    const { rescued } = this;
    const uri = this.file.getDataUri(RESCUED);
    if (!rescued || !uri) return;
    const keep = (rows = Number.POSITIVE_INFINITY) => {
      const cut = (_: string, value: unknown) => (Array.isArray(value) ? value.slice(0, rows) : value);
      return this.file.writeFile(uri, JSON.stringify(rescued, cut));
    };
    const keepPart = (rows: number): Promise<void> =>
      keep(rows).catch((error) => {
        if (rows === 0) throw error;
        return keepPart(Math.floor(rows / 2));
      });
    await keep()
      .catch(() => this.makeRoom().then(() => keep()))
      .catch(() => keepPart(rescued.webservice_queue?.length ?? 0));
  }

  /** The app has to start anew afterwards. */
  async deleteDatabase(): Promise<void> {
    this.rescued = undefined;
    await this.forgetRescued();
    await this.removeDatabase();
  }

  private async removeDatabase(): Promise<void> {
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
    if (kind === 'transaction') this.startAnswers.forget();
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
      this.startAnswers.read(transaction);
    });
    await readVersion.catch((error) => {
      // A new database has no version, and one of an older version no answer to some questions.
      if (version === undefined && mayPass(error)) throw error;
    });
    if (version !== scriptVersion) this.startAnswers.forget();
    return { database, version };
  }

  private async openNewestForm(): Promise<DatabaseImpl> {
    const opening = this.opening ?? this.open();
    this.opening = undefined;
    const { database, version } = await opening;
    if (version === undefined) {
      this.report(ReportingLevel.IMPORTANT, 'openNewestForm', 'No database available');
      await this.runScript(database, createScript, await this.loadRescued());
      return database;
    }
    this.report(ReportingLevel.NORMAL, 'openNewestForm', 'Database version', ['Version', version]);
    if (version === scriptVersion) return database;

    this.report(ReportingLevel.IMPORTANT, 'openNewestForm', 'Database update', [
      ['Currentversion', version],
      ['Updateversion', scriptVersion],
    ]);
    const update = getUpdateScript(version);
    if (!update) {
      this.report(ReportingLevel.IMPORTANT, 'openNewestForm', 'Wrong database version', ['Version', version]);
      throw new NewerDatabaseError(version);
    }
    // Without this, renaming a table would make the foreign keys of other tables follow it to its end.
    const script = ['PRAGMA legacy_alter_table = ON', ...update, 'PRAGMA legacy_alter_table = OFF'];
    await this.runScript(database, script).catch((error) => {
      // It has another form than its version says. That will not change.
      throw mayPass(error) ? error : new DamageError(error.message);
    });
    return database;
  }

  private async loadRescued(): Promise<Sql[]> {
    if (this.rescued) return storageOf(this.rescued);
    const uri = this.file.getDataUri(RESCUED);
    if (!uri || !(await this.file.fileExists(uri))) return [];
    const text = await this.file.readFile(uri);
    return readSafely(() => storageOf(JSON.parse(text))) ?? [];
  }

  /** The new database is there, and has all of it. In the run that makes it, nobody knows that yet. */
  async forgetRescued(): Promise<void> {
    if (this.rescued) return;
    const uri = this.file.getDataUri(RESCUED);
    if (uri) await this.file.deleteFile(uri);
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

  /** Reads the whole database. It fails where that is not possible. Faults with which the app can work are only reported. */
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
    if (loss) throw new DamageError(loss);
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

joinMembers(Repository.prototype, operations);
