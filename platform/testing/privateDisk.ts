import { readFile } from 'node:fs/promises';
import { resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { createFilePlugin, type FileStorage, toPath } from '../browser/file';
import { createReportingPlugin } from '../browser/reporting';
import { createSQLitePlugin, type WriteFile } from '../browser/sqlite';
import type { Platform } from '../plugins';
import { type CallDatabase, createCallDatabase, createOperations } from '../sqlite/operations';
import { openPrivateStorage } from '../sqlite/privateStorage';
import { createTestPlatform } from './plugins';

/** The number of bytes that a storage reads at once. If one of them cannot be read, none can. */
export const SECTOR = 4096;

interface Content {
  bytes: Uint8Array<ArrayBuffer>;
  /** Sectors that cannot be read until they are written again. */
  badSectors: Set<number>;
}

/** The kinds of access to the storage. */
export type DiskCall = 'open' | 'read' | 'write' | 'flush';

/** Simulates the private files of a browser in memory. The storage can be full, broken or asleep. */
export class PrivateDisk {
  /** The capacity in bytes. */
  size = Number.POSITIVE_INFINITY;
  readonly files = new Map<string, Content>();
  readonly folders = new Set<string>();
  /** Whether to simulate a phone, whose databases cannot distinguish lost data from a sleeping storage. */
  isOfPhone = false;
  /** Returns whether the storage, or one of its files, is asleep now. */
  sleeps: (call: DiskCall, path: string) => boolean = () => false;

  /** Returns a storage with the same content. */
  copy(): PrivateDisk {
    const copy = new PrivateDisk();
    for (const [path, { bytes, badSectors }] of this.files)
      copy.files.set(path, { bytes: bytes.slice(), badSectors: new Set(badSectors) });
    for (const path of this.folders) copy.folders.add(path);
    return copy;
  }

  get used(): number {
    return Array.from(this.files.values()).reduce((sum, { bytes }) => sum + bytes.length, 0);
  }

  /** Returns the file of a database or of its write-ahead log. The first sector contains the name. */
  find(name: string): Content & { sectors: number } {
    const isIt = ({ bytes }: Content) =>
      bytes.length > SECTOR && new TextDecoder().decode(bytes.subarray(0, 50)).startsWith(`/${name}\0`);
    const content = Array.from(this.files.values()).find(isIt)!;
    return { ...content, sectors: content.bytes.length / SECTOR };
  }

  resize(content: Content, size: number): void {
    const { bytes, badSectors } = content;
    if (this.used + size - bytes.length > this.size) throw new Error('The storage is full');
    content.bytes = new Uint8Array(size);
    content.bytes.set(bytes.subarray(0, size));
    for (const sector of badSectors) if (sector * SECTOR >= size) badSectors.delete(sector);
  }

  /** Returns the plugins of a new page. The last page ends, whatever it was doing. */
  async openPage(): Promise<Platform> {
    endPage();
    let isOpen = true;
    endPage = () => {
      isOpen = false;
    };
    checkAccess = (call, path) => {
      if (!isOpen) throw new Error('The page has ended');
      if (this.sleeps(call, path)) throw new Error('The storage sleeps');
    };
    /** Wraps a call, so that a page gets no answer after it has ended. */
    const untilEnd =
      <Args extends unknown[], Result>(call: (...args: Args) => Promise<Result>) =>
      (...args: Args) =>
        new Promise<Result>((resolve, reject) => {
          if (!isOpen) throw new Error('The page has ended');
          call(...args).then(
            (result) => isOpen && resolve(result),
            (error) => isOpen && reject(error),
          );
        });
    provide(this);
    // Imported only now, because this module opens its folder when it is loaded.
    const { privateFiles } = await import('../browser/privateFiles');
    const engine = await untilEnd(loadEngine)();
    const storage = openPrivateStorage(engine, 'app');
    const callDatabase: CallDatabase = untilEnd(
      createCallDatabase(
        storage.then((files) =>
          createOperations(engine, this.isOfPhone ? { ...files, hasBadSectors: undefined } : files),
        ),
      ),
    );
    const files = Object.fromEntries(
      Object.entries(privateFiles).map(([name, member]) => [
        name,
        typeof member === 'string' ? member : untilEnd(member),
      ]),
    ) as unknown as FileStorage;
    const write: WriteFile = (uri, content) => files.write(toPath(files, uri), content);
    const { platform } = createTestPlatform({
      SQLite: createSQLitePlugin(callDatabase, write),
      Reporting: createReportingPlugin(callDatabase, write),
      File: createFilePlugin(files),
    });
    return platform;
  }
}

/** The storage of the current page. It is a global variable, because the plugins open their folder only once. */
let disk: PrivateDisk;
let endPage = () => {};
/** Throws if the page has ended or the storage is asleep. */
let checkAccess: (call: DiskCall, path: string) => void;

class SyncFile {
  /**
   * The function `checkAccess` of the page that has opened the file. It throws as soon as that page has ended, even if
   * there is a new page.
   */
  private checkAccess = checkAccess;

  constructor(
    private readonly content: Content,
    private readonly path: string,
  ) {}

  getSize = () => this.content.bytes.length;

  close(): void {
    this.checkAccess = () => {
      throw new Error('The file is closed');
    };
  }

  flush(): void {
    this.checkAccess('flush', this.path);
    this.checkAccess('write', this.path);
  }

  truncate(size: number): void {
    this.checkAccess('write', this.path);
    disk.resize(this.content, size);
  }

  read(target: Uint8Array, { at = 0 } = {}): number {
    const part = this.content.bytes.subarray(at, at + target.length);
    if (part.length === 0) return 0;
    this.checkAccess('read', this.path);
    for (const sector of this.content.badSectors)
      if (sector * SECTOR < at + part.length && (sector + 1) * SECTOR > at)
        throw new Error('The place cannot be read');
    target.set(part);
    return part.length;
  }

  write(source: Uint8Array, { at = 0 } = {}): number {
    this.checkAccess('write', this.path);
    const end = at + source.byteLength;
    if (end > this.getSize()) this.truncate(end);
    this.content.bytes.set(new Uint8Array(source.buffer, source.byteOffset, source.byteLength), at);
    for (const sector of this.content.badSectors)
      if (sector * SECTOR >= at && (sector + 1) * SECTOR <= end) this.content.badSectors.delete(sector);
    return source.byteLength;
  }
}

class FileHandle {
  readonly kind = 'file';

  constructor(
    private readonly path: string,
    readonly name: string,
  ) {}

  async createSyncAccessHandle(): Promise<SyncFile> {
    checkAccess('open', this.path);
    return new SyncFile(disk.files.get(this.path)!, this.path);
  }

  async getFile(): Promise<Blob> {
    const file = await this.createSyncAccessHandle();
    const bytes = new Uint8Array(file.getSize());
    file.read(bytes);
    return Object.assign(new Blob([bytes]), { lastModified: 0 });
  }

  /** The new content replaces the old one when the file is closed. */
  async createWritable() {
    const { path } = this;
    const content: Content = { bytes: new Uint8Array(), badSectors: new Set() };
    return {
      async write(bytes: Uint8Array) {
        new SyncFile(content, path).write(bytes);
      },
      async close() {
        checkAccess('write', path);
        disk.files.set(path, content);
      },
    };
  }
}

class FolderHandle {
  readonly kind = 'directory';

  constructor(private readonly path = '') {}

  async getDirectoryHandle(name: string, { create = false } = {}): Promise<FolderHandle> {
    const path = `${this.path}/${name}`;
    checkAccess('open', path);
    if (create) disk.folders.add(path);
    if (!disk.folders.has(path)) throw new Error(`There is no folder ${path}`);
    return new FolderHandle(path);
  }

  async getFileHandle(name: string, { create = false } = {}): Promise<FileHandle> {
    const path = `${this.path}/${name}`;
    checkAccess('open', path);
    if (!disk.files.has(path)) {
      if (!create || disk.used >= disk.size) throw new Error(`There is no file ${path}`);
      disk.files.set(path, { bytes: new Uint8Array(), badSectors: new Set() });
    }
    return new FileHandle(path, name);
  }

  async removeEntry(name: string): Promise<void> {
    const path = `${this.path}/${name}`;
    checkAccess('write', path);
    disk.files.delete(path);
  }

  async *values(): AsyncIterable<FileHandle> {
    checkAccess('open', this.path);
    for (const path of Array.from(disk.files.keys())) {
      const border = path.lastIndexOf('/');
      if (path.slice(0, border) === this.path) yield new FileHandle(path, path.slice(border + 1));
    }
  }

  async *[Symbol.asyncIterator](): AsyncIterable<[string, FileHandle]> {
    for await (const handle of this.values()) yield [handle.name, handle];
  }
}

/** The original members of these classes, which `openPrivateStorage` changes. */
const handles = [FileHandle, FolderHandle].map(({ prototype }) => ({
  prototype,
  members: Object.getOwnPropertyDescriptors(prototype),
}));

/** Provides the objects that the engine and the plugins need from a browser. */
function provide(used: PrivateDisk): void {
  disk = used;
  for (const { prototype, members } of handles) Object.defineProperties(prototype, members);
  const storage = { getDirectory: async () => new FolderHandle() };
  Object.defineProperty(globalThis, 'navigator', { value: { userAgent: '', storage }, configurable: true });
  Object.assign(globalThis, {
    FileSystemHandle: Object,
    FileSystemDirectoryHandle: FolderHandle,
    FileSystemFileHandle: FileHandle,
    FileSystemSyncAccessHandle: SyncFile,
    sqlite3ApiConfig: {
      warn: () => undefined,
      error: () => undefined,
      disable: { vfs: { kvvfs: true, opfs: true, 'opfs-vfs': true, 'opfs-wl': true } },
    },
  });
}

const folder = resolve('node_modules/@sqlite.org/sqlite-wasm/dist');
const compiled = readFile(`${folder}/sqlite3.wasm`).then((bytes) => WebAssembly.compile(bytes));

/** Loads the engine for browsers, which can use private files. Each page has its own. */
async function loadEngine(): Promise<Sqlite3Static> {
  const { default: start } = await import(/* @vite-ignore */ pathToFileURL(`${folder}/index.mjs`).href);
  const module = await compiled;
  return start({
    instantiateWasm(imports: WebAssembly.Imports, onReady: (instance: WebAssembly.Instance) => void) {
      WebAssembly.instantiate(module, imports).then(onReady);
    },
  });
}
