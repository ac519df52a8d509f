/** Runs the databases of the page, away from its script thread. */
import { loadSQLite } from './library';
import { createCallDatabase, createOperations } from './operations';
import { openPrivateStorage } from './privateStorage';
import type { Answer, Question } from './workerMessages';

/** After a reload, the worker of the old page ends its last write first. */
const PATIENCE = 5000;

const page = globalThis as unknown as Worker;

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

async function openDatabases() {
  if (!navigator.locks)
    throw new Error('This browser stores data only for pages with a secure address (https)');
  await takeLock();
  const sqlite3 = await loadSQLite();
  return createOperations(sqlite3, await openPrivateStorage(sqlite3));
}

const callDatabase = createCallDatabase(openDatabases());

page.onmessage = ({ data: { id, call } }: MessageEvent<Question>) => {
  const answer = (message: Answer) => {
    const { result } = message;
    page.postMessage(message, result instanceof Uint8Array ? [result.buffer] : []);
  };
  callDatabase(...call).then(
    (result) => answer({ id, result }),
    (error) => answer({ id, error }),
  );
};
