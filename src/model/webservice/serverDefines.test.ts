/*
 * Checks how names of states become a signed mask.
 */
import { expect, test } from 'vitest';
import { getBitMaskFromArray } from './serverDefines';

// 4 | 32 is 36, and 1 | 0x80000000 wraps to -2147483647.
test.each([
  [['DONE', 'DELETED', 'DONE', 'unknown'], 36],
  ['DONE', 4],
  [['OPEN', 'TRIGGER_FOLLOWUP'], -2147483647],
  [['open'], null],
  [null, null],
])('the states %j make the mask %s', (names, mask) => {
  expect(getBitMaskFromArray(names)).toBe(mask);
});
