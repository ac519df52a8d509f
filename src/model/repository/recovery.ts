import { moment } from '../../core/date';
import { Container, Inject } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { readSafely } from '../../core/readSafely';
import { elapsedTime } from '../../core/time';
import { File } from '../../device/file';
import { copyFile, deleteDatabase, deleteLog, openDatabase } from '../../device/sqlite';
import { isDamage, isStorageFailure, mayPass, NewerDatabaseError, toError } from '../../device/sqlite/errors';
import { DATABASE_PATIENCE } from '../../device/sqlite/patience';
import type { Repository } from './repository';
import { type Rescued, rescue, storageOf } from './rescue';
import type { Sql } from './sql';

export const DATABASE_NAME = 'app';
/** Shows whether any can be used. */
const OTHER_NAME = 'probe';
/** In milliseconds, before one that fails is tried again. */
const PAUSE = 1000;
/** Databases that were copied for support. */
const COPY = /-(?:application|report)\.db$/;
/** What a new database takes over of the one before. */
const RESCUED = 'rescued.json';

/** What becomes of a database with which the app cannot start, or that has no room. */
export class Recovery {
  @Inject(() => File) private readonly file!: File;
  /** From the database that this run replaces. */
  private rescued?: Rescued;

  constructor(private readonly repository: Repository) {
    Container.fillInjectionsOf(this);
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
    const findOpenFault = () => this.repository.openNewestForm().then(() => undefined, toError);
    const use = async () => {
      isWhole = false;
      await this.repository.openAsItIs();
      await this.repository.verifyIntegrity();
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
  async makeRoom(): Promise<void> {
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
    await this.repository.removeDatabase();
    const create = () => this.repository.openNewestForm();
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

  /** What stores it in the new database. */
  async loadRescued(): Promise<Sql[]> {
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

  /** The driver wants a database in which there is nothing. */
  async giveUpRescued(): Promise<void> {
    this.rescued = undefined;
    await this.forgetRescued();
  }
}
