/** All access to the local databases begins here. */

import { requirePlugin, wrapPlugin } from './error';
import { DatabaseImpl } from './sqlite/database';
import { LOG_DATABASE, type SQLitePlugin } from './sqlite/plugin';

export { SQLError } from '../core/errors';
export { TransactionImpl } from './sqlite/transaction';
export { DatabaseImpl };

let plugin: SQLitePlugin | null | undefined;
const openDBs = new Map<string, DatabaseImpl>();

export function initialize(sqlite?: SQLitePlugin | null): void {
  plugin = wrapPlugin(sqlite);
}

async function closeOpenHandle(name: string): Promise<void> {
  // The caller continues even if the database could not be closed.
  await openDBs
    .get(name)
    ?.close()
    .catch(() => undefined);
}

export async function openDatabase(name: string): Promise<DatabaseImpl> {
  const sqlite = await requirePlugin(plugin);
  await closeOpenHandle(name);
  await sqlite.open({ name });
  const database = new DatabaseImpl(name, sqlite, () => {
    if (openDBs.get(name) === database) openDBs.delete(name);
  });
  openDBs.set(name, database);
  return database;
}

/** Copies the file of a database, even if it is damaged. */
export async function copyFile(name: string, uri: string): Promise<void> {
  const sqlite = await requirePlugin(plugin);
  await closeOpenHandle(name);
  await sqlite.export({ name, uri });
}

export async function deleteDatabase(name: string): Promise<void> {
  const sqlite = await requirePlugin(plugin);
  await closeOpenHandle(name);
  await sqlite.delete({ name });
  openDBs.delete(name);
}

/**
 * Deletes the log, to make room on a full device for more important data. On platforms other than browsers, the log may
 * be stored elsewhere. It is not deleted then.
 */
export const deleteLog = (): Promise<void> => deleteDatabase(LOG_DATABASE);
