/*
 * Checks the count rules as plain functions, without a view model. Two base comparisons, for
 * delivery and for loading, are spread into variants, and `counts` builds each triple in the order
 * planned, given, taken back. A count that was not typed is passed as NaN, or as an empty string
 * where raw field values are tested.
 */
import { expect, test } from 'vitest';
import {
  type Comparison,
  type Counts,
  coversGap,
  hasNoGap,
  isSaved,
  joinCounts,
  savedShowsDifference,
  showsDifference,
} from './rules';

const delivery: Comparison = { isLoading: false, isAccepted: false };
const pickup: Comparison = { isLoading: true, isAccepted: false };
/**
 * `values` is read at a delivery only if `isAccepted` is set, so both are set together.
 */
const accepted = (values: string): Comparison => ({ ...delivery, isAccepted: true, values });
const counts = (target: number, deliver: number, returned: number): Counts => ({
  target,
  deliver,
  return: returned,
});

// NaN counts as 0 when none was typed, so 10 > 0 shows a difference. Under the "return" rule an
// empty delivered count is replaced by the planned one: 5 > 3.
test.each<[string, Comparison, Counts, boolean]>([
  ['fewer came back', delivery, counts(10, 10, 7), true],
  ['more came back', delivery, counts(10, 7, 10), false],
  ['none was typed', delivery, counts(10, 10, Number.NaN), true],
  ['more were taken than left', pickup, counts(0, 4, 6), true],
  ['more were taken than left, turned around', { ...pickup, isConverse: true }, counts(0, 4, 6), false],
  ['more were left than taken, turned around', { ...pickup, isConverse: true }, counts(0, 6, 4), true],
  ['fewer were accepted than planned', accepted('accepted'), counts(10, 8, 10), true],
  ['fewer came back than planned, none accepted yet', accepted('return'), counts(5, Number.NaN, 3), true],
  ['an unknown rule', accepted('other'), counts(10, 8, 0), false],
])('a row shows a difference only if load carriers are missing: %s', (_, comparison, row, isShown) => {
  expect(showsDifference(comparison, row)).toBe(isShown);
});

// The first case compares planned 10 with returned 5. `showsDifference` would compare 3 with 5 and
// find nothing.
test('saved counts are compared with the planned ones if accepted load carriers are counted', () => {
  expect(savedShowsDifference(accepted('return'), counts(10, 3, 5))).toBe(true);
  expect(savedShowsDifference(delivery, counts(10, 3, 5))).toBe(false);
  expect(savedShowsDifference({ ...pickup, isConverse: true }, counts(0, 4, 6))).toBe(true);
});

// The gap is 10 - 7 = 3, so 2 reasons are too few and 4 too many. With NaN no sum matches.
test('every missing load carrier needs a reason, and no other one has any', () => {
  expect([2, 3, 4].map((sum) => coversGap(delivery, counts(10, 10, 7), sum))).toEqual([false, true, false]);
  expect(coversGap(accepted('accepted'), counts(10, 8, 0), 2)).toBe(true);
  expect(coversGap(delivery, counts(10, 10, Number.NaN), 10)).toBe(false);
  expect(hasNoGap(delivery, counts(10, 7, 10))).toBe(true);
  expect(hasNoGap(delivery, counts(10, 7, Number.NaN))).toBe(false);
});

test.each<[string, Parameters<typeof isSaved>[0], object, boolean]>([
  ['a planned row of zeros', row(true, false, 0, 0), {}, false],
  ['a row of zeros, the first column is entered', row(true, false, 0, 0), { firstColumnEdit: true }, true],
  ['a planned row that was emptied', row(true, false, 0, ''), {}, true],
  ['a planned row of zeros where goods are loaded', row(true, true, 0, 0), { firstColumnEdit: true }, false],
  ['an added row of zeros', row(false, false, 0, 0), { firstColumnEdit: true }, false],
  ['an added row that was emptied', row(false, false, '', ''), {}, true],
])('rows of zeros are usually not saved: %s', (_, saved, settings, isKept) => {
  expect(isSaved(saved, settings)).toBe(isKept);
});

/**
 * Has to stay a function declaration: it is hoisted, and the table above calls it while the module
 * loads.
 */
function row(isMandatory: boolean, isLoading: boolean, deliver: unknown, returned: unknown) {
  return {
    isMandatory,
    isLoading,
    planned: { deliver: 0, return: 0 },
    current: { deliver, return: returned },
  };
}

test('counts are joined by the operation of the settings', () => {
  expect(['add', 'substract', 'skip', ''].map((operation) => joinCounts(5, 3, operation))).toEqual([
    8,
    2,
    5,
    undefined,
  ]);
});
