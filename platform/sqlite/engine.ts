import type { Database, Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { PLACE_FAILED, PLACE_LOST } from '../../src/device/sqlite/errors';
import type { ExecuteRequest, ResultEntry } from '../../src/device/sqlite/plugin';
import type { AnswerKeeper } from './answerKeeper';
import { Connection } from './connection';

/** Stores the files of the databases. */
export interface Storage {
  open(name: string): Database;
  /** Returns whether a part of the database cannot be read any more, although others can. */
  isWorn?(name: string): boolean;
  /** Returns the file of a database, even if it is damaged. */
  read(name: string): Uint8Array<ArrayBuffer>;
  remove(name: string): void;
}

/** Runs all operations on databases. They are synchronous, so calls run in the order in which they are made. */
export class SQLiteEngine {
  private readonly connections = new Map<string, Connection>();

  constructor(
    private readonly sqlite3: Sqlite3Static,
    private readonly storage: Storage,
    private readonly answerKeeper?: AnswerKeeper,
  ) {}

  open(name: string): Connection {
    const known = this.connections.get(name);
    if (known) return known;
    const database = this.storage.open(name);
    try {
      const connection = new Connection(this.sqlite3, database);
      connection.beforeCommit(() => this.answerKeeper?.forget(name));
      this.connections.set(name, connection);
      return connection;
    } catch (error) {
      database.close();
      throw error;
    }
  }

  close(name: string): void {
    this.connections.get(name)?.close();
    this.connections.delete(name);
  }

  delete(name: string): void {
    this.answerKeeper?.forget(name);
    this.close(name);
    this.storage.remove(name);
  }

  /** Returns the file of a database, even if it cannot be opened any more. */
  export(name: string): Uint8Array<ArrayBuffer> {
    return this.connections.get(name)?.export() ?? this.storage.read(name);
  }

  execute(request: ExecuteRequest): ResultEntry[] {
    const connection = this.get(request.name);
    const results = connection.execute(request);
    const failures = results.filter(({ message }) => message?.includes(PLACE_FAILED));
    if (failures.length > 0 && this.storage.isWorn?.(request.name))
      for (const failure of failures) failure.message = PLACE_LOST;
    this.answerKeeper?.take(request, results, connection);
    return results;
  }

  private get(name: string): Connection {
    const connection = this.connections.get(name);
    if (!connection) throw new Error(`Database ${name} is not open`);
    return connection;
  }
}
