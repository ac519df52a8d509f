/*
 * Keeps files in the browser's own storage and addresses them by lists of names: `['a', 'b.txt']`
 * is `b.txt` in the folder `a` below "data". `openFolder` walks to the folder, and `openFile`
 * takes the last name as the file. Missing folders and files are created for a write, while
 * reading rejects. Where browsers lack `createWritable`, the write goes to a worker that lives for
 * that one request.
 */
import type { FileStorage } from './file';
import type { Failure, WriteRequest } from './fileWriter';
import { openFolder } from './privateFolder';

async function openFile(path: string[], create = false): Promise<FileSystemFileHandle> {
  const folder = await openFolder(path.slice(0, -1), create);
  return folder.getFileHandle(path[path.length - 1]!, { create });
}

async function writeInWorker(request: WriteRequest): Promise<void> {
  const worker = new Worker(new URL('./fileWriter.ts', import.meta.url), { type: 'module' });
  const failure = await new Promise<Failure>((resolve) => {
    worker.onmessage = ({ data }: MessageEvent<Failure>) => resolve(data);
    // An empty text would count as success below, hence the substitute message.
    worker.onerror = ({ message }) => resolve(message || 'The file could not be written');
    worker.postMessage(request);
  });
  // Comes before the throw, so that a failed write does not leave its worker running.
  worker.terminate();
  if (failure) throw new Error(failure);
}

async function infoOf(handle: FileSystemHandle) {
  if (handle.kind === 'directory') return { type: 'directory', size: 0 } as const;
  const { size, lastModified } = await (handle as FileSystemFileHandle).getFile();
  return { type: 'file', size, mtime: lastModified } as const;
}

/** The private files of the website, which only this app can access. */
export const privateFiles: FileStorage = {
  uri: 'file:///data',

  async read(path) {
    const file = await (await openFile(path)).getFile();
    return new Uint8Array(await file.arrayBuffer());
  },

  async write(path, content) {
    if (!('createWritable' in FileSystemFileHandle.prototype)) return writeInWorker({ path, content });
    const writable = await (await openFile(path, true)).createWritable();
    await writable.write(content);
    // The old content is only replaced now, when the new one is complete.
    await writable.close();
  },

  async remove(path) {
    const folder = await openFolder(path.slice(0, -1));
    // `recursive` lets a folder go together with its content. Without it, a folder that is not
    // empty is refused.
    await folder.removeEntry(path[path.length - 1]!, { recursive: true });
  },

  async createFolder(path) {
    await openFolder(path, true);
  },

  async stat(path) {
    // A rejection here means a file or nothing at all. `openFile` then tells the two apart,
    // because it rejects if nothing is there.
    const isFolder = await openFolder(path).then(
      () => true,
      () => false,
    );
    return isFolder ? { type: 'directory', size: 0 } : infoOf(await openFile(path));
  },

  async list(path) {
    const entries = [];
    for await (const [name, handle] of await openFolder(path))
      entries.push({ name, ...(await infoOf(handle)) });
    return entries;
  },
};
