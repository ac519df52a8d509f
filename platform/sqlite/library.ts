import initSQLite, { type Sqlite3Static } from '@sqlite.org/sqlite-wasm';

let library: Promise<Sqlite3Static> | undefined;

export function loadSQLite(): Promise<Sqlite3Static> {
  if (library) return library;
  // The library reads this while it starts.
  Object.assign(globalThis, {
    sqlite3ApiConfig: {
      // Failed statements are answered to their caller.
      warn: () => undefined,
      // Needs shared memory, which few servers allow.
      disable: { vfs: { opfs: true, 'opfs-vfs': true, 'opfs-wl': true } },
    },
  });
  library = initSQLite();
  return library;
}
