/**
 * What a browser can serve by its own means. On the page the plugins register before the platform script asks for
 * them; the package of a phone leaves this script out.
 */
import { mox } from '../../src/contracts/mox';
import type { PluginFactory } from '../bridge';
import { app } from './app';
import { device } from './device';
import { createFilePlugin } from './file';
import { keyStore } from './keyStore';
import { privateFiles } from './privateFiles';

const plugins: Record<string, PluginFactory> = {
  App: app,
  Device: device,
  File: createFilePlugin(privateFiles),
};

for (const [name, factory] of Object.entries(plugins)) {
  // A test may have brought its own.
  if (!mox.bridge.isPluginAvailable(name)) mox.bridge.registerPlugin(name, factory);
}
mox.keyStore ??= keyStore;

// Otherwise the browser may delete the database when space runs short.
navigator.storage?.persist?.().catch(() => undefined);
