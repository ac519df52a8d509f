import type { Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { isDamage, isStorageFailure } from '../../src/device/sqlite/errors';
import { LOG_DATABASE } from '../../src/device/sqlite/plugin';
import type { ArgumentRecord } from '../bridge';
import { SQLiteEngine, type Storage } from './engine';
import { ReportStore } from './reportStore';
import type { StartupCacheWriter } from './startupCacheWriter';

/** Returns the operations of the plugins "SQLite" and "Reporting". All of them are synchronous. */
export function createOperations(
  sqlite3: Sqlite3Static,
  storage: Storage,
  startupCacheWriter?: StartupCacheWriter,
) {
  const engine = new SQLiteEngine(sqlite3, storage, startupCacheWriter);
  let reportStore: ReportStore | undefined;
  let limits: ArgumentRecord | undefined;
  const openStore = () => {
    const opened = new ReportStore(engine.open(LOG_DATABASE));
    if (limits) opened.configure(limits);
    return opened;
  };
  const store = () => {
    if (reportStore?.isOpen) return reportStore;
    try {
      reportStore = openStore();
    } catch (error) {
      if (!isDamage(error) && !isStorageFailure(error)) throw error;
      // The log cannot be read. It is deleted, because it is more important that new records can be written.
      engine.delete(LOG_DATABASE);
      reportStore = openStore();
    }
    return reportStore;
  };

  return {
    SQLite: {
      open: ({ name }) => void engine.open(name),
      close: ({ name }) => engine.close(name),
      delete: ({ name }) => engine.delete(name),
      export: ({ name }) => engine.export(name),
      execute: (request) => engine.execute(request),
      /** Called after the first page. The answers to later queries are not stored for the next start. */
      endStart: () => startupCacheWriter?.end(),
    },
    Reporting: {
      configure(given) {
        limits = given;
        store().configure(given);
      },
      insertReports: ({ entries }) => store().insert('reports', entries),
      insertStats: ({ entries }) => store().insert('stats', entries),
      getReportEntries: (query) => ({ entries: store().reports.read(query) }),
      getStatEntries: (query) => ({ entries: store().stats.read(query) }),
      searchReportEntries: ({ errorCodes }) => ({ entries: store().reports.search('errorCode', errorCodes) }),
      deleteReportEntries: ({ ids }) => ({ deleted: store().reports.delete(ids) }),
      deleteStatEntries: ({ ids }) => ({ deleted: store().stats.delete(ids) }),
      export: () => store().export(),
      getSize: () => ({ size: store().size }),
    },
  } satisfies Record<string, Record<string, (args: ArgumentRecord) => unknown>>;
}

type Operations = ReturnType<typeof createOperations>;

/** Calls an operation of the databases. Calls run in their order. Rejects with a record that has a `message`. */
export type CallDatabase = (
  plugin: keyof Operations,
  operation: string,
  args?: ArgumentRecord,
) => Promise<ArgumentRecord>;

export const createCallDatabase =
  (operations: Promise<Operations>): CallDatabase =>
  async (plugin, operation, args) => {
    try {
      const run = ((await operations)[plugin] as Record<string, (args: ArgumentRecord) => unknown>)[
        operation
      ]!;
      return run(args);
    } catch (error) {
      throw { message: error instanceof Error ? error.message : String(error) };
    }
  };
