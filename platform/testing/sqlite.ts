import { writeFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import type { SQLitePlugin } from '../../src/device/sqlite/plugin';
import type { PluginFactory } from '../bridge';
import { createReportingPlugin } from '../browser/reporting';
import { createSQLitePlugin, type WriteFile } from '../browser/sqlite';
import type { ReportingPlugin } from '../plugins';
import { loadSQLite } from '../sqlite/loadSQLite';
import { createMemoryStorage } from '../sqlite/memoryStorage';
import { createCallDatabase, createOperations } from '../sqlite/operations';
import { createTestPlatform } from './plugins';

/**
 * Creates the plugins "SQLite" and "Reporting" for tests in Node, with the engine for browsers. Each pair of plugins
 * has its own databases in memory. A closed database keeps its content until it is deleted, so a test can open it again
 * as the next start of the app does.
 */
export function createDatabasePlugins(): Record<'SQLite' | 'Reporting', PluginFactory> {
  const callDatabase = createCallDatabase(
    loadSQLite().then((library) => createOperations(library, createMemoryStorage(library))),
  );
  const write: WriteFile = (uri, content) => writeFile(fileURLToPath(uri), content);
  return {
    SQLite: createSQLitePlugin(callDatabase, write),
    Reporting: createReportingPlugin(callDatabase, write),
  };
}

/** Creates the entry `sqlite` of the platform object. */
export const createSqlitePlugin = (): SQLitePlugin =>
  createTestPlatform(createDatabasePlugins()).platform.sqlite!;

/** Creates the entry `reporting` of the platform object. */
export const createLogStore = (): ReportingPlugin =>
  createTestPlatform(createDatabasePlugins()).platform.reporting!;
