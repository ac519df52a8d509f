/*
 * Checks how a damage report is derived from a vehicle check: a defect keeps the DamageStatus it
 * has, one without becomes ADDED, and a vehicle in order gets an empty list, not a missing entry.
 */
import { expect, test } from 'vitest';
import { reportDamages } from './damageReport';

test('the report contains all defects of the last check, even those without a position', () => {
  const tyre = { Value: 'TAP', AddInfo: { ReasonCodeList: [{ Code: 'FL' }] } };
  const VehicleList = [
    { No: 'V1', StatusList: [{ Value: 'BRL', DamageStatus: 'REPAIRED' }, tyre] },
    { No: 'T1', StatusList: [{ Value: 'OK' }] },
  ];
  const { DamageStatusReport } = reportDamages(['V1', 'T1'], [{ AddInfo: { VehicleList } }]);
  expect(DamageStatusReport).toEqual({
    V1: [
      { Value: 'BRL', DamageStatus: 'REPAIRED' },
      { ...tyre, DamageStatus: 'ADDED' },
    ],
    T1: [],
  });
});
