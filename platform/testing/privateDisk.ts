import { readFile } from 'node:fs/promises';
import { resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { createFilePlugin, toPath } from '../browser/file';
import { createReportingPlugin } from '../browser/reporting';
import { createSQLitePlugin, type WriteFile } from '../browser/sqlite';
import type { Platform } from '../plugins';
import { type CallDatabase, createCallDatabase, createOperations } from '../sqlite/operations';
import { openPrivateStorage } from '../sqlite/privateStorage';
import { createTestPlatform } from './plugins';

/** What a storage reads at once: where one byte is lost, all of them are. */
export const SECTOR = 4096;

interface Content {
  bytes: Uint8Array<ArrayBuffer>;
  /** Sectors that cannot be read until they are written anew. */
  worn: Set<number>;
}

/** The private files of a browser, in memory. They can be worn and full. */
export class PrivateDisk {
  /** In bytes. */
  size = Number.POSITIVE_INFINITY;
  readonly files = new Map<string, Content>();
  readonly folders = new Set<string>();

  get used(): number {
    return Array.from(this.files.values()).reduce((sum, { bytes }) => sum + bytes.length, 0);
  }

  /** A database, or the log of its written pages. Its first sector is its name. */
  find(name: string): Content & { sectors: number } {
    const isIt = ({ bytes }: Content) =>
      bytes.length > SECTOR && new TextDecoder().decode(bytes.subarray(0, 50)).startsWith(`/${name}\0`);
    const content = Array.from(this.files.values()).find(isIt)!;
    return { ...content, sectors: content.bytes.length / SECTOR };
  }

  resize(content: Content, size: number): void {
    const { bytes, worn } = content;
    if (this.used + size - bytes.length > this.size) throw new Error('The storage is full');
    content.bytes = new Uint8Array(size);
    content.bytes.set(bytes.subarray(0, size));
    for (const sector of worn) if (sector * SECTOR >= size) worn.delete(sector);
  }

  /** The plugins of a new page. The one before has ended, whatever it was doing. */
  async openPage(): Promise<Platform> {
    endPage();
    let isOpen = true;
    endPage = () => {
      isOpen = false;
    };
    provide(this);
    // It looks for the folder when it is loaded.
    const { privateFiles } = await import('../browser/privateFiles');
    const engine = await loadEngine();
    const storage = openPrivateStorage(engine);
    const callEngine = createCallDatabase(storage.then((files) => createOperations(engine, files)));
    const callDatabase: CallDatabase = (...call) =>
      isOpen ? callEngine(...call) : Promise.reject({ message: 'The page has ended' });
    const write: WriteFile = (uri, content) => privateFiles.write(toPath(privateFiles, uri), content);
    const { platform } = createTestPlatform({
      SQLite: createSQLitePlugin(callDatabase, write),
      Reporting: createReportingPlugin(callDatabase, write),
      File: createFilePlugin(privateFiles),
    });
    return platform;
  }
}

/** That of the last page: the plugins find their folder only once. */
let disk: PrivateDisk;
let endPage = () => {};

class SyncFile {
  constructor(private readonly content: Content) {}

  getSize = () => this.content.bytes.length;
  truncate = (size: number) => disk.resize(this.content, size);
  flush() {}
  close() {}

  read(target: Uint8Array, { at = 0 } = {}): number {
    const part = this.content.bytes.subarray(at, at + target.length);
    for (const sector of this.content.worn)
      if (sector * SECTOR < at + part.length && (sector + 1) * SECTOR > at)
        throw new Error('The place cannot be read');
    target.set(part);
    return part.length;
  }

  write(source: Uint8Array, { at = 0 } = {}): number {
    const end = at + source.byteLength;
    if (end > this.getSize()) this.truncate(end);
    this.content.bytes.set(new Uint8Array(source.buffer, source.byteOffset, source.byteLength), at);
    for (const sector of this.content.worn)
      if (sector * SECTOR >= at && (sector + 1) * SECTOR <= end) this.content.worn.delete(sector);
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
    return new SyncFile(disk.files.get(this.path)!);
  }

  async getFile(): Promise<Blob> {
    const file = await this.createSyncAccessHandle();
    const bytes = new Uint8Array(file.getSize());
    file.read(bytes);
    return Object.assign(new Blob([bytes]), { lastModified: 0 });
  }

  /** What is written takes the place of the old content at the end. */
  async createWritable() {
    const { path } = this;
    const content: Content = { bytes: new Uint8Array(), worn: new Set() };
    return {
      async write(bytes: Uint8Array) {
        new SyncFile(content).write(bytes);
      },
      async close() {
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
    if (create) disk.folders.add(path);
    if (!disk.folders.has(path)) throw new Error(`There is no folder ${path}`);
    return new FolderHandle(path);
  }

  async getFileHandle(name: string, { create = false } = {}): Promise<FileHandle> {
    const path = `${this.path}/${name}`;
    if (!disk.files.has(path)) {
      if (!create || disk.used >= disk.size) throw new Error(`There is no file ${path}`);
      disk.files.set(path, { bytes: new Uint8Array(), worn: new Set() });
    }
    return new FileHandle(path, name);
  }

  async removeEntry(name: string): Promise<void> {
    disk.files.delete(`${this.path}/${name}`);
  }

  async *values(): AsyncIterable<FileHandle> {
    for (const path of Array.from(disk.files.keys())) {
      const border = path.lastIndexOf('/');
      if (path.slice(0, border) === this.path) yield new FileHandle(path, path.slice(border + 1));
    }
  }

  async *[Symbol.asyncIterator](): AsyncIterable<[string, FileHandle]> {
    for await (const handle of this.values()) yield [handle.name, handle];
  }
}

/** What the engine and the plugins look for in a browser. */
function provide(used: PrivateDisk): void {
  disk = used;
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

/** The one for browsers, which knows their private files. Each page has its own. */
async function loadEngine(): Promise<Sqlite3Static> {
  const { default: start } = await import(/* @vite-ignore */ pathToFileURL(`${folder}/index.mjs`).href);
  const module = await compiled;
  return start({
    instantiateWasm(imports: WebAssembly.Imports, onReady: (instance: WebAssembly.Instance) => void) {
      WebAssembly.instantiate(module, imports).then(onReady);
    },
  });
}
