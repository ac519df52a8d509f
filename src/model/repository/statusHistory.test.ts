/*
 * Writes task and status rows straight into the tables and checks which of them each history query
 * returns, and in which order.
 */
import { expect, test } from 'vitest';
import { startRepository } from './testing/startRepository';

test('the history of a task has the statuses of all its rows in their order', async () => {
  const repository = await startRepository();
  const insert = (table: string, columns: Record<string, string | number>) =>
    repository.qb.insertIntoTable(table, columns);
  const time = '2024-05-17T08:30:00.000Z';
  // Task `t` has two rows, 5 and 6, and its statuses are inserted out of order. All have the same
  // time, so only their ids can give the expected order. Status 2 has group flags, and status 4
  // belongs to another task.
  await repository.write(
    insert('task_tra', { id: 5, tra_id: 1, task_ref_id: 't' }),
    insert('task_tra', { id: 6, tra_id: 1, task_ref_id: 't' }),
    insert('task_tra', { id: 7, tra_id: 1, task_ref_id: 'other' }),
    insert('status_tra', { id: 3, task_id: 5, value: 'CLO', date_time: time, group_flags: 0 }),
    insert('status_tra', {
      id: 1,
      task_id: 6,
      value: 'OP',
      date_time: time,
      group_flags: 0,
      json_obj: '{"a":1}',
    }),
    insert('status_tra', { id: 2, task_id: 5, value: 'INT', date_time: time, group_flags: 4 }),
    insert('status_tra', { id: 4, task_id: 7, value: 'INT', date_time: time, group_flags: 4 }),
  );
  const history = await repository.getStatusHistory('tra', 't');
  expect(history).toMatchObject([{ value: 'OP', json: { a: 1 } }, { value: 'CLO' }]);
  expect(history[0].date.toISOString()).toBe(time);
  // The only status of `other` has group flags, so this task gets no entry at all instead of an
  // empty list.
  expect(await repository.getStatusHistoryByIds('tra', ['other', 't'])).toEqual({ t: history });
  expect(await repository.getStatusHistoryByIds('tra', [])).toEqual({});
  expect(await repository.getStatusHistory('tra', 'none')).toEqual([]);
  // The complete history also contains status 2, which the short one leaves out.
  const complete = await repository.getCompleteStatusHistory('tra', 't');
  expect(complete.map(({ id, value }) => [id, value])).toEqual([
    [1, 'OP'],
    [2, 'INT'],
    [3, 'CLO'],
  ]);
});
