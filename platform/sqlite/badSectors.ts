import { LOG_DATABASE } from '../../src/device/sqlite/plugin';
import { openSyncFile, type SyncFile } from '../syncFile';

/** The number of bytes that a storage reads at once. The first sector of each file of the engine contains its name. */
const SECTOR = 4096;
/** The end of the first page in the file of a database. */
const FIRST_PAGE_END = SECTOR + 8192;

const DATABASES = ['/app', `/${LOG_DATABASE}`];
/** The first characters of a database and of a write-ahead log. */
const DATABASE_START = 'SQLite format 3';
const WAL_START = '7\x7f\x06';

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

/** Reads a text that ends with a zero byte. Returns an empty text if it cannot be read. */
function readText(file: SyncFile, at: number): string {
  const bytes = new Uint8Array(20);
  canRead(file, at, bytes);
  return new TextDecoder().decode(bytes).split('\0')[0]!;
}

export const readName = (file: SyncFile): string => readText(file, 0);

const listSectors = (file: SyncFile): number[] =>
  Array.from({ length: Math.ceil(file.getSize() / SECTOR) }, (_, index) => index * SECTOR);

/** Returns whether the storage can be written. Writes the same name again, which fails while the storage is asleep. */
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
 * Returns the positions of the sectors that cannot be read although most others can. If most sectors cannot be read,
 * returns an empty list: the storage may only be asleep, while the system still has some sectors in its cache.
 *
 * @param isLate whether the storage has had enough time to wake up
 */
export function findBadSectors(file: SyncFile, isLate = false): number[] {
  const places = listSectors(file);
  const known = places.filter((at) => at > 0 && canRead(file, at));
  if (!isLate && known.length * 2 < places.length - 1) return [];
  // The storage may fall asleep or wake up during these reads. So a sector only counts as bad if it fails twice, and a
  // readable sector can be read in between.
  const isAwake = () => known.length === 0 || canRead(file, known[0]!);
  return places.filter((at) => !canRead(file, at) && isAwake() && !canRead(file, at));
}

/** Guesses the name of a file whose name cannot be read. Returns an empty text if the name is not certain. */
function guessName(start: string, names: string[]): string {
  const isMissing = (name: string) => !names.includes(name);
  if (start === DATABASE_START) return DATABASES.find(isMissing) ?? '';
  if (!start.startsWith(WAL_START)) return '';
  const logs = DATABASES.filter((name) => !isMissing(name)).map((name) => `${name}-wal`);
  const [log = '', ...others] = logs.filter(isMissing);
  return others.length > 0 ? '' : log;
}

/**
 * Repairs the files of the databases by overwriting unreadable sectors. A database cannot be opened if its first page
 * or a part of its write-ahead log is unreadable. If the name of a file is unreadable, no database can be opened. After
 * the repair, the log ends at the overwritten sector, and a database without its first page is recognised as damaged.
 *
 * @param isLate whether all unreadable sectors count as lost
 * @returns false while the storage is asleep
 */
export async function repairFiles(folder: Folder, isLate: boolean): Promise<boolean> {
  const files: SyncFile[] = [];
  const inspectFiles = () =>
    files.map((file) => ({
      name: readName(file),
      start: readText(file, SECTOR),
      lost: findBadSectors(file, isLate),
    }));
  try {
    for await (const handle of folder.values()) files.push(await openSyncFile(handle));
    const found = inspectFiles();
    // If the results differ, the storage has fallen asleep or woken up meanwhile.
    if (JSON.stringify(inspectFiles()) !== JSON.stringify(found)) return false;
    if (files.length > 0 && !files.some(canWrite)) return false;
    const names = found.map(({ name }) => name);
    for (const [index, { start, lost }] of found.entries()) {
      const file = files[index]!;
      for (const at of lost) {
        if (canRead(file, at) || (at >= FIRST_PAGE_END && !start.startsWith(WAL_START))) continue;
        const text = at === 0 ? guessName(start, names) : '';
        file.write(new TextEncoder().encode(text.padEnd(SECTOR, '\0')), { at });
      }
    }
    return true;
  } finally {
    for (const file of files) file.close();
  }
}
