import { loadSQLite } from './loadSQLite';
import { type CallDatabase, createCallDatabase, createOperations } from './operations';
import { openPrivateStorage } from './privateStorage';
import type { StartupCacheFile } from './startupCacheFile';
import { StartupCacheWriter } from './startupCacheWriter';

async function openDatabases(
  engine: Promise<WebAssembly.Module>,
  startupCacheFile: Promise<StartupCacheFile>,
  firstName: string,
) {
  const [sqlite3, file] = await Promise.all([loadSQLite(engine), startupCacheFile]);
  const startupCacheWriter = new StartupCacheWriter(file, firstName);
  const operations = createOperations(
    sqlite3,
    await openPrivateStorage(sqlite3, firstName),
    startupCacheWriter,
  );
  try {
    if (firstName) operations.SQLite.open({ name: firstName });
  } catch {
    // The app gets the error when it opens the database.
  }
  return operations;
}

/** @param firstName the database that the app opens first; empty if that is unknown */
export const openPrivateDatabases = (
  engine: Promise<WebAssembly.Module>,
  startupCacheFile: Promise<StartupCacheFile>,
  firstName: string,
): CallDatabase => createCallDatabase(openDatabases(engine, startupCacheFile, firstName));

async function openInMemory(engine: Promise<WebAssembly.Module>) {
  const [sqlite3, { createMemoryStorage }] = await Promise.all([
    loadSQLite(engine),
    import('./memoryStorage'),
  ]);
  return createOperations(sqlite3, createMemoryStorage(sqlite3));
}

/** Opens the databases of a preview in memory, because the app may be open at the same time with its own data. */
export const openPreviewDatabases = (engine: Promise<WebAssembly.Module>): CallDatabase =>
  createCallDatabase(openInMemory(engine));
