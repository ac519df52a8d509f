import { readFile, stat } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname, join } from 'node:path';
import configurator from './configurator.html?raw';

const TYPES: Record<string, string> = {
  '.css': 'text/css',
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.map': 'application/json',
  '.mp3': 'audio/mpeg',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
};

/** The script that makes the page send its requests to this back-end. */
const BACKEND_URL = `baseConfig.backendUrl = location.origin + '/DataServices/';`;

/** The script that reloads the page after a build. The back-end then closes the stream, and the page connects again. */
const LIVE_RELOAD = `
  var changes = new EventSource('/changes');
  changes.onopen = function () {
    changes.onopen = function () { location.reload(); };
  };`;

/** Serves the built app. */
export class PageFiles {
  private readonly openPages = new Set<ServerResponse>();

  constructor(
    private readonly folder: string,
    private readonly liveReload: boolean,
  ) {}

  reloadPages(): void {
    for (const stream of this.openPages) stream.end();
  }

  /** Answers a request for a page or a file. If there is no such file, returns false, and the caller has to answer. */
  async respond(pathname: string, request: IncomingMessage, response: ServerResponse): Promise<boolean> {
    if (request.method !== 'GET') return false;
    if (this.liveReload && pathname === '/changes') this.openStream(response);
    else if (pathname === '/') await this.sendStartPage(response);
    else if (pathname === '/configurator') this.sendPage(configurator, response);
    else return this.sendFile(pathname, request, response);
    return true;
  }

  private openStream(response: ServerResponse): void {
    this.openPages.add(response);
    response.on('close', () => this.openPages.delete(response));
    response.writeHead(200, { 'content-type': 'text/event-stream' }).write('retry: 200\n\n');
  }

  private async sendStartPage(response: ServerResponse): Promise<void> {
    const page = await readFile(join(this.folder, 'index.html'), 'utf8');
    // This script runs before the app, because the scripts of the app are deferred.
    const script = `<script>${BACKEND_URL}${this.liveReload ? LIVE_RELOAD : ''}</script>`;
    this.sendPage(page.replace('</body>', `${script}\n</body>`), response);
  }

  private sendPage(page: string, response: ServerResponse): void {
    response.writeHead(200, { 'content-type': TYPES['.html'], 'cache-control': 'no-cache' }).end(page);
  }

  private async sendFile(pathname: string, request: IncomingMessage, response: ServerResponse) {
    // The path cannot leave the folder: parsing the address has removed "..", and escaped characters stay escaped.
    const file = join(this.folder, pathname);
    const found = await stat(file).catch(() => undefined);
    if (!found?.isFile()) return false;
    const etag = `"${found.size}-${found.mtimeMs}"`;
    const headers = {
      'content-type': TYPES[extname(file)] ?? 'application/octet-stream',
      // Browsers check for changes at every load, because the next build uses the same file names.
      'cache-control': 'no-cache',
      etag,
    };
    if (request.headers['if-none-match'] === etag) response.writeHead(304, headers).end();
    else response.writeHead(200, headers).end(await readFile(file));
    return true;
  }
}
