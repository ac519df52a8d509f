import { writeFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import type { SQLitePlugin } from '../../src/device/sqlite/plugin';
import { SQLiteEngine } from '../sqlite/engine';
import { loadSQLite } from '../sqlite/library';
import { createMemoryStorage } from '../sqlite/memoryStorage';

/**
 * The entry `sqlite` for tests in Node: the engine of the browser, in memory. Each plugin has databases of its own;
 * a closed one keeps its content until it is deleted, so opening it again stands for the next start of the app.
 */
export function createSqlitePlugin(): SQLitePlugin {
  const engine = loadSQLite().then((library) => new SQLiteEngine(library, createMemoryStorage(library)));
  return {
    open: async ({ name }) => void (await engine).open(name),
    close: async ({ name }) => (await engine).close(name),
    delete: async ({ name }) => (await engine).delete(name),
    export: async ({ name, uri }) => writeFile(fileURLToPath(uri), (await engine).export(name)),
    execute(request, success, failure) {
      engine.then((ready) => ready.execute(request)).then(success, failure);
    },
  };
}
