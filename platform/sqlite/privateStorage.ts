import type { SAHPoolUtil, Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import type { Storage } from './engine';
import { openWhenFree } from './exclusiveUse';

/** The app has two databases. Each takes two files, three for a moment; every file that is ready costs time at the start. */
const FILES = 8;

const NAME = 'databases';

/** With each start the engine creates a file of such a name and deletes it, to see how the browser closes files. */
const LOOK = '.opfs-sahpool-sync-check-';

/** A file of the databases. At the very first start there is none. */
async function findFile(root: FileSystemDirectoryHandle): Promise<FileSystemFileHandle | undefined> {
  try {
    const folder = await (await root.getDirectoryHandle(`.${NAME}`)).getDirectoryHandle('.opaque');
    const files = (folder as unknown as { values(): AsyncIterator<FileSystemFileHandle> }).values();
    return (await files.next()).value;
  } catch {
    return undefined;
  }
}

/** A full browser refuses new files, though all that the app needs is there. So the engine looks at one of those. */
function lookAtKnownFile(): void {
  const { prototype } = FileSystemDirectoryHandle;
  const { getFileHandle, removeEntry } = prototype;
  let known: FileSystemFileHandle | undefined;
  prototype.getFileHandle = async function (name, options) {
    if (name.startsWith(LOOK)) known = await findFile(this);
    return (name.startsWith(LOOK) && known) || getFileHandle.call(this, name, options);
  };
  prototype.removeEntry = async function (name, options) {
    if (!(name.startsWith(LOOK) && known)) await removeEntry.call(this, name, options);
  };
}

function openFiles(sqlite3: Sqlite3Static): Promise<SAHPoolUtil> {
  const options = {
    name: NAME,
    initialCapacity: FILES,
    // Without this, files that could not be opened are deleted.
    preserveOnInitFailure: true,
    forceReinitIfPreviouslyFailed: true,
  };
  return openWhenFree(() => sqlite3.installOpfsSAHPoolVfs(options));
}

/** The private files that the browser keeps for the app. */
export async function openPrivateStorage(sqlite3: Sqlite3Static): Promise<Storage> {
  lookAtKnownFile();
  const files = await openFiles(sqlite3);
  // The first start may have been cut short. Earlier versions had more files. A full browser has to do with what is there.
  await files.reserveMinimumCapacity(FILES).catch(() => undefined);
  await files.reduceCapacity(Math.max(0, files.getCapacity() - FILES));
  return {
    open: (name) => new files.OpfsSAHPoolDb(`/${name}`),
    read: (name) => files.exportFile(`/${name}`) as Uint8Array<ArrayBuffer>,
    remove(name) {
      for (const suffix of ['', '-wal', '-journal']) files.unlink(`/${name}${suffix}`);
    },
  };
}
