import type { PluginFactory, PluginOperations } from '../bridge';
import type { CallDatabase } from '../sqlite/operations';
import type { WriteFile } from './sqlite';

const OPERATIONS = [
  'getLibVersion',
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

/** The store of log and statistics. */
export const createReportingPlugin =
  (callDatabase: CallDatabase, writeFile: WriteFile): PluginFactory =>
  () => {
    const operations: PluginOperations = {
      export: async ({ uri }) => writeFile(uri, await callDatabase('Reporting', 'export')),
    };
    for (const name of OPERATIONS) operations[name] = (args) => callDatabase('Reporting', name, args);
    return operations;
  };
