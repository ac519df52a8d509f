import type { Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import type { Storage } from './engine';

let files = 0;

/** A closed database keeps its content until it is removed. The bytes of a removed one stay until the process ends. */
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
      // As the engine does: otherwise a database with a log beside it cannot be read here.
      database.exec('PRAGMA locking_mode = EXCLUSIVE');
      const bytes = capi.sqlite3_js_db_export(database.pointer!);
      database.close();
      return bytes;
    },
    remove: (name) => paths.delete(name),
  };
}
