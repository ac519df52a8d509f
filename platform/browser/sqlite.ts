/*
 * Forwards the operations of the SQLite plugin to `callDatabase`. An export first fetches the
 * content of the database and then hands it to `writeFile`.
 */
import type { PluginFactory } from '../bridge';
import type { CallDatabase } from '../sqlite/operations';

export type WriteFile = (uri: string, content: Uint8Array<ArrayBuffer>) => Promise<void>;

export const createSQLitePlugin =
  (callDatabase: CallDatabase, writeFile: WriteFile): PluginFactory =>
  () => ({
    open: (args) => callDatabase('SQLite', 'open', args),
    close: (args) => callDatabase('SQLite', 'close', args),
    delete: (args) => callDatabase('SQLite', 'delete', args),
    export: async ({ name, uri }) => writeFile(uri, await callDatabase('SQLite', 'export', { name })),
    execute(args, callback) {
      // Answers through the callback, once: with the results, or with undefined and the error.
      callDatabase('SQLite', 'execute', args).then(
        (results) => callback?.({ results }),
        (error) => callback?.(undefined, error),
      );
    },
  });
