/** Writes files in a worker, for browsers in which pages cannot do that, such as Safari before version 26. */
import { openSyncFile } from '../syncFile';
import { openFolder } from './privateFolder';

export interface WriteRequest {
  path: string[];
  content: Uint8Array<ArrayBuffer>;
}

/** The error message, or undefined if the file was written. */
export type Failure = string | undefined;

type Movable = FileSystemFileHandle & {
  move(folder: FileSystemDirectoryHandle, name: string): Promise<void>;
};

async function fill(handle: FileSystemFileHandle, content: Uint8Array): Promise<void> {
  const file = await openSyncFile(handle);
  try {
    file.truncate(0);
    if (file.write(content, { at: 0 }) < content.length) throw new Error('There is no room for the file');
    file.flush();
  } finally {
    file.close();
  }
}

async function write({ path, content }: WriteRequest): Promise<void> {
  const name = path[path.length - 1]!;
  const folder = await openFolder(path.slice(0, -1), true);
  const draft = (await folder.getFileHandle(`${name}.draft`, { create: true })) as Movable;
  try {
    await fill(draft, content);
    // The old content is only replaced now, when the new one is complete.
    await draft.move(folder, name);
  } catch (error) {
    await folder.removeEntry(draft.name);
    throw error;
  }
}

const page = globalThis as unknown as Worker;

page.onmessage = ({ data }: MessageEvent<WriteRequest>) => {
  const answer = (failure: Failure) => page.postMessage(failure);
  write(data).then(
    () => answer(undefined),
    (error) => answer(String(error)),
  );
};
