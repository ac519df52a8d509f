import type { Database, Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { CORRUPTION_MESSAGE, IO_ERROR_MESSAGE } from '../../src/device/sqlite/errors';
import type { ExecuteRequest, ResultEntry } from '../../src/device/sqlite/plugin';
import { Connection } from './connection';
import type { StartupCacheWriter } from './startupCacheWriter';

/** Stores the files of the databases. */
export interface Storage {
  open(name: string): Database;
  /** Returns whether a part of the database cannot be read any more, although other parts can. */
  hasBadSectors?(name: string): boolean;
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
    private readonly startupCacheWriter?: StartupCacheWriter,
  ) {}

  open(name: string): Connection {
    const known = this.connections.get(name);
    if (known) return known;
    const database = this.storage.open(name);
    try {
      const connection = new Connection(this.sqlite3, database);
      connection.beforeCommit(() => this.startupCacheWriter?.forget(name));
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
    this.startupCacheWriter?.forget(name);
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
    const failures = results.filter(({ message }) => message?.includes(IO_ERROR_MESSAGE));
    if (failures.length > 0 && this.storage.hasBadSectors?.(request.name))
      for (const failure of failures) failure.message = CORRUPTION_MESSAGE;
    this.startupCacheWriter?.take(request, results, connection);
    return results;
  }

  private get(name: string): Connection {
    const connection = this.connections.get(name);
    if (!connection) throw new Error(`Database ${name} is not open`);
    return connection;
  }
}
