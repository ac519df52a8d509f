/**
 * The development back-end: serves the built app and answers its requests. It is for development and tests, not for
 * real use.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { CheckFileWriter } from './checkFileWriter';
import { createCommands, runCommand } from './commands';
import { MessageFileWriter } from './messageFileWriter';
import type { Operation } from './operation';
import { operations } from './operations';
import { PageFiles } from './pageFiles';
import { persistState } from './persistState';
import { Pushes } from './pushes';
import { Services } from './services';
import { TourFileWriter } from './tourFileWriter';
import { TrackFileWriter } from './trackFileWriter';

export interface BackendOptions {
  /** The folder of the built app. */
  appFolder: string;
  /** The port; by default any free one. */
  port?: number;
  /** Whether `reloadPages` reloads open pages. */
  liveReload?: boolean;
  log?: (line: string) => void;
  /** Additional operations. They replace regular ones of the same name. */
  operations?: Record<string, Operation>;
  /** Whether every device gets answers. Otherwise, a device must authenticate with its key. */
  open?: boolean;
  /** The folder for readable files with the drivers' reports. */
  receivedFolder?: string;
}

export interface Backend extends Pick<Services, 'requests' | 'prepare' | 'state'> {
  /** The address, without a slash at the end. */
  url: string;
  port: number;
  pushes: Pushes;
  reloadPages(): void;
  close(): Promise<void>;
}

const SERVICES = /^\/DataServices\/MorvellApp\/(\w+\/\w+\/\w+)$/;

export async function startBackend(options: BackendOptions): Promise<Backend> {
  const log = options.log ?? console.log;
  const folder = options.receivedFolder;
  const received = folder
    ? {
        checks: new CheckFileWriter(folder, log),
        messages: new MessageFileWriter(folder, log),
        tours: new TourFileWriter(folder, log),
        tracks: new TrackFileWriter(folder, log),
      }
    : {};
  const services = new Services(
    { ...operations, ...options.operations },
    log,
    options.open ?? false,
    received,
  );
  const files = new PageFiles(options.appFolder, options.liveReload ?? false);
  const pushes = new Pushes(services.state.devices, log);
  if (folder) persistState(folder, services.state);
  services.state.dispatcher.onChange = () => pushes.push({ RecType: 'ORDER' });
  const commands = createCommands(services.state, pushes);

  const server = createServer(async (request, response) => {
    // HEAD requests are answered like GET requests. Node leaves out the body of the response by itself.
    if (request.method === 'HEAD') request.method = 'GET';
    try {
      const url = new URL(request.url ?? '/', 'http://localhost');
      const operation = SERVICES.exec(url.pathname)?.[1];
      const command = commands.get(url.pathname);
      if (operation) await services.respond(operation, url, request, response);
      else if (request.method === 'POST' && command) await runCommand(command, request, response);
      else if (!(await files.respond(url.pathname, request, response))) {
        log(`${request.method} ${url.pathname}: there is no such thing here`);
        response.writeHead(404).end();
      }
    } catch (error) {
      log(`${request.method} ${request.url}: ${error instanceof Error ? error.stack : error}`);
      response.destroy();
    }
  });
  // Idle connections stay open. Otherwise, a busy machine could close a connection while the next request is already on
  // its way.
  server.keepAliveTimeout = 0;
  server.on('upgrade', pushes.accept.bind(pushes));
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(options.port ?? 0, 'localhost', resolve);
  });
  const { port } = server.address() as AddressInfo;
  return {
    url: `http://localhost:${port}`,
    port,
    pushes,
    requests: services.requests,
    state: services.state,
    prepare: services.prepare.bind(services),
    reloadPages: () => files.reloadPages(),
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve());
        server.closeAllConnections();
        pushes.disconnect();
      }),
  };
}
