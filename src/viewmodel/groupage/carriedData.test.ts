/*
 * Checks that a damage photo passes to the next status only if that status has the damage rule,
 * whether given as a bare name or as a path ending in it.
 */
import { expect, test } from 'vitest';
import { Image } from '../../model/data/image';
import { UnitStatus } from '../../model/data/status/unitStatus';
import { carryData } from './carriedData';

test.each<[rule: string, carried: string[]]>([
  ['damage', ['dent']],
  ['imageCapture/rules/damage', ['dent']],
  ['goods', []],
])('a status with the photo rule "%s" gets %j from the former one', (rule, carried) => {
  const [before, after] = [new UnitStatus(), new UnitStatus()];
  before.image = [Object.assign(new Image(), { id: 'dent', contentType: 'DAMAGE' })];
  const flags = { image: { acquire: 'optional', rule } };
  // The result must tell whether anything was carried.
  expect(carryData(before, after, ['image'], flags)).toBe(carried.length > 0);
  expect(after.image.map(({ id }) => id)).toEqual(carried);
});
