/*
 * Tests that photos pass from a former status to a new one only if the photo rule of the new
 * status fits their kind.
 */
import { expect, test } from 'vitest';
import { Image } from '../../model/data/image';
import { UnitStatus } from '../../model/data/status/unitStatus';
import { copyPreviousData } from './copyPreviousData';

test.each<[rule: string, carried: string[]]>([
  ['damage', ['dent']],
  ['imageCapture/rules/damage', ['dent']],
  ['goods', []],
])('a status with the photo rule "%s" gets %j from the former one', (rule, carried) => {
  const [before, after] = [new UnitStatus(), new UnitStatus()];
  before.image = [Object.assign(new Image(), { id: 'dent', contentType: 'DAMAGE' })];
  // `image` stands for photos with the rule 'damage', so 'goods' carries nothing; a path ending in
  // 'damage' counts as 'damage'.
  const flags = { image: { acquire: 'optional', rule } };
  expect(copyPreviousData(before, after, ['image'], flags)).toBe(carried.length > 0);
  expect(after.image.map(({ id }) => id)).toEqual(carried);
});
