import { createSqlitePlugin } from '../../../../platform/testing/sqlite';
import { Container } from '../../../core/dependencyInjection';
import { ObjectFactory } from '../../../core/objectFactory';
import { RepositoryMapper } from '../../../core/objectMapper';
import { initialize } from '../../../device/sqlite';
import type { SQLitePlugin } from '../../../device/sqlite/plugin';
import { recordClasses } from '../../data/recordClasses';
import { mappings } from '../mapping';
import { Repository } from '../repository';

/**
 * Opens a repository on the real engine, in memory. With the plugin of an earlier repository, this is the next start of
 * the app.
 */
export async function startRepository(plugin: SQLitePlugin = createSqlitePlugin()): Promise<Repository> {
  Container.get(ObjectFactory).initialize([recordClasses]);
  Container.get(RepositoryMapper).initialize([mappings]);
  initialize(plugin);
  const repository = new Repository();
  await repository.initialize();
  return repository;
}
