import { LOG_DATABASE } from '../../src/device/sqlite/plugin';
import { openSyncFile, type SyncFile } from '../syncFile';

/** What a storage reads at once, in bytes. The first of a file of the engine is its name. */
const SECTOR = 4096;
/** In the file of a database. */
const FIRST_PAGE_END = SECTOR + 8192;

const DATABASES = ['/app', `/${LOG_DATABASE}`];
/** So begin a database and the log of its written pages. */
const DATABASE_START = 'SQLite format 3';
const LOG_START = '7\x7f\x06';

export interface Folder extends FileSystemDirectoryHandle {
  values(): AsyncIterableIterator<FileSystemFileHandle>;
}

function canRead(file: SyncFile, at: number, target = new Uint8Array(1)): boolean {
  try {
    file.read(target, { at });
    return true;
  } catch {
    return false;
  }
}

/** Up to the first zero. Empty where nothing can be read. */
function readText(file: SyncFile, at: number): string {
  const bytes = new Uint8Array(20);
  canRead(file, at, bytes);
  return new TextDecoder().decode(bytes).split('\0')[0]!;
}

export const readName = (file: SyncFile): string => readText(file, 0);

const listPlaces = (file: SyncFile): number[] =>
  Array.from({ length: Math.ceil(file.getSize() / SECTOR) }, (_, index) => index * SECTOR);

/** Writes what is there already. A storage that sleeps takes nothing. */
function canWrite(file: SyncFile): boolean {
  const name = new Uint8Array(SECTOR);
  try {
    const length = file.read(name, { at: 0 });
    file.write(name.subarray(0, length), { at: 0 });
    file.flush();
    return true;
  } catch {
    return false;
  }
}

/**
 * The places that cannot be read although most others can. A file that gives less may only sleep: what was read lately, the
 * system remembers.
 *
 * @param isLate whether it has had the time to wake up
 */
export function findLost(file: SyncFile, isLate = false): number[] {
  const places = listPlaces(file);
  const known = places.filter((at) => at > 0 && canRead(file, at));
  if (!isLate && known.length * 2 < places.length - 1) return [];
  // It may fall asleep, or wake up, in between.
  const isAwake = () => known.length === 0 || canRead(file, known[0]!);
  return places.filter((at) => !canRead(file, at) && isAwake() && !canRead(file, at));
}

/** The name that a file has lost, if that is sure. */
function guessName(start: string, names: string[]): string {
  const isMissing = (name: string) => !names.includes(name);
  if (start === DATABASE_START) return DATABASES.find(isMissing) ?? '';
  if (!start.startsWith(LOG_START)) return '';
  const logs = DATABASES.filter((name) => !isMissing(name)).map((name) => `${name}-wal`);
  const [log = '', ...others] = logs.filter(isMissing);
  return others.length > 0 ? '' : log;
}

/**
 * A lost place in its first page or in the log of written pages keeps a database closed, and the name of a file all of them.
 * They are written anew: the log ends there, and a database without its first page is known to be damaged.
 *
 * @param isLate whether all that cannot be read is lost
 * @returns false while the storage sleeps
 */
export async function mendFiles(folder: Folder, isLate: boolean): Promise<boolean> {
  const files: SyncFile[] = [];
  const look = () =>
    files.map((file) => ({
      name: readName(file),
      start: readText(file, SECTOR),
      lost: findLost(file, isLate),
    }));
  try {
    for await (const handle of folder.values()) files.push(await openSyncFile(handle));
    const found = look();
    // The storage has fallen asleep, or woken up, in between.
    if (JSON.stringify(look()) !== JSON.stringify(found)) return false;
    if (files.length > 0 && !files.some(canWrite)) return false;
    const names = found.map(({ name }) => name);
    for (const [index, { start, lost }] of found.entries()) {
      const file = files[index]!;
      for (const at of lost) {
        if (canRead(file, at) || (at >= FIRST_PAGE_END && !start.startsWith(LOG_START))) continue;
        const text = at === 0 ? guessName(start, names) : '';
        file.write(new TextEncoder().encode(text.padEnd(SECTOR, '\0')), { at });
      }
    }
    return true;
  } finally {
    for (const file of files) file.close();
  }
}
