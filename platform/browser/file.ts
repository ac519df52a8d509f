import { base64ToUint8, stringToUint8, uint8ToBase64 } from '../../src/core/base64';
import type { PluginFactory } from '../bridge';
import type { DirectoryEntry, FileEncoding, FileInfo } from '../plugins';

/** Stores files and folders below one root. A path is the list of names from there. */
export interface FileStorage {
  /** The address of the root. */
  readonly uri: string;
  read(path: string[]): Promise<Uint8Array>;
  /** Replaces an older file completely, and creates missing folders. */
  write(path: string[], content: Uint8Array<ArrayBuffer>): Promise<void>;
  remove(path: string[]): Promise<void>;
  createFolder(path: string[]): Promise<void>;
  stat(path: string[]): Promise<FileInfo>;
  list(path: string[]): Promise<DirectoryEntry[]>;
}

/** Converts an address to a path below the root. Throws if the address is outside of it. */
export function toPath(storage: FileStorage, uri: string): string[] {
  const path = uri.slice(storage.uri.length).split('/').filter(Boolean);
  if (!`${uri}/`.startsWith(`${storage.uri}/`) || path.includes('..')) throw new Error(`No access to ${uri}`);
  return path;
}

export const createFilePlugin =
  (storage: FileStorage): PluginFactory =>
  () => {
    let last: Promise<unknown> = Promise.resolve();
    /** Runs operations one after another, so that a file contains the text that was written last. */
    const inOrder =
      <Request>(run: (request: Request) => Promise<unknown>) =>
      (request: Request) => {
        const result = last.then(() => run(request));
        last = result.catch(() => undefined);
        return result;
      };
    const path = (uri: string) => toPath(storage, uri);

    return {
      /**
       * Returns the address at once, because the start of the app waits for it. The folder is created before the next
       * operation runs. If that fails, later operations reject.
       */
      getUri: async ({ directory }: { directory: string }) => {
        if (directory !== 'data') throw new Error(`There is no ${directory}`);
        inOrder(storage.createFolder)([]).catch(() => undefined);
        return { uri: storage.uri };
      },
      stat: inOrder(({ uri }: { uri: string }) => storage.stat(path(uri))),
      readFile: inOrder(async ({ uri, encoding }: { uri: string; encoding: FileEncoding }) => {
        const content = await storage.read(path(uri));
        return { data: encoding === 'base64' ? uint8ToBase64(content) : new TextDecoder().decode(content) };
      }),
      writeFile: inOrder(({ uri, encoding, data }: { uri: string; encoding: FileEncoding; data: string }) =>
        storage.write(path(uri), encoding === 'base64' ? base64ToUint8(data) : stringToUint8(data)),
      ),
      copy: inOrder(async ({ fromUri, toUri }: { fromUri: string; toUri: string }) =>
        storage.write(path(toUri), new Uint8Array(await storage.read(path(fromUri)))),
      ),
      delete: inOrder(({ uri }: { uri: string }) => storage.remove(path(uri))),
      createDirectory: inOrder(({ uri }: { uri: string }) => storage.createFolder(path(uri))),
      readDirectory: inOrder(async ({ uri }: { uri: string }) => ({ files: await storage.list(path(uri)) })),
    };
  };
