/*
 * Checks the order of stops, tours, consignments and containers after a set is sorted. `sortStops`
 * builds a set in which each stop has its own tour and consignment, writes the test values into
 * the stops, and only then sets the criteria and sorts. Its result also tells whether `sort`
 * reports a sorted list, which can be true even if nothing moved. The tables give the expected
 * order as ids, so S2 is the stop with the second value.
 */
import { expect, test } from 'vitest';
import { moment } from '../../../core/date';
import { GroupageSet } from './groupageSet';
import { idsOf, makeSet } from './testing/makeSet';

type Value = number | string | null;
type Criteria = Parameters<GroupageSet['setSortCriterias']>;

/**
 * Makes one tour with one stop for each value, sets the member at `path` of each stop to its value, and sorts the set.
 */
function sortStops(path: string, values: readonly Value[], ...criteria: Criteria) {
  const set = makeSet(
    values.flatMap((_, at) => [`T${at + 1}-S${at + 1}`, `S${at + 1}-J${at + 1}`]),
    new GroupageSet('item.checkpoint === matchTo.checkpoint'),
  );
  // 'target.guideNo' writes to `guideNo` in the stop's target. 'positionNo' has no second part, so
  // the value goes on the stop itself.
  const [owner, name] = path.split('.') as [string, string?];
  for (const [at, stop] of set.tra().entries()) {
    const value = values[at]!;
    const isTime = typeof value === 'string' && /^\d\d:/.test(value);
    const held = isTime ? moment(`2026-03-02T${value}`) : value;
    Object.assign(name ? stop[owner as 'target'] : stop, { [name ?? owner]: held });
    // The tours get 0, -1 and -2, so sorting them upwards by `positionNo` reverses them to T3 T2
    // T1.
    set.pro()[at]!.positionNo = -at;
  }
  set.finalizeInsert();
  set.setSortCriterias(...criteria);
  const isSorted = set.sort();
  // Holds for every case, even if `sort` returns false: the containers, read one after the other,
  // must list the stops as the set does.
  expect(idsOf(set.traMatchCon().flat())).toBe(idsOf(set.tra()));
  return { isSorted, set, stops: idsOf(set.tra()) };
}

// Ties are settled by the former index, which the direction does not affect: 2, 1, 2 downwards
// gives S1 S3 S2. The collator puts 'ä' before 'b', which a comparison by character code would
// not.
test.each<[string, string, Value[], boolean, string]>([
  ['numbers', 'positionNo', [3, 1, 2], true, 'S2 S3 S1'],
  ['numbers downwards, equal ones in their former order', 'positionNo', [2, 1, 2], false, 'S1 S3 S2'],
  ['a missing number counts as 0', 'positionNo', [1, null, -1], true, 'S3 S2 S1'],
  ['texts', 'target.guideNo', ['b', 'ä', ''], true, 'S3 S2 S1'],
  [
    'times, even if the first stop has none',
    'target.planningDate',
    [null, '10:00', '08:00'],
    true,
    'S3 S2 S1',
  ],
  ['missing times last, downwards too', 'target.planningDate', ['08:00', null, '10:00'], false, 'S3 S1 S2'],
  ['equal times keep their order', 'target.planningDate', ['09:00', '09:00', '08:00'], true, 'S3 S1 S2'],
])('stops are sorted by value: %s', (_, path, values, ascending, order) => {
  const { isSorted, stops } = sortStops(path, values, 'tra', 'tra', '', path, '', ascending);
  expect([isSorted, stops]).toEqual([true, order]);
});

// The tour path works independently of the stops: 'job' with `positionNo` leaves the stops alone,
// yet the tours are sorted and the result is true. An unknown level returns before the tours are
// reached. The expression computes B minus A, so 3, 1, 2 gives S1 S3 S2 despite `ascending` being
// true.
test.each<[string, Criteria, boolean, string, string]>([
  ['a value that no stop has', ['tra', 'tra', '', 'priority'], false, 'S1 S2 S3', 'T1 T2 T3'],
  [
    'values of another level',
    ['tra', 'job', '', 'positionNo', 'positionNo', true],
    true,
    'S1 S2 S3',
    'T3 T2 T1',
  ],
  [
    'an expression',
    ['tra', 'tra', 'itemB[functionName] - itemA[functionName]', '', '', true, false, 'positionNo'],
    true,
    'S1 S3 S2',
    'T1 T2 T3',
  ],
  ['an expression that fails', ['tra', 'tra', 'itemA.no.thing', '', '', true], true, 'S1 S2 S3', 'T1 T2 T3'],
  ['an unknown level', ['all', 'all', '', 'positionNo', 'positionNo', true], false, 'S1 S2 S3', 'T1 T2 T3'],
])('stops and tours are in the right order after sorting by %s', (_, criteria, isSorted, stops, tours) => {
  const sorted = sortStops('positionNo', [3, 1, 2], ...criteria);
  expect([sorted.isSorted, sorted.stops, idsOf(sorted.set.pro())]).toEqual([isSorted, stops, tours]);
});

test.each([
  [true, 'S3 S1 S2'],
  [false, 'S2 S1 S3'],
])('stops are sorted by the first appointment for their checkpoint, ascending: %s', (ascending, order) => {
  const set = makeSet(['S1-J1', 'S2-J2', 'S3-J3']);
  const plan = (at: number, checkpoint: string, time: string) =>
    set.job()[at]!.target.appointmentList.push({ checkpoint, dateTime: moment(`2026-03-02T${time}`) });
  plan(0, 'NEUTRAL', '10:00');
  // This appointment does not count for S2, or 07:00 would put it first when ascending. S2 is
  // treated as having no time, so it comes last upwards and first downwards.
  plan(1, 'SERVICE', '07:00');
  plan(2, 'NEUTRAL', '08:00');
  set.setSortCriterias('tra', 'job', '', 'target.appointmentList', '', ascending);
  expect([set.sort(), idsOf(set.tra())]).toEqual([true, order]);
});

test('consignments and containers are sorted like their stops', () => {
  const { set } = sortStops('positionNo', [3, 1, 2], 'tra', 'tra', '', 'positionNo', '', true, true);
  expect(idsOf(set.job())).toBe('J2 J3 J1');
  set.setTraMatchRule();
  // The stops are now S1 S3 S2. The containers must follow this order of the list, not the values
  // of `positionNo`, which would give S2 S3 S1.
  set.transaction.reverse();
  set.finalizeInsert();
  expect(idsOf(set.traMatchCon().flat())).toBe('S1 S3 S2');
});
