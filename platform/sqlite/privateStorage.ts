import type { SAHPoolUtil, Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import type { Storage } from './engine';
import { openWhenFree } from './exclusiveUse';

/** The app has two databases. Each takes two files, three for a moment; every file that is ready costs time at the start. */
const FILES = 8;

function openFiles(sqlite3: Sqlite3Static): Promise<SAHPoolUtil> {
  const options = {
    name: 'databases',
    initialCapacity: FILES,
    // Without this, files that could not be opened are deleted.
    preserveOnInitFailure: true,
    forceReinitIfPreviouslyFailed: true,
  };
  return openWhenFree(() => sqlite3.installOpfsSAHPoolVfs(options));
}

/** The private files that the browser keeps for the app. */
export async function openPrivateStorage(sqlite3: Sqlite3Static): Promise<Storage> {
  const files = await openFiles(sqlite3);
  // The first start may have been cut short. Earlier versions had more files.
  await files.reserveMinimumCapacity(FILES);
  await files.reduceCapacity(Math.max(0, files.getCapacity() - FILES));
  return {
    open: (name) => new files.OpfsSAHPoolDb(`/${name}`),
    read: (name) => files.exportFile(`/${name}`) as Uint8Array<ArrayBuffer>,
    remove(name) {
      for (const suffix of ['', '-wal', '-journal']) files.unlink(`/${name}${suffix}`);
    },
  };
}
