import { moment } from '../../core/date';
import { Container, Inject } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { readSafely } from '../../core/readSafely';
import { elapsedTime } from '../../core/time';
import { File } from '../../device/file';
import { copyFile, deleteDatabase, deleteLog, openDatabase } from '../../device/sqlite';
import {
  isDamage,
  isStorageFailure,
  isTransientError,
  NewerDatabaseError,
  toError,
} from '../../device/sqlite/errors';
import { DATABASE_TIMEOUT } from '../../device/sqlite/timeouts';
import type { Repository } from './repository';
import { insertRescuedSql, type Rescued, rescue } from './rescue';
import type { Sql } from './sql';

export const DATABASE_NAME = 'app';
/** The name of a database that is only created to test the storage. */
const OTHER_NAME = 'probe';
/** Milliseconds before a failed operation is tried again. */
const PAUSE = 1000;
/** The file names of databases that were copied for support. */
const COPY = /-(?:application|report)\.db$/;
/** The file with the data that a new database gets from the old one. */
const RESCUED = 'rescued.json';

/** Replaces a database with which the app cannot start, and makes room on a full storage. */
export class Recovery {
  @Inject(() => File) private readonly file!: File;
  /** The data of a database that this run of the app has replaced. */
  private rescued?: Rescued;

  constructor(private readonly repository: Repository) {
    Container.fillInjectionsOf(this);
  }

  /**
   * Called after a failed start, so that the next one succeeds. Makes room on a full storage, and replaces the database
   * if it cannot be used any more.
   *
   * @returns whether there is a new database
   */
  async repairDatabase(error: unknown): Promise<boolean> {
    const isNewer = error instanceof NewerDatabaseError;
    const { fault, isWhole } = isStorageFailure(error) ? await this.findFault() : { fault: error };
    const isFailing = isStorageFailure(fault);
    if (!isNewer && !isDamage(fault) && !isFailing) return false;
    await this.replaceDatabase(isNewer ? error.version : 'damaged', isFailing && !isWhole);
    return true;
  }

  /**
   * Finds out whether the storage is broken. A storage that is full, or asleep for some time, fails with the same
   * errors. But all its data can be read after a while (`isWhole`), and deleting other files may make room.
   */
  private async findFault(): Promise<{ fault: unknown; isWhole: boolean }> {
    let isWhole = false;
    const findOpenFault = () => this.repository.openAndUpdate().then(() => undefined, toError);
    const use = async () => {
      isWhole = false;
      await this.repository.openAsItIs();
      await this.repository.verifyIntegrity();
      isWhole = true;
      if (!(await findOpenFault())) return undefined;
      await this.makeRoom();
      await this.testWriting();
      // The storage is not asleep. If it still refuses larger writes, it is full, and waiting does not help.
      return findOpenFault();
    };
    const fault = await this.retry(use).catch(toError);
    if (isStorageFailure(fault) && !isWhole) await this.testOtherDatabase();
    return { fault, isWhole };
  }

  /** Repeats an operation for a while, because it may succeed when the storage has woken up. */
  private async retry<Result>(use: () => Promise<Result>): Promise<Result> {
    const start = elapsedTime();
    for (;;) {
      try {
        return await use();
      } catch (error) {
        if (!isTransientError(error) || elapsedTime() - start > DATABASE_TIMEOUT) throw error;
      }
      await new Promise((resolve) => setTimeout(resolve, PAUSE));
    }
  }

  /** Rejects if the database or its write-ahead log cannot be written. */
  private async testWriting(): Promise<void> {
    const database = await openDatabase(DATABASE_NAME);
    // The value has no meaning. It is only written to test the storage.
    await database.execute('PRAGMA application_id = 0');
    await database.execute('PRAGMA wal_checkpoint');
  }

  /**
   * Tests the storage with another database. Rejects if this database cannot be written and read either, because the
   * storage is then still asleep.
   */
  private async testOtherDatabase(): Promise<void> {
    const other = await openDatabase(OTHER_NAME);
    await other.execute('PRAGMA user_version = 1');
    // Opening the database again reads the data that were written.
    await openDatabase(OTHER_NAME);
    await deleteDatabase(OTHER_NAME);
  }

  /** Deletes the log and the copies for support, to make room for the data of the driver. Never rejects. */
  async makeRoom(): Promise<void> {
    await deleteLog().catch(ignoreError);
    const folder = this.file.getDataUri();
    const entries = folder ? await this.file.readDirectory(folder).catch(() => []) : [];
    const copies = entries.filter(({ name }) => COPY.test(name));
    await Promise.all(copies.map(({ name }) => this.file.deleteFile(this.file.getDataUri(name)!)));
  }

  /**
   * Replaces the database. The new one gets all entries of the driver that can still be read.
   *
   * @param reason is part of the file name of the copy for support
   * @param isLost true: unreadable data are given up at once; false: reading is first repeated for a while
   */
  private async replaceDatabase(reason: string | number, isLost: boolean): Promise<void> {
    // `rescued` is undefined if an earlier start has already deleted the old database. Its data are then still in the
    // file RESCUED.
    this.rescued = await this.retry(() => this.readDamagedDatabase(isLost)).catch(() =>
      this.testOtherDatabase().then(() => this.readDamagedDatabase(true)),
    );
    await this.keepRescued();
    const copy = this.file.getDataUri(`${moment().format('YYYYMMDD-HHmmss')}-${reason}-application.db`);
    // The copy may fail: a broken storage cannot be read completely, and a full one has no room.
    if (copy) await copyFile(DATABASE_NAME, copy).catch(ignoreError);
    await this.repository.removeDatabase();
    const create = () => this.repository.openAndUpdate();
    await create()
      .catch(() => this.makeRoom().then(create))
      // If no database can be created now, the next start has to create it with the data from the file.
      .catch(() => this.keepRescued());
  }

  /**
   * @param isLost whether to give up data that cannot be read now. Otherwise, the promise rejects if they may be
   * readable later.
   */
  private async readDamagedDatabase(isLost: boolean): Promise<Rescued | undefined> {
    const database = await openDatabase(DATABASE_NAME).catch((error) => {
      if (isTransientError(error) && !isLost) throw error;
      return undefined;
    });
    return database && rescue(database, isLost);
  }

  /**
   * Stores the rescued data in a file, because the app may be killed before the new database has them. If the storage
   * is so full that only deleting the old database would make room, the file gets as many rows as possible. Rejects if
   * nothing can be written, and the old database stays.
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

  /** Returns the statements that store the rescued data in the new database. */
  async loadRescued(): Promise<Sql[]> {
    if (this.rescued) return insertRescuedSql(this.rescued);
    const uri = this.file.getDataUri(RESCUED);
    if (!uri || !(await this.file.fileExists(uri))) return [];
    const text = await this.file.readFile(uri);
    return readSafely(() => insertRescuedSql(JSON.parse(text))) ?? [];
  }

  /**
   * Deletes the file with the rescued data, because the new database has them. The run of the app that has created this
   * database leaves the deletion to the next run, because the creation may have failed.
   */
  async forgetRescued(): Promise<void> {
    if (this.rescued) return;
    const uri = this.file.getDataUri(RESCUED);
    if (uri) await this.file.deleteFile(uri);
  }

  /** Deletes the rescued data, because somebody wants an empty database. */
  async giveUpRescued(): Promise<void> {
    this.rescued = undefined;
    await this.forgetRescued();
  }
}
