/*
 * Reads, writes, copies and deletes files through the plugin, and builds addresses below the app's
 * own folder and the public storage. `initialize` must finish first: it stores the plugin and asks
 * for the root folders that `getDataUri` and `getPublicUri` build on. Binary content crosses to
 * the plugin as base64 and is converted here.
 */
import type { DirectoryEntry, FileInfo, FilePlugin } from '../../platform/plugins';
import { base64ToUint8, uint8ToBase64 } from '../core/base64';
import { Service } from '../core/dependencyInjection';
import { requirePlugin, wrapPlugin } from './error';
import { isContentUri, normalizeUri, segmentsToUri, uriToSegments } from './fileUri';

/**
 * Anchored at the start, so the same character later in a text is kept.
 */
const BYTE_ORDER_MARK = /^\uFEFF/;

/** The files of the app and of the device's public storage. */
@Service()
export class File {
  readonly normalizeUri = normalizeUri;
  readonly uriToSegments = uriToSegments;
  readonly segmentsToUri = segmentsToUri;

  private plugin?: FilePlugin;
  /**
   * Until `initialize` has found a folder, the methods that build on these roots return undefined.
   */
  private dataRoot = '';
  private publicRoot = '';

  async initialize(plugin?: FilePlugin): Promise<void> {
    this.plugin = wrapPlugin(plugin);
    // A failed request and a missing plugin both count as no such folder, so `initialize` does not
    // reject because of them.
    const getRoot = async (directory: Parameters<FilePlugin['getUri']>[0]) =>
      (await this.plugin?.getUri(directory).catch(() => '')) ?? '';
    const [data, externalData, externalStorage] = await Promise.all([
      getRoot('data'),
      getRoot('external-data'),
      getRoot('external-storage'),
    ]);
    // The external folder is preferred; the internal one is used only if there is no external one.
    this.dataRoot = externalData || data;
    this.publicRoot = externalStorage;
  }

  /** Returns the address of a path in the app's own folder, or undefined if the platform has none. */
  getDataUri(path = ''): string | undefined {
    // Throws a `PlatformError` if the path contains a ".." segment, so callers must expect that as
    // well as undefined.
    return joinUri(this.dataRoot, path);
  }

  /** Returns the address of a path in the public storage, or undefined if the platform has none. */
  getPublicUri(path = ''): string | undefined {
    return joinUri(this.publicRoot, path);
  }

  fileExists(uri: string): Promise<boolean> {
    // Any failure counts as a missing file, even a missing plugin.
    return this.fileInfo(uri).then(
      () => true,
      () => false,
    );
  }

  async fileInfo(uri: string): Promise<FileInfo> {
    return (await requirePlugin(this.plugin)).stat({ uri: normalizeUri(uri) });
  }

  readFile(uri: string, kind: 'binary'): Promise<Uint8Array<ArrayBuffer>>;
  readFile(uri: string, kind?: 'text'): Promise<string>;
  async readFile(uri: string, kind?: 'binary' | 'text'): Promise<string | Uint8Array> {
    const plugin = await requirePlugin(this.plugin);
    if (kind === 'binary')
      return base64ToUint8(await plugin.readFile({ uri: normalizeUri(uri), encoding: 'base64' }));
    const text = await plugin.readFile({ uri: normalizeUri(uri), encoding: 'utf-8' });
    // A leading byte order mark would make `JSON.parse` fail. Binary reads return above and keep
    // it.
    return text.replace(BYTE_ORDER_MARK, '');
  }

  async writeFile(uri: string, content: string | Uint8Array): Promise<void> {
    const plugin = await requirePlugin(this.plugin);
    await plugin.writeFile({
      uri: normalizeUri(uri),
      ...(typeof content === 'string'
        ? { encoding: 'utf-8', data: content }
        : { encoding: 'base64', data: uint8ToBase64(content) }),
    });
  }

  async copyFile(from: string, to: string): Promise<void> {
    const plugin = await requirePlugin(this.plugin);
    // The plugin copies only within the file system. For a content address the whole file passes
    // through memory, so large files cost accordingly.
    if (isContentUri(from) || isContentUri(to)) await this.writeFile(to, await this.readFile(from, 'binary'));
    else await plugin.copy({ fromUri: normalizeUri(from), toUri: normalizeUri(to) });
  }

  async readDirectory(uri: string): Promise<DirectoryEntry[]> {
    return (await requirePlugin(this.plugin)).readDirectory({ uri: normalizeUri(uri) });
  }

  /** Deletes a file or a folder. Failures are ignored, because there may be nothing to delete. */
  async deleteFile(uri: string): Promise<void> {
    // Stays outside the `catch` below, so a missing plugin still rejects.
    const plugin = await requirePlugin(this.plugin);
    await plugin.delete({ uri }).catch(() => {});
  }
}

const joinUri = (root: string, path: string): string | undefined =>
  root ? segmentsToUri([...uriToSegments(root), ...uriToSegments(path)]) : undefined;
