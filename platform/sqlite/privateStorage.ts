import type { Database, SAHPoolUtil, Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { IO_ERROR_MESSAGE } from '../../src/device/sqlite/errors';
import { FILES_TIMEOUT, SECTOR_TIMEOUT } from '../../src/device/sqlite/timeouts';
import type { SyncFile } from '../syncFile';
import { type Folder, findBadSectors, readName, repairFiles } from './badSectors';
import { openWithRetries } from './databaseLock';
import type { Storage } from './engine';

/**
 * The number of files that are prepared. The app has two databases, and each needs two files, or three for a moment.
 * More files would make the start slower.
 */
const FILES = 8;

const NAME = 'databases';

/** The number of attempts to open the files. After that, everything that cannot be read counts as lost. */
const TRIES = Math.ceil(FILES_TIMEOUT / SECTOR_TIMEOUT);

/**
 * The beginning of a file name. At each start, the engine creates such a file and deletes it, to test how the browser
 * closes files.
 */
const TEST_FILE_PREFIX = '.opfs-sahpool-sync-check-';

/** Opens the folder of the databases. Rejects at the very first start, when there is none. */
const openFolder = async (root: FileSystemDirectoryHandle) =>
  (await (await root.getDirectoryHandle(`.${NAME}`)).getDirectoryHandle('.opaque')) as Folder;

async function findFile(root: FileSystemDirectoryHandle): Promise<FileSystemFileHandle | undefined> {
  try {
    return (await (await openFolder(root)).values().next()).value;
  } catch {
    return undefined;
  }
}

/**
 * Makes the engine do its test with an existing file instead of a new one. A full browser refuses new files, although
 * the app already has all files that it needs.
 */
function testExistingFile(): void {
  const { prototype } = FileSystemDirectoryHandle;
  const { getFileHandle, removeEntry } = prototype;
  let known: FileSystemFileHandle | undefined;
  prototype.getFileHandle = async function (name, options) {
    if (name.startsWith(TEST_FILE_PREFIX)) known = await findFile(this);
    return (name.startsWith(TEST_FILE_PREFIX) && known) || getFileHandle.call(this, name, options);
  };
  prototype.removeEntry = async function (name, options) {
    if (!(name.startsWith(TEST_FILE_PREFIX) && known)) await removeEntry.call(this, name, options);
  };
}

type OpenFile = (this: FileSystemFileHandle) => Promise<SyncFile>;

/**
 * Returns a set that collects all files that the engine opens from now on. They are checked for lost sectors later. The
 * engine keeps them open, so the check cannot open them again.
 */
function collectOpenedFiles(): Set<SyncFile> {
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
    // The second statement reads the write-ahead log, which is only possible after the first one.
    database.exec('PRAGMA locking_mode = exclusive; PRAGMA schema_version');
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}

/**
 * Opens the storage of the databases in the private files of the website.
 *
 * @param firstName the database that the app opens first; empty if that is unknown
 */
export async function openPrivateStorage(sqlite3: Sqlite3Static, firstName: string): Promise<Storage> {
  testExistingFile();
  const held = collectOpenedFiles();
  const options = {
    name: NAME,
    initialCapacity: FILES,
    // Without this, the engine deletes files that it could not open.
    preserveOnInitFailure: true,
    forceReinitIfPreviouslyFailed: true,
  };
  let first: Database | undefined;
  let tries = 1;
  const open = async () => {
    const files = await sqlite3.installOpfsSAHPoolVfs(options);
    if (files.isPaused()) await files.unpauseVfs();
    // The number of files may be wrong: the first start may have ended early, and earlier versions had more files. A
    // full browser has to work with the existing ones.
    await files.reserveMinimumCapacity(FILES).catch(() => undefined);
    await files.reduceCapacity(Math.max(0, files.getCapacity() - FILES));
    try {
      if (firstName) first = openDatabase(files, firstName);
    } catch (error) {
      // Only read and write errors lead to another attempt. The app gets all other errors when it opens the database.
      if (tries <= TRIES && String(error).includes(IO_ERROR_MESSAGE)) {
        files.pauseVfs();
        throw error;
      }
    }
    return files;
  };
  const openOrRepair = (): Promise<SAHPoolUtil> =>
    openWithRetries(open).catch(async (error) => {
      const folder = await openFolder(await navigator.storage.getDirectory()).catch(() => undefined);
      if (!folder || tries > TRIES) throw error;
      if (await repairFiles(folder, tries === TRIES)) tries++;
      return openOrRepair();
    });
  const files = await openOrRepair();

  let reading: 'works' | 'fails' | 'fails for long' = 'works';
  return {
    open(name) {
      if (name !== firstName || !first) return openDatabase(files, name);
      const opened = first;
      first = undefined;
      return opened;
    },
    hasBadSectors(name) {
      if (reading === 'works') {
        reading = 'fails';
        setTimeout(() => {
          reading = 'fails for long';
        }, SECTOR_TIMEOUT);
      }
      const isLost = (file: SyncFile) => readName(file) === `/${name}` && findBadSectors(file).length > 0;
      return reading === 'fails for long' && Array.from(held).some(isLost);
    },
    read: (name) => files.exportFile(`/${name}`) as Uint8Array<ArrayBuffer>,
    remove(name) {
      for (const suffix of ['', '-wal', '-journal']) files.unlink(`/${name}${suffix}`);
    },
  };
}
