import type { AnswerFile } from './answerFile';
import { AnswerKeeper } from './answerKeeper';
import { loadSQLite } from './library';
import { type CallDatabase, createCallDatabase, createOperations } from './operations';
import { openPrivateStorage } from './privateStorage';

async function openDatabases(
  engine: Promise<WebAssembly.Module>,
  answerFile: Promise<AnswerFile>,
  firstName: string,
) {
  const [sqlite3, file] = await Promise.all([loadSQLite(engine), answerFile]);
  const answerKeeper = new AnswerKeeper(file, firstName);
  const operations = createOperations(sqlite3, await openPrivateStorage(sqlite3, firstName), answerKeeper);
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
  answerFile: Promise<AnswerFile>,
  firstName: string,
): CallDatabase => createCallDatabase(openDatabases(engine, answerFile, firstName));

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
