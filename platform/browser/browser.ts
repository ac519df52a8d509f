/**
 * Registers the plugins for browsers, before the platform script looks for them. Installation packages for phones do
 * not contain this script.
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

/** All plugins by name. A plugin is undefined if this browser lacks what it needs. */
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

/**
 * Whether this page is the preview of a configuration tool, which stores nothing, asks for no permissions and gets no
 * pushes.
 */
const isPreview = getBaseConfig()?.env.type === 'LIVECONFIG';
if (isPreview)
  for (const name of ['ControlChannel', 'File', 'Location', 'Notification']) delete plugins[name];

for (const [name, factory] of Object.entries(plugins)) {
  // A test may have registered its own plugin.
  if (factory && !mox.bridge.isPluginAvailable(name)) mox.bridge.registerPlugin(name, factory);
}
if (!isPreview) mox.keyStore ??= keyStore;
