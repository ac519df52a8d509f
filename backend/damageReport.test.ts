import { expect, test } from 'vitest';
import { reportDamages } from './damageReport';

test('the next check hears of all defects of the last one, also of those without a position', () => {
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
