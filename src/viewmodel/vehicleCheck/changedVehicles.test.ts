/*
 * Plays drivers who go back from a check and enter other vehicles, and compares the questions,
 * defects and signatures that follow. `enter` runs one such visit in the order that the check
 * needs: keep the former vehicles, change the record, settle the questions, follow the new
 * vehicles, and get the damage report if there is none. The tests chain entries on one check, so
 * later expectations depend on earlier entries and taps.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { Container } from '../../core/dependencyInjection';
import { MdStatusVehicleCheck } from '../../masterData/mdStatusVehicleCheck';
import { Vehicle } from '../../model/data/vehicle';
import { shownAt, startCheck, statusesOf, summaryOf, tap } from './testing/startCheck';

beforeAll(() => Container.get(MdStatusVehicleCheck).initialize());

const damage = (Value: string) => ({ DateTime: '2027-03-04T05:06:07Z', Value, DamageStatus: 'ADDED' });
/**
 * Only V1, V2 and T1 have earlier damages. A defect shown for V3, V4, T2 or T3 must therefore come
 * from a tap.
 */
const report = {
  DamageStatusReport: { V1: [damage('ENCL')], V2: [damage('ENOLE')], T1: [damage('LDRTL')] },
};
const FUEL = 'truck/engine/fuelLevel';
const LEAK = 'trailer/brakes/leaks';

/** Opens a check whose driver can return to the page of the vehicle data. */
function openCheck() {
  const { check, model, record, registration } = startCheck();
  vi.spyOn(model, 'getVehicleCheckDamageReport').mockResolvedValue(report);

  /** Enters vehicles. Returns the questions that the driver is asked, then the defects in the check. */
  async function enter(vehicleNo: string, trailerNo = '', isSame?: boolean): Promise<string[]> {
    // Runs before the record changes, so that the former vehicles are still there to be kept.
    check.keepVehicles();
    record.vehicle = Object.assign(new Vehicle(), { vehicleNo });
    record.trailer = Object.assign(new Vehicle(), { vehicleNo: trailerNo });
    registration.trailerNo(trailerNo);
    check.addOrRemoveVehicleType('trailer', !!trailerNo);
    const questions: string[] = [];
    // Lorry and trailer can each raise a question, so the search is repeated after each answer.
    // `isSame` answers all of them.
    for (let changed = check.findChangedVehicle(); changed; changed = check.findChangedVehicle()) {
      questions.push(`${changed.from} or ${changed.to}?`);
      check.settleChangedVehicle(isSame!);
    }
    check.followVehicles();
    if (!check.isReported()) await check.getDamageReport(true);
    return [...questions, ...summaryOf(check, 'truck'), ...summaryOf(check, 'trailer')];
  }
  return { check, record, enter };
}

test('defects stay with a vehicle whose number is corrected, and wait while another one is checked', async () => {
  const { check, enter } = openCheck();
  expect(await enter('V1')).toEqual(['ENCL ADDED']);
  tap(check, FUEL);
  expect(await enter('V1')).toEqual(['ENCL ADDED', 'ENFL ADDED']);
  // Earlier damages stay with their vehicle.
  expect(await enter('V2', '', true)).toEqual(['V1 or V2?', 'ENFL ADDED', 'ENOLE ADDED']);
  expect(shownAt(check, 'truck/engine')).toEqual(['checked', 2, 'ADDED']);

  expect(await enter('V3', '', false)).toEqual(['V2 or V3?']);
  // The tapped defect waits with V2: the item is blank for V3, but the defect still counts as
  // found in this check.
  expect([shownAt(check, FUEL), check.hasFoundDefects()]).toEqual([[], true]);
  // The driver is not asked again whether V2 and V3 are the same vehicle.
  expect(await enter('V2')).toEqual(['ENFL ADDED', 'ENOLE ADDED']);
  expect(await enter('V3')).toEqual([]);
  tap(check, 'truck/engine/coolantLevel');
  expect(await enter('V2')).toEqual(['ENFL ADDED', 'ENOLE ADDED']);
  expect(shownAt(check, FUEL)).toEqual(['checked', 1, 'ADDED']);
  // This ENCL is the tap on V3. The one reported for V1 has stayed with V1.
  expect(await enter('V3')).toEqual(['ENCL ADDED']);
});

test('defects stay with vehicles whose plates the driver does not know', async () => {
  const { check, enter } = openCheck();
  await enter('-', '-');
  for (const path of [FUEL, LEAK]) tap(check, path);
  expect(await enter('V3', 'T2', false)).toEqual(['- or V3?', '- or T2?']);
  expect(await enter('V3', 'T2')).toEqual([]);
});

test('the driver is not asked about a changed number while no defect is recorded', async () => {
  const { check, enter } = openCheck();
  await enter('V3');
  tap(check, FUEL);
  tap(check, FUEL);
  // The second tap has removed the defect again, so V3 has nothing that could move to V4.
  expect(await enter('V4')).toEqual([]);
  tap(check, FUEL);
  expect(await enter('V3', '', true)).toEqual(['V4 or V3?', 'ENFL ADDED']);
});

test('the defects of a trailer wait while its field is empty', async () => {
  const { check, enter } = openCheck();
  await enter('V3', 'T1');
  tap(check, LEAK);
  // The first status is the reported LDRTL. As it comes from an earlier check, it goes from ADDED
  // to REPAIRED instead of being removed.
  check.switchStatus(null, statusesOf(check, 'trailer')[0]);
  const found = ['LDRTL REPAIRED', 'BRL ADDED'];
  expect(await enter('V3', 'T1')).toEqual(found);
  expect(await enter('V3')).toEqual([]);
  expect([check.vehicleTypeList(), check.damageReport()]).toEqual([['truck'], false]);
  expect(await enter('V3', 'T1')).toEqual(found);

  await enter('V3');
  // The entry without a trailer in between does not end the comparison: the question still names
  // T1.
  expect(await enter('V3', 'T2', false)).toEqual(['T1 or T2?']);
  expect(await enter('V3', 'T1')).toEqual(found);
  await enter('V3');
  expect(await enter('V3', 'T3', true)).toEqual(['T1 or T3?', 'BRL ADDED']);
});

test('a vehicle stays the same if the back-end changes its number and its plate', async () => {
  const { check, record, enter } = openCheck();
  await enter('V1');
  tap(check, FUEL);
  Object.assign(record.vehicle, { vehicleNo: '4711', vehicleRegNo: 'V-1' });
  check.keepVehicles();
  expect(await enter('V-1')).toEqual(['ENCL ADDED', 'ENFL ADDED']);
  // The driver goes back without an answer to the question.
  check.keepVehicles();
  record.vehicle = Object.assign(new Vehicle(), { vehicleNo: 'V2' });
  check.keepVehicles();
  // The unanswered change has not made V2 the known vehicle, so the question still names V-1.
  expect(await enter('V2', '', true)).toEqual(['V-1 or V2?', 'ENFL ADDED', 'ENOLE ADDED']);
});

/**
 * Each row has the vehicles that the driver enters one after the other, and the vehicles for which they have to sign.
 */
test.each<[string, [truck: string, trailer?: string, isSame?: boolean][], signed: string[]]>([
  ['the same lorry', [['V1'], ['V1'], ['v-1']], ['V1']],
  ['another lorry', [['V1'], ['V2', '', false], ['V2'], ['V1']], ['V1', 'V2', 'V1']],
  ['a corrected plate', [['V1'], ['V2', '', true], ['V2']], ['V1']],
  ['a trailer that is coupled later', [['V1'], ['V1', 'T1'], ['V1', 'T1']], ['V1', 'V1 T1']],
  ['a trailer that is uncoupled', [['V1', 'T1'], ['V1'], ['V1'], ['V1']], ['V1 T1', 'V1']],
  ['a trailer that is coupled again', [['V1', 'T1'], ['V1'], ['V1', 'T1']], ['V1 T1', 'V1', 'V1 T1']],
  [
    'a trailer that is coupled again with a corrected plate',
    [['V1', 'T1'], ['V1'], ['V1', 'T2', true], ['V1', 'T2']],
    ['V1 T1', 'V1', 'V1 T2'],
  ],
  [
    'a trailer with a corrected plate',
    [
      ['V1', 'T1'],
      ['V1', 'T2', true],
    ],
    ['V1 T1'],
  ],
])('the driver signs once for each vehicle and its trailer: %s', async (_, entries, expected) => {
  const { check, enter } = openCheck();
  const signed: string[] = [];
  for (const [truck, trailer = '', isSame] of entries) {
    await enter(truck, trailer, isSame);
    // The signature is empty if the check is new or its vehicles have changed. With V1, then V1
    // and T1 twice, the second entry is signed as `V1 T1`, and the third keeps that signature.
    if (!check.signature()) signed.push([truck, trailer].join(' ').trim());
    check.signature('signed');
    // Gives the entered vehicles a defect, without which no question about a new number would come
    // up. Items that already show one are skipped, because another tap could remove it.
    for (const path of [FUEL, trailer && LEAK]) if (path && !shownAt(check, path).length) tap(check, path);
  }
  expect(signed).toEqual(expected);
});
