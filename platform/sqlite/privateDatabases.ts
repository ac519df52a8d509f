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
    // Fails again for whoever asks for it.
  }
  return operations;
}

/** @param firstName the database that will be asked for first, if that is known */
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

/** The app may be open beside a preview, with data of its own. */
export const openPreviewDatabases = (engine: Promise<WebAssembly.Module>): CallDatabase =>
  createCallDatabase(openInMemory(engine));
