import { createSqlitePlugin } from '../../../../platform/testing/sqlite';
import { initialize } from '../../../device/sqlite';
import type { SQLitePlugin } from '../../../device/sqlite/plugin';
import { Repository } from '../repository';

/** An open repository on the real engine, in memory. With the plugin of an earlier one it is the app's next start. */
export async function startRepository(plugin: SQLitePlugin = createSqlitePlugin()): Promise<Repository> {
  initialize(plugin);
  const repository = new Repository();
  await repository.initialize();
  return repository;
}
