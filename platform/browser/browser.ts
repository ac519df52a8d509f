/**
 * The plugins that a browser can serve by its own means. On the page they register before the platform script asks
 * for them; the package of a phone leaves this script out.
 */
import { mox } from '../../src/contracts/mox';
import type { PluginFactory } from '../bridge';
import { createFilePlugin } from './file';
import { privateFiles } from './privateFiles';

const plugins: Record<string, PluginFactory> = {
  File: createFilePlugin(privateFiles),
};

for (const [name, factory] of Object.entries(plugins)) {
  // A test may have brought its own.
  if (!mox.bridge.isPluginAvailable(name)) mox.bridge.registerPlugin(name, factory);
}
