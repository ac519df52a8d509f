import { loadSQLite } from './library';
import { type CallDatabase, createCallDatabase, createOperations } from './operations';
import { openPrivateStorage } from './privateStorage';

/** After a reload, the worker of the old page ends its last write first. */
const PATIENCE = 5000;

/** Two pages at once would destroy each other's data. The lock ends with this worker. */
function takeLock(): Promise<void> {
  return new Promise((resolve, reject) => {
    const signal = AbortSignal.timeout(PATIENCE);
    const holdForEver = () => {
      resolve();
      return new Promise(() => undefined);
    };
    navigator.locks
      .request('databases', { signal }, holdForEver)
      .catch(() => reject(new Error('The app is open in another tab')));
  });
}

async function openDatabases(engine: Promise<WebAssembly.Module>, firstName: string) {
  if (!navigator.locks)
    throw new Error('This browser stores data only for pages with a secure address (https)');
  const [sqlite3] = await Promise.all([loadSQLite(engine), takeLock()]);
  const operations = createOperations(sqlite3, await openPrivateStorage(sqlite3));
  try {
    if (firstName) operations.SQLite.open({ name: firstName });
  } catch {
    // Fails again for whoever asks for it.
  }
  return operations;
}

/** The name of the worker whose databases end with its page. */
const PREVIEW = 'preview';

/** The app may be open beside it, with data of its own. */
async function openPreviewDatabases(engine: Promise<WebAssembly.Module>) {
  const [sqlite3, { createMemoryStorage }] = await Promise.all([
    loadSQLite(engine),
    import('./memoryStorage'),
  ]);
  return createOperations(sqlite3, createMemoryStorage(sqlite3));
}

/** @param firstName the database that will be asked for first, if that is known; "preview" keeps all in memory */
export const openPrivateDatabases = (engine: Promise<WebAssembly.Module>, firstName: string): CallDatabase =>
  createCallDatabase(firstName === PREVIEW ? openPreviewDatabases(engine) : openDatabases(engine, firstName));
