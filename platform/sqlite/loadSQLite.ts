import initSQLite, { type Sqlite3Static } from '@sqlite.org/sqlite-wasm';

interface Options {
  instantiateWasm?(imports: WebAssembly.Imports, onReady: (instance: WebAssembly.Instance) => void): void;
}

const start = initSQLite as (options?: Options) => Promise<Sqlite3Static>;

let library: Promise<Sqlite3Static> | undefined;

/** @param engine the compiled engine; by default, the library loads it by itself */
export function loadSQLite(engine?: Promise<WebAssembly.Module>): Promise<Sqlite3Static> {
  if (library) return library;
  // The library reads this global variable while it starts.
  Object.assign(globalThis, {
    sqlite3ApiConfig: {
      // Callers get the errors of their statements, so the library need not log them.
      warn: () => undefined,
      // These kinds of storage cannot be used: the first needs a page, the others shared memory, which few servers
      // allow.
      disable: { vfs: { kvvfs: true, opfs: true, 'opfs-vfs': true, 'opfs-wl': true } },
    },
  });
  library = engine ? startWith(engine) : start();
  return library;
}

/**
 * Starts the library with a compiled engine. Rejects if the engine could not be loaded. The library itself would then
 * wait for ever.
 */
const startWith = (engine: Promise<WebAssembly.Module>) =>
  new Promise<Sqlite3Static>((resolve, reject) => {
    start({
      instantiateWasm(imports, onReady) {
        engine
          .then((module) => WebAssembly.instantiate(module, imports))
          .then(onReady)
          .catch(reject);
      },
    }).then(resolve, reject);
  });
