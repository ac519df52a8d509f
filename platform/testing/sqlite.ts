import { writeFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import type { SQLitePlugin } from '../../src/device/sqlite/plugin';
import type { PluginFactory } from '../bridge';
import { createReportingPlugin } from '../browser/reporting';
import { createSQLitePlugin, type WriteFile } from '../browser/sqlite';
import type { ReportingPlugin } from '../plugins';
import { loadSQLite } from '../sqlite/library';
import { createMemoryStorage } from '../sqlite/memoryStorage';
import { createCallDatabase, createOperations } from '../sqlite/operations';
import { createTestPlatform } from './plugins';

/**
 * The plugins "SQLite" and "Reporting" for tests in Node: the engine of the browser, in memory. Each pair has
 * databases of its own; a closed one keeps its content until it is deleted, so opening it again stands for the next
 * start of the app.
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

/** The entry `sqlite` of the platform. */
export const createSqlitePlugin = (): SQLitePlugin =>
  createTestPlatform(createDatabasePlugins()).platform.sqlite!;

/** The entry `reporting` of the platform. */
export const createLogStore = (): ReportingPlugin =>
  createTestPlatform(createDatabasePlugins()).platform.reporting!;
