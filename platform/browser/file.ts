import { base64ToUint8, stringToUint8, uint8ToBase64 } from '../../src/core/base64';
import type { PluginFactory } from '../bridge';
import type { DirectoryEntry, FileEncoding, FileInfo } from '../plugins';

/** Files and folders below one root; a path lists the names from there. */
export interface FileStorage {
  /** The address of the root. */
  readonly uri: string;
  read(path: string[]): Promise<Uint8Array>;
  /** Replaces an older file whole, and creates missing folders. */
  write(path: string[], content: Uint8Array<ArrayBuffer>): Promise<void>;
  remove(path: string[]): Promise<void>;
  createFolder(path: string[]): Promise<void>;
  stat(path: string[]): Promise<FileInfo>;
  list(path: string[]): Promise<DirectoryEntry[]>;
}

/** The path below the root of the storage; no address leads out of it. */
export function toPath(storage: FileStorage, uri: string): string[] {
  const path = uri.slice(storage.uri.length).split('/').filter(Boolean);
  if (!`${uri}/`.startsWith(`${storage.uri}/`) || path.includes('..')) throw new Error(`No access to ${uri}`);
  return path;
}

export const createFilePlugin =
  (storage: FileStorage): PluginFactory =>
  () => {
    let last: Promise<unknown> = Promise.resolve();
    /** One after another, so that a file ends with what was written to it last. */
    const inOrder =
      <Request>(run: (request: Request) => Promise<unknown>) =>
      (request: Request) => {
        const result = last.then(() => run(request));
        last = result.catch(() => undefined);
        return result;
      };
    const path = (uri: string) => toPath(storage, uri);

    return {
      /** The folder is there for the calls that follow, or those fail. The start of the app does not wait for it. */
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
