/**
 * What a browser can serve by its own means. On the page the plugins register before the platform script asks for
 * them; the package of a phone leaves this script out.
 */
import { mox } from '../../src/contracts/mox';
import type { PluginFactory } from '../bridge';
import { app } from './app';
import { callDatabaseWorker } from './databaseWorker';
import { device } from './device';
import { createFilePlugin, toPath } from './file';
import { keyStore } from './keyStore';
import { privateFiles } from './privateFiles';
import { createReportingPlugin } from './reporting';
import { createSQLitePlugin, type WriteFile } from './sqlite';

const writeFile: WriteFile = (uri, content) => privateFiles.write(toPath(privateFiles, uri), content);

const plugins: Record<string, PluginFactory> = {
  App: app,
  Device: device,
  File: createFilePlugin(privateFiles),
  Reporting: createReportingPlugin(callDatabaseWorker, writeFile),
  SQLite: createSQLitePlugin(callDatabaseWorker, writeFile),
};

for (const [name, factory] of Object.entries(plugins)) {
  // A test may have brought its own.
  if (!mox.bridge.isPluginAvailable(name)) mox.bridge.registerPlugin(name, factory);
}
mox.keyStore ??= keyStore;

// Otherwise the browser may delete the database when space runs short.
navigator.storage?.persist?.().catch(() => undefined);
