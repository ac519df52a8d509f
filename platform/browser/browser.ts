/**
 * What a browser can serve by its own means. On the page the plugins register before the platform script asks for
 * them; the package of a phone leaves this script out.
 */
import { getBaseConfig, mox } from '../../src/contracts/mox';
import type { PluginFactory } from '../bridge';
import { app } from './app';
import { audio } from './audio';
import { battery } from './battery';
import { camera } from './camera';
import { controlChannel } from './controlChannel';
import { callDatabaseWorker } from './databaseWorker';
import { device } from './device';
import { createFilePlugin, toPath } from './file';
import { keyStore } from './keyStore';
import { location } from './location';
import { notification } from './notification';
import { privateFiles } from './privateFiles';
import { createReportingPlugin } from './reporting';
import { scanner } from './scanner';
import { serialPort } from './serialPort';
import { speechToText } from './speechToText';
import { createSQLitePlugin, type WriteFile } from './sqlite';

const writeFile: WriteFile = (uri, content) => privateFiles.write(toPath(privateFiles, uri), content);

/** Some have no value in browsers that lack the means. */
const plugins: Record<string, PluginFactory | undefined> = {
  App: app,
  Audio: audio,
  Battery: battery,
  Camera: camera,
  ControlChannel: controlChannel,
  Device: device,
  File: createFilePlugin(privateFiles),
  Location: location,
  Notification: notification,
  Reporting: createReportingPlugin(callDatabaseWorker, writeFile),
  Scanner: scanner,
  SerialPort: serialPort,
  SpeechToText: speechToText,
  SQLite: createSQLitePlugin(callDatabaseWorker, writeFile),
};

/** A preview keeps nothing, asks the user for nothing, and takes no orders of the back-end. */
const isPreview = getBaseConfig()?.env.type === 'LIVECONFIG';
if (isPreview)
  for (const name of ['ControlChannel', 'File', 'Location', 'Notification']) delete plugins[name];

for (const [name, factory] of Object.entries(plugins)) {
  // A test may have brought its own.
  if (factory && !mox.bridge.isPluginAvailable(name)) mox.bridge.registerPlugin(name, factory);
}
if (!isPreview) mox.keyStore ??= keyStore;
