import { LOG_DATABASE } from '../../src/device/sqlite/plugin';
import { openSyncFile, type SyncFile } from '../syncFile';

/** What a storage reads at once, in bytes. The first of a file of the engine is its name. */
const SECTOR = 4096;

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

const isWhole = (file: SyncFile): boolean => listPlaces(file).every((at) => canRead(file, at));

/**
 * The places that cannot be read although most others can. A file that gives less may only sleep: what was read lately, the
 * system remembers.
 */
export function findLost(file: SyncFile): number[] {
  const places = listPlaces(file);
  const known = places.filter((at) => at > 0 && canRead(file, at));
  if (known.length * 2 < places.length - 1) return [];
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
 * A lost place in the log of written pages keeps its database closed, and the name of a file all of them. They are written
 * anew, so that the log ends there.
 *
 * @param isLate whether one file that gives nothing is lost, too, if all others are whole
 */
export async function mendFiles(folder: Folder, isLate: boolean): Promise<void> {
  const files: SyncFile[] = [];
  const look = () =>
    files.map((file) => ({
      name: readName(file),
      start: readText(file, SECTOR),
      isWhole: isWhole(file),
      lost: findLost(file),
    }));
  try {
    for await (const handle of folder.values()) files.push(await openSyncFile(handle));
    const found = look();
    // The storage has fallen asleep, or woken up, in between.
    if (JSON.stringify(look()) !== JSON.stringify(found)) return;
    const names = found.map(({ name }) => name);
    const isLost = isLate && found.filter((one) => one.isWhole).length === found.length - 1;
    for (const [index, { start, lost }] of found.entries()) {
      const file = files[index]!;
      for (const at of isLost ? [0, SECTOR] : lost) {
        if (canRead(file, at) || (at > 0 && start === DATABASE_START)) continue;
        const text = at === 0 ? guessName(start, names) : '';
        file.write(new TextEncoder().encode(text.padEnd(SECTOR, '\0')), { at });
      }
    }
  } finally {
    for (const file of files) file.close();
  }
}
