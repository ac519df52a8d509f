/*
 * Runs the statements that the query builder composes in a database and compares the rows that
 * come back; only the test of split filters looks at a statement itself. All tests share one
 * repository, which is filled once before the first of them. The tests that write use other rows
 * than the shared ones, a table of their own or the processing 50, so the results of the queries
 * on tasks and statuses do not depend on the order of the tests.
 */
import { beforeAll, describe, expect, test } from 'vitest';
import { type TaskLevel, taskLevels } from '../data/taskLevel';
import { type LevelFilter, QueryBuilder } from './queryBuilder';
import type { Repository } from './repository';
import { SendState } from './sendState';
import { sql } from './sql';
import { startRepository } from './testing/startRepository';

const qb = new QueryBuilder();
let repository: Repository;

/** Two stops of one tour with a consignment each, a package that belongs to both, and a consignment without a stop. */
const rows: [table: string, values: Record<string, string | number>][] = [
  ['pro', { id: 5, ref_id: 'tour', server_processing_opened: 1 }],
  ['task_pro', { id: 1, pro_id: 5, task_ref_id: 'p1' }],
  ['tra', { id: 6, ref_id: 'stop' }],
  ['task_tra', { id: 11, tra_id: 6, task_ref_id: 't11' }],
  ['task_tra', { id: 12, tra_id: 6, task_ref_id: 't12' }],
  ['job', { id: 7, ref_id: 'consignment' }],
  ['task_job', { id: 21, job_id: 7, task_ref_id: 'j21', current_status_id: 1, target_status_id: 2 }],
  ['task_job', { id: 22, job_id: 7, task_ref_id: 'j22' }],
  ['task_job', { id: 23, job_id: 7, task_ref_id: 'j23' }],
  ['uni', { id: 8, ref_id: 'package' }],
  ['task_uni', { id: 31, uni_id: 8, task_ref_id: 'u31' }],
  ['rel_pro_tra', { task_pro_id: 1, task_tra_id: 11 }],
  ['rel_pro_tra', { task_pro_id: 1, task_tra_id: 12 }],
  ['rel_tra_job', { task_tra_id: 11, task_job_id: 21 }],
  ['rel_tra_job', { task_tra_id: 12, task_job_id: 22 }],
  ['rel_job_uni', { task_job_id: 21, task_uni_id: 31 }],
  ['rel_job_uni', { task_job_id: 22, task_uni_id: 31 }],
  ['md_driver', { id: 3, driver_no: 'D3' }],
  ['registration', { id: 4, md_co_driver_id: 3, active: 1 }],
  ['processing', { id: 9, send_state: SendState.SEND_STATE_TO_BE_SENT, registration_id: 4 }],
  ['addr', { id: 2, name1: 'Dispatcher' }],
  ['add_info', { id: 2, signer_name: 'Signer' }],
  ['status_job', { id: 1, task_id: 21, processing_id: 9, dispatcher_addr_id: 2, add_info_id: 2 }],
  ['status_job', { id: 2, task_id: 21, processing_id: 9, value: 'REG', group_flags: 4 }],
];

beforeAll(async () => {
  repository = await startRepository();
  await repository.write(...rows.map(([table, values]) => qb.insertIntoTable(table, values)));
});

describe('a filter', () => {
  // Finds, from the given ids, the related ids on each level, in the order of `taskLevels`. At
  // least one id is needed, because `filterTaskId` returns undefined for an empty list.
  const reach = async (level: TaskLevel, ...ids: number[]) => {
    const filter = qb.filterTaskId(level, ids)!;
    const found = taskLevels.map(async (target) => {
      // Without a comparator, `sort` compares numbers as text. That gives the right order here
      // because the ids of one level have the same number of digits.
      const query = qb.getGroupageforLevel(target, filter, qb.dataAttributesId());
      return (await repository.select<{ id: number }>(query)).map(({ id }) => id).sort();
    });
    return Promise.all(found);
  };

  // From package 31, the joins go up to consignments 21 and 22, then to stops 11 and 12, and reach
  // tour 1 twice; DISTINCT leaves it once. Consignment 23 is in no relation, so the inner joins
  // find nothing on other levels, but on its own level no join is needed and it finds itself.
  test.for<[TaskLevel, number, number[][]]>([
    ['pro', 1, [[1], [11, 12], [21, 22], [31]]],
    ['tra', 11, [[1], [11], [21], [31]]],
    ['job', 22, [[1], [12], [22], [31]]],
    ['job', 23, [[], [], [23], []]],
    ['uni', 31, [[1], [11, 12], [21, 22], [31]]],
  ])('finds the tasks above and below %s %i', async ([level, id, expected]) => {
    expect(await reach(level, id)).toEqual(expected);
  });

  test('finds whole tasks with their statuses, once for each parent', async () => {
    const packages = await repository.select(qb.getGroupageforLevel('uni', qb.filterNothing('uni')));
    // The filter yields package 31 once. The two rows come from the later join with its parents,
    // one for each entry in `rel_job_uni`.
    expect(packages.map((row) => row.task__parent_task_id)).toEqual([21, 22]);
    const [consignment] = await repository.select(
      qb.getGroupageforLevel('job', qb.filterTaskRefId('job', 'j21')!),
    );
    // The columns `status__` come from the current status 1 and the columns `tar__` from the
    // target status 2. Status 2 has no `add_info_id`, so the left join gives null instead of
    // dropping the task.
    expect(consignment).toMatchObject({
      task__ref_id: 'consignment',
      task__parent_task_id: 11,
      status__dispatcher_addr__name1: 'Dispatcher',
      status__add_info__signer_name: 'Signer',
      tar__value: 'REG',
      tar__add_info__signer_name: null,
    });
    // Only task 21 has statuses, so the other levels show that a task without them is still found.
    // The loop also runs the column lists of each level against the real tables, where an unknown
    // column name would fail.
    for (const level of taskLevels)
      expect(await repository.select(qb.getGroupageforLevel(level, qb.filterNothing(level)))).not.toEqual([]);
  });
});

test('a filter with many values is split, and their list does not change', () => {
  const values = ['a', 'b', 'c'];
  const valuesOf = (filter?: LevelFilter) => filter?.select.values;
  // The pieces start at 0 and 2, so the last one is shorter.
  expect(qb.filterTaskRefId('job', values, 2).map(valuesOf)).toEqual([['a', 'b'], ['c']]);
  expect(valuesOf(qb.filterTaskRefId('job', values))).toEqual(['a', 'b', 'c']);
  expect(values).toEqual(['a', 'b', 'c']);
  // Without values, a call with a piece size returns an empty list, and one without it returns
  // undefined. Callers have to handle both.
  expect(qb.filterTaskId('job', [], 500)).toEqual([]);
  expect(qb.filterTaskId('job', [])).toBeUndefined();
});

test('unsent statuses are selected with their registration and tour, but without internal ones', async () => {
  // Both statuses belong to processing 9, but status 2 has the group flag 4 and is left out as a
  // row of its own. It still appears as the target status of task 21, hence `tar__id` 2.
  const statuses = await repository.select(qb.getUnsentStatus('job', SendState.SEND_STATE_TO_BE_SENT));
  expect(statuses).toMatchObject([
    { status__id: 1, processing__id: 9, task__id: 21, tar__id: 2, reg__id: 4, pro__ref_id: 'tour' },
  ]);
  // The tour is reached from consignment 21 through stop 11 to task 1, and the co-driver through
  // `md_co_driver_id` 3 of the registration.
  expect(statuses[0]).toMatchObject({ reg__co_driver__driver_no: 'D3', pro__task_ref_id: 'p1' });

  // Task 21 counts as created on the device because its status 2 has the value REG and belongs to
  // the processing. The internal flag does not matter in this query.
  const created = await repository.select(qb.getUnsentTask('job', SendState.SEND_STATE_TO_BE_SENT));
  expect(created).toMatchObject([{ task__id: 21, status__id: 1, task__parent_task_ref_id: 't11' }]);

  for (const level of taskLevels)
    for (const query of [qb.getUnsentStatus(level, 0), qb.getUnsentTask(level, 0)])
      expect(await repository.select(query)).toEqual([]);
});

test('an insert accepts values, queries and a condition', async () => {
  // An unwanted row gets a tail that makes the insert a SELECT from `pro`. No tour has the id 0,
  // so the SELECT finds no row and nothing is stored.
  const insert = (name: string, value: string | number | null, isWanted = true) =>
    qb.insertIntoTable(
      'persistant_data',
      { name, value },
      isWanted ? undefined : sql`FROM pro WHERE id = ${0}`,
    );
  const select = sql`SELECT driver_no FROM md_driver WHERE id = ${3}`;
  // The update must come after the insert of "zero", as it changes that row. The values 0, an
  // empty text and null check that falsy values are bound like others and not skipped.
  await repository.write(
    insert('zero', 0),
    insert('empty', ''),
    insert('null', null),
    insert('unwanted', 'x', false),
    qb.insertIntoTable('persistant_data', { name: 'query', value: select }),
    qb.updateTable('persistant_data', { value: 'changed' }, sql`name = ${'zero'}`),
  );
  const stored = await repository.select<{ name: string; value: string }>(
    sql`SELECT name, value FROM persistant_data ORDER BY name`,
  );
  expect(stored.map(({ name, value }) => [name, value])).toEqual([
    ['empty', ''],
    ['null', null],
    ['query', 'D3'],
    ['zero', 'changed'],
  ]);
});

test('a processing is stored, changed and deleted', async () => {
  const load = () => repository.select(sql`SELECT * FROM processing WHERE id = ${50}`);
  // The second update passes no JSON text, so it leaves out that column and the '{}' of the first
  // one stays. It also gives the id as a query instead of a number.
  await repository.write(
    qb.insertProcessing({
      id: 50,
      registrationId: 4,
      processingRefId: 'x',
      sendState: SendState.SEND_STATE_IN_PROGRESS,
      preliminary: false,
    }),
    qb.updateProcessing(50, SendState.SEND_STATE_PAUSED, '{}'),
    qb.updateProcessing(sql`SELECT ${50}`, SendState.SEND_STATE_PRELIMINARY),
  );
  // The whole row is compared, so a new column in this table has to be added here too. The fields
  // missing in the insert are stored as null, and false as 0.
  expect(await load()).toEqual([
    {
      id: 50,
      processing_ref_id: 'x',
      host_processing_ref_id: null,
      send_state: 180,
      preliminary: 0,
      parent_id: null,
      registration_id: 4,
      processing_process: '{}',
      resume_data: null,
    },
  ]);
  await repository.write(qb.deleteProcessing(50));
  expect(await load()).toEqual([]);
});
