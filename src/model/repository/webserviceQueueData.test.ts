/*
 * Runs the queue's storage functions against a test SQLite database and checks what can be read
 * back. The first test takes three tasks through saving, a restart, merging and deletion; the
 * second does the same for named values, including one whose JSON is cut off. The steps build on
 * each other, since later expectations rely on the row ids and values left by earlier ones.
 */
import { expect, test } from 'vitest';
import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import { sql } from './sql';
import { startRepository } from './testing/startRepository';

test('queued tasks survive a restart with their request ids and tries, and two can be merged', async () => {
  const plugin = createSqlitePlugin();
  const repository = await startRepository(plugin);
  // The apostrophe shows that parameters reach the database unharmed, and the empty request id is
  // stored as null.
  await repository.saveWebserviceTask('A', { text: "it's" }, '');
  await repository.saveWebserviceTask('B', [2]);
  await repository.saveWebserviceTask('C', undefined, 'failed before');
  await repository.saveUniqueRequestIdToWebserviceTask(1, 'id');
  await repository.saveSendTriesToWebserviceTask(1, 2);

  const next = await startRepository(plugin);
  expect(await next.loadNextWebserviceTasks(2)).toMatchObject([
    { dbId: 1, taskType: 'A', parameters: { text: "it's" }, sendTries: 2, uniqueRequestId: 'id' },
    { dbId: 2, taskType: 'B', parameters: [2], sendTries: 0, uniqueRequestId: null },
  ]);
  // Merging updates only type and parameters of row 1, so its two tries and the id "id" stay,
  // while row 2 is deleted.
  await next.mergeWebserviceTasks([1, 2], 'AB', { merged: true });
  expect(await next.loadNextWebserviceTasks(9)).toMatchObject([
    { dbId: 1, taskType: 'AB', parameters: { merged: true }, sendTries: 2, uniqueRequestId: 'id' },
    { dbId: 3, taskType: 'C', parameters: null, sendTries: 0, uniqueRequestId: 'failed before' },
  ]);
  await next.deleteWebserviceTask(1);
  expect(await next.loadNextWebserviceTasks(2)).toHaveLength(1);
});

test('the values of the queue are stored by name', async () => {
  const repository = await startRepository();
  await repository.saveWebserviceData({ a: { id: 1 }, b: undefined, c: 'text' });
  await repository.saveWebserviceData({ a: [2] });
  // A damaged value does not affect the others.
  await repository.write(sql`INSERT INTO webservice_data (name, value) VALUES (${'d'}, ${'{"cut'})`);
  expect(await repository.loadAllWebserviceData()).toEqual({ a: [2], b: null, c: 'text' });
  await repository.deleteWebserviceData(['a', 'b', 'd']);
  expect(await repository.loadAllWebserviceData()).toEqual({ c: 'text' });
  // An empty list deletes nothing, whereas a call without an argument empties the table.
  await repository.deleteWebserviceData([]);
  expect(await repository.loadAllWebserviceData()).toEqual({ c: 'text' });
  await repository.deleteWebserviceData();
  expect(await repository.loadAllWebserviceData()).toEqual({});
});
