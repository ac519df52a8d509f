import type { Database, SAHPoolUtil, Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { PLACE_FAILED } from '../../src/device/sqlite/errors';
import { FILE_PATIENCE, PLACE_PATIENCE } from '../../src/device/sqlite/patience';
import type { SyncFile } from '../syncFile';
import type { Storage } from './engine';
import { openWhenFree } from './exclusiveUse';
import { type Folder, findLost, mendFiles, readName } from './lostPlaces';

/** The app has two databases. Each takes two files, three for a moment; every file that is ready costs time at the start. */
const FILES = 8;

const NAME = 'databases';

/** How often the files are tried before one that gives nothing counts as lost. */
const TRIES = Math.ceil(FILE_PATIENCE / PLACE_PATIENCE);

/** With each start the engine creates a file of such a name and deletes it, to see how the browser closes files. */
const LOOK = '.opfs-sahpool-sync-check-';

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

type OpenFile = (this: FileSystemFileHandle) => Promise<SyncFile>;

/** The engine keeps its files open, and nobody else can open them meanwhile. */
function holdFiles(): Set<SyncFile> {
  const prototype = FileSystemFileHandle.prototype as unknown as { createSyncAccessHandle: OpenFile };
  const { createSyncAccessHandle } = prototype;
  const files = new Set<SyncFile>();
  prototype.createSyncAccessHandle = async function () {
    const file = await createSyncAccessHandle.call(this);
    files.add(file);
    return file;
  };
  return files;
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

/**
 * The private files that the browser keeps for the app.
 *
 * @param firstName the database that will be asked for first, if that is known
 */
export async function openPrivateStorage(sqlite3: Sqlite3Static, firstName: string): Promise<Storage> {
  lookAtKnownFile();
  const held = holdFiles();
  const options = {
    name: NAME,
    initialCapacity: FILES,
    // Without this, files that could not be opened are deleted.
    preserveOnInitFailure: true,
    forceReinitIfPreviouslyFailed: true,
  };
  let first: Database | undefined;
  let tries = 1;
  const open = async () => {
    const files = await sqlite3.installOpfsSAHPoolVfs(options);
    if (files.isPaused()) await files.unpauseVfs();
    // The first start may have been cut short. Earlier versions had more files. A full browser has to do with what is there.
    await files.reserveMinimumCapacity(FILES).catch(() => undefined);
    await files.reduceCapacity(Math.max(0, files.getCapacity() - FILES));
    try {
      if (firstName) first = openDatabase(files, firstName);
    } catch (error) {
      // What else is wrong, whoever asks for it will hear.
      if (tries <= TRIES && String(error).includes(PLACE_FAILED)) {
        files.pauseVfs();
        throw error;
      }
    }
    return files;
  };
  const openMended = (): Promise<SAHPoolUtil> =>
    openWhenFree(open).catch(async (error) => {
      const folder = await openFolder(await navigator.storage.getDirectory()).catch(() => undefined);
      if (!folder || tries > TRIES) throw error;
      if (await mendFiles(folder, tries === TRIES)) tries++;
      return openMended();
    });
  const files = await openMended();

  let reading: 'works' | 'fails' | 'fails for long' = 'works';
  return {
    open(name) {
      if (name !== firstName || !first) return openDatabase(files, name);
      const opened = first;
      first = undefined;
      return opened;
    },
    isWorn(name) {
      if (reading === 'works') {
        reading = 'fails';
        setTimeout(() => {
          reading = 'fails for long';
        }, PLACE_PATIENCE);
      }
      const isLost = (file: SyncFile) => readName(file) === `/${name}` && findLost(file).length > 0;
      return reading === 'fails for long' && Array.from(held).some(isLost);
    },
    read: (name) => files.exportFile(`/${name}`) as Uint8Array<ArrayBuffer>,
    remove(name) {
      for (const suffix of ['', '-wal', '-journal']) files.unlink(`/${name}${suffix}`);
    },
  };
}
