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
 * Calls `onChange` after every change in the folders and their subfolders. Each subfolder has its own watcher, because
 * the recursive watcher of Node misses files that an editor or Git replaces.
 *
 * @param {readonly string[]} folders
 * @param {(folder: string) => void} onChange
 * @returns {() => void} a function that stops the watching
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
      // A subfolder may have been added or removed.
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
      // A subfolder was deleted meanwhile.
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
