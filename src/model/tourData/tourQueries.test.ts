/*
 * Checks which stops a query finds for given ids, deletion, order state and checkpoint. The tasks
 * of one tour go into a cache, two of them are changed in place, and `find` turns every result
 * into a string of stop numbers, so that '134' would mean three stops.
 */
import { expect, test } from 'vitest';
import { dayTour } from '../../../backend/tours';
import { makeTourTasks } from '../data/testing/tourTasks';
import { modelWith } from '../testing/modelWith';
import { GroupageCache } from '../tourData/groupageCache';
import type { TaskReadOptions } from './tourQueries';

test('screens get the stored tasks that they ask for, and deleted ones only on demand', () => {
  const groupageCache = new GroupageCache();
  groupageCache.initialize(makeTourTasks([dayTour]));
  const model = modelWith({ groupageCache });
  const [first, second, , , pickup] = groupageCache._data.tra();
  first!.currentStatus.orderState = 1100;
  second!.toTime = '2026-12-24T08:00:00.000Z';
  const find = (ids: string | string[], includeDeleted = false, options?: TaskReadOptions) =>
    model
      .getGroupageDataForTasks('tra', ids, ['tra'], null, includeDeleted, options)
      .tra()
      .map(({ taskRefId }) => taskRefId.split('-')[1])
      .join('');
  const ids = [first!.taskRefId, second!.taskRefId];
  // An empty list sets no condition on ids.
  expect([find([]), find(ids), find(ids, true), find(ids[1]!, true)]).toEqual(['1345', '1', '12', '2']);
  // The explicit option wins over `includeDeleted`, so the deleted stop 2 is missing.
  expect(find([], true, { toTime: false })).toBe('1345');
  expect(find([], true, { minOrderState: { level: 'tra', orderState: 1090 } })).toBe('1');
  expect(find([], true, { maxOrderState: { level: 'tra', orderState: 1090 } })).toBe('2345');
  expect(find([], false, { checkpoint: { level: 'tra', list: pickup!.checkpoint } })).toBe('5');
});
