import { version } from '@sqlite.org/sqlite-wasm/package.json';
import type { PluginFactory, PluginOperations } from '../bridge';
import type { CallDatabase } from '../sqlite/operations';
import type { WriteFile } from './sqlite';

const OPERATIONS = [
  'configure',
  'insertReports',
  'insertStats',
  'getReportEntries',
  'getStatEntries',
  'searchReportEntries',
  'deleteReportEntries',
  'deleteStatEntries',
  'getSize',
];

/** Creates the plugin that stores the log and the statistics. */
export const createReportingPlugin =
  (callDatabase: CallDatabase, writeFile: WriteFile): PluginFactory =>
  () => {
    const operations: PluginOperations = {
      // The start needs the version, and must not wait for the database engine.
      getLibVersion: () => ({ version: version.replace(/-.*/, '') }),
      export: async ({ uri }) => writeFile(uri, await callDatabase('Reporting', 'export')),
    };
    for (const name of OPERATIONS) operations[name] = (args) => callDatabase('Reporting', name, args);
    return operations;
  };
