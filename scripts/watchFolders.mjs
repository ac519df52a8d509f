import { readdirSync, watch } from 'node:fs';
import { join } from 'node:path';

/** @param {string} folder */
const foldersIn = (folder) => [
  folder,
  ...readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .map(({ parentPath, name }) => join(parentPath, name)),
];

/**
 * Tells of every change below the folders. Each folder has a watch of its own: the one that Node makes of a whole tree
 * loses files that an editor or Git replaces.
 *
 * @param {readonly string[]} folders
 * @param {(folder: string) => void} onChange
 * @returns {() => void} ends it
 */
export function watchFolders(folders, onChange) {
  /** @type {import('node:fs').FSWatcher[]} */
  let watches = [];
  /** @type {NodeJS.Timeout | undefined} */
  let renewal;

  /** @param {string} path @param {string} folder */
  const watchOne = (path, folder) =>
    watch(path, (event) => {
      onChange(folder);
      // Folders come and go, too.
      if (event === 'rename') renewal ??= setTimeout(renew);
    });

  function renew() {
    renewal = undefined;
    /** @type {typeof watches} */
    const next = [];
    try {
      for (const folder of folders) for (const path of foldersIn(folder)) next.push(watchOne(path, folder));
    } catch (error) {
      for (const each of next) each.close();
      if (/** @type {NodeJS.ErrnoException} */ (error).code !== 'ENOENT') throw error;
      // A folder has gone in this moment.
      renewal = setTimeout(renew, 50);
      return;
    }
    for (const each of watches) each.close();
    watches = next;
  }
  renew();
  return () => {
    clearTimeout(renewal);
    for (const each of watches) each.close();
  };
}
