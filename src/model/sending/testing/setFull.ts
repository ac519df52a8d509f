import type { Repository } from '../../repository/repository';

/** Makes the database refuse changes of the queue's tables, as on a full device, or accept them again. */
export async function setFull(
  repository: Repository,
  isFull: boolean,
  tables = ['webservice_queue', 'webservice_data'],
): Promise<void> {
  for (const change of ['INSERT', 'UPDATE', 'DELETE'])
    for (const table of tables)
      await repository.queryDatabase(
        isFull
          ? `CREATE TRIGGER ${change}_${table} BEFORE ${change} ON ${table}
              BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`
          : `DROP TRIGGER ${change}_${table}`,
      );
}
