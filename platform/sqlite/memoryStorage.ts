import type { Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import type { Storage } from './engine';

let files = 0;

/**
 * Keeps databases in memory. A closed database keeps its content until it is removed. Its memory is only released when
 * the process ends.
 */
export function createMemoryStorage({ capi, oo1 }: Sqlite3Static): Storage {
  const paths = new Map<string, string>();
  return {
    open(name) {
      const path = paths.get(name) ?? `/${files++}`;
      paths.set(name, path);
      return new oo1.DB(path, 'c');
    },
    read(name) {
      const path = paths.get(name);
      if (!path) throw new Error(`There is no database ${name}`);
      const database = new oo1.DB(path);
      // Without this setting, which all connections have, a database with a write-ahead log could not be read here.
      database.exec('PRAGMA locking_mode = EXCLUSIVE');
      const bytes = capi.sqlite3_js_db_export(database.pointer!);
      database.close();
      return bytes;
    },
    remove: (name) => paths.delete(name),
  };
}
