import type { Database, SAHPoolUtil, Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { openSyncFile, type SyncFile } from '../syncFile';
import type { Storage } from './engine';
import { openWhenFree } from './exclusiveUse';

/** The app has two databases. Each takes two files, three for a moment; every file that is ready costs time at the start. */
const FILES = 8;

const NAME = 'databases';

/** In bytes. */
const NAME_LENGTH = 4096;

/** With each start the engine creates a file of such a name and deletes it, to see how the browser closes files. */
const LOOK = '.opfs-sahpool-sync-check-';

/** Only workers have it. */
declare const FileSystemSyncAccessHandle: { prototype: SyncFile };

interface Folder extends FileSystemDirectoryHandle {
  values(): AsyncIterableIterator<FileSystemFileHandle>;
}

/** Of the databases. At the very first start there is none. */
const openFolder = async (root: FileSystemDirectoryHandle) =>
  (await (await root.getDirectoryHandle(`.${NAME}`)).getDirectoryHandle('.opaque')) as Folder;

async function findFile(root: FileSystemDirectoryHandle): Promise<FileSystemFileHandle | undefined> {
  try {
    return (await (await openFolder(root)).values().next()).value;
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

/**
 * The name of a file stands in it. One that cannot be read any more would keep all others closed for ever.
 *
 * @returns what the removed files hold behind their names
 */
async function removeNameless(): Promise<Uint8Array[]> {
  const folder = await openFolder(await navigator.storage.getDirectory());
  const contents: Uint8Array[] = [];
  for await (const handle of folder.values()) {
    const file = await openSyncFile(handle);
    let isReadable = true;
    try {
      file.read(new Uint8Array(NAME_LENGTH), { at: 0 });
    } catch {
      isReadable = false;
      const content = new Uint8Array(Math.max(0, file.getSize() - NAME_LENGTH));
      passGaps(() => file.read(content, { at: NAME_LENGTH }));
      contents.push(content);
    }
    file.close();
    if (!isReadable) await folder.removeEntry(handle.name);
  }
  return contents;
}

async function openFiles(sqlite3: Sqlite3Static): Promise<{ files: SAHPoolUtil; nameless: Uint8Array[] }> {
  const options = {
    name: NAME,
    initialCapacity: FILES,
    // Without this, files that could not be opened are deleted.
    preserveOnInitFailure: true,
    forceReinitIfPreviouslyFailed: true,
  };
  const open = () => sqlite3.installOpfsSAHPoolVfs(options);
  try {
    return { files: await openWhenFree(open), nameless: [] };
  } catch (error) {
    const nameless = await removeNameless().catch(() => {
      throw error;
    });
    return { files: await open(), nameless };
  }
}

/**
 * Places that cannot be read count as empty meanwhile. So the log of written pages ends there; otherwise the engine would
 * give up the whole database.
 */
function passGaps<Result>(run: () => Result): Result {
  const { prototype } = FileSystemSyncAccessHandle;
  const { read } = prototype;
  prototype.read = function (target, options) {
    try {
      return read.call(this, target, options);
    } catch {
      target.fill(0);
      return target.byteLength;
    }
  };
  try {
    return run();
  } finally {
    prototype.read = read;
  }
}

function openDatabase(files: SAHPoolUtil, name: string): Database {
  const database = new files.OpfsSAHPoolDb(`/${name}`);
  try {
    // The second reads the log, which needs the first.
    database.exec('PRAGMA locking_mode = exclusive; PRAGMA schema_version');
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}

/** What is no database stays out. */
function importDatabase(files: SAHPoolUtil, name: string, content: Uint8Array): void {
  try {
    files.importDb(`/${name}`, content);
  } catch {}
}

/** The private files that the browser keeps for the app. */
export async function openPrivateStorage(sqlite3: Sqlite3Static): Promise<Storage> {
  lookAtKnownFile();
  const { files, nameless } = await openFiles(sqlite3);
  // The first start may have been cut short. Earlier versions had more files. A full browser has to do with what is there.
  await files.reserveMinimumCapacity(FILES).catch(() => undefined);
  await files.reduceCapacity(Math.max(0, files.getCapacity() - FILES));
  return {
    open(name) {
      // The database that is missing has lost its name.
      if (!files.getFileNames().includes(`/${name}`))
        for (const content of nameless.splice(0)) importDatabase(files, name, content);
      try {
        return openDatabase(files, name);
      } catch {
        return passGaps(() => openDatabase(files, name));
      }
    },
    read: (name) => files.exportFile(`/${name}`) as Uint8Array<ArrayBuffer>,
    remove(name) {
      for (const suffix of ['', '-wal', '-journal']) files.unlink(`/${name}${suffix}`);
    },
  };
}
