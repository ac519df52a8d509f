/*
 * Backs the plugin "File" with real files on the disk of Node. The storage functions get a path as
 * a list of names and resolve it below one root folder, which is deleted when the test finishes.
 * Call it from within a running test, since `onTestFinished` needs one.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { mkdir, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { onTestFinished } from 'vitest';
import type { PluginFactory } from '../bridge';
import { createFilePlugin } from '../browser/file';
import type { FileInfo } from '../plugins';

async function infoOf(file: string): Promise<FileInfo> {
  const found = await stat(file);
  return found.isDirectory()
    ? { type: 'directory', size: 0 }
    : { type: 'file', size: found.size, mtime: found.mtimeMs };
}

/** Creates the plugin "File" for a test in Node, with a temporary folder of its own. */
export function createTestFilePlugin(): PluginFactory {
  const root = mkdtempSync(join(tmpdir(), 'driver-app-'));
  onTestFinished(() => rmSync(root, { recursive: true, force: true }));
  const locate = (path: string[]) => join(root, ...path);
  // An existing folder is no error. `void` drops the path that `mkdir` may return.
  const createFolder = async (folder: string) => void (await mkdir(folder, { recursive: true }));

  return createFilePlugin({
    uri: pathToFileURL(root).href,
    read: (path) => readFile(locate(path)),
    async write(path, content) {
      // `writeFile` does not create missing folders.
      await createFolder(dirname(locate(path)));
      await writeFile(locate(path), content);
    },
    // Without `force`, removing a missing path rejects.
    remove: (path) => rm(locate(path), { recursive: true }),
    createFolder: (path) => createFolder(locate(path)),
    stat: (path) => infoOf(locate(path)),
    list: async (path) =>
      Promise.all(
        (await readdir(locate(path))).map(async (name) => ({
          name,
          ...(await infoOf(locate([...path, name]))),
        })),
      ),
  });
}
