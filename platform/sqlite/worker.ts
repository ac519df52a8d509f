/** Runs the databases in a worker, so that they do not block the page. */
import engineFile from '@sqlite.org/sqlite-wasm/sqlite3.wasm?url';
import { acquireLock } from './databaseLock';
import type { CallDatabase } from './operations';
import { StartupCacheFile } from './startupCacheFile';
import type { CacheMessage, WorkerAnswer, WorkerCall } from './workerMessages';

const page = globalThis as unknown as Worker & { name: string };

async function openCacheFile(): Promise<StartupCacheFile> {
  await acquireLock();
  return StartupCacheFile.open();
}

/** The stored answers. Undefined in a preview, whose databases are only in memory. */
const startupCacheFile = page.name === 'preview' ? undefined : openCacheFile();
// The app gets the error when it calls a database.
startupCacheFile?.catch(() => undefined);

let databases: Promise<CallDatabase> | undefined;
let isLoaded = false;

/**
 * Loads the database engine and opens the databases. The browser compiles the engine while it loads the other scripts.
 */
function openDatabases(): Promise<CallDatabase> {
  if (databases) return databases;
  const engine = WebAssembly.compileStreaming(fetch(engineFile));
  databases = import('./privateDatabases').then(({ openPrivateDatabases, openPreviewDatabases }) =>
    startupCacheFile
      ? openPrivateDatabases(engine, startupCacheFile, page.name)
      : openPreviewDatabases(engine),
  );
  Promise.all([engine, databases]).then(
    () => {
      isLoaded = true;
    },
    () => undefined,
  );
  return databases;
}

/**
 * Sends the stored answers of the last run to the page. If they are complete, the engine is only loaded at the next
 * call, because the first page would otherwise take a third longer.
 */
async function sendCache(): Promise<void> {
  const { kept } = (await startupCacheFile) ?? {};
  if (kept) page.postMessage({ kept } satisfies CacheMessage);
  if (!kept?.isComplete) openDatabases();
}

if (page.name === 'app') sendCache().catch(openDatabases);
else openDatabases();

page.onmessage = ({ data: { id, call } }: MessageEvent<WorkerCall>) => {
  const answer = (message: WorkerAnswer) => {
    const { result } = message;
    page.postMessage(message, result instanceof Uint8Array ? [result.buffer] : []);
  };
  openDatabases()
    .then((callNow) => callNow(...call))
    .then(
      (result) => answer({ id, result }),
      async ({ message }) => {
        // After an error, the next start reads the database itself.
        if (isLoaded) (await startupCacheFile?.catch(() => undefined))?.forget();
        answer({ id, error: isLoaded ? { message } : { message, isMissing: true } });
      },
    );
};
