// @vitest-environment jsdom
import { beforeAll, beforeEach, expect, test } from 'vitest';
import type { CheckResult } from '../../masterData/inputProcessor';
import { taskLevels } from '../../model/data/taskLevel';
import type { GroupageVm } from '../groupageVm';
import { startTour } from './testing/startTour';

const DELIVERY = 'GROUPAGE_SERVICE_DELIVERY';

/** Labels of groups begin with "M". */
const checkInput = (input: string, dataType: string): CheckResult => {
  // Every input passes as a "unit", but only one like "M7" passes as a "master". That is why "U7"
  // is refused as a preset master in the last test.
  const valid = dataType === 'unit' || (dataType === 'master' && input.startsWith('M'));
  return { dataType, filtered: input, valid, ruleType: '', output: { id: input } };
};

let tour: Awaited<ReturnType<typeof startTour>>;
let vm: GroupageVm;
beforeAll(async () => {
  // The tour is started once for all tests, while each test opens its own module. The setting
  // makes the search look at second labels too, which "Z1" needs.
  tour = await startTour({ settings: { core: { groupage: { searchZel3ForScannedBarcode: true } } } });
});
beforeEach(async () => {
  vm = tour.openModule({}, { checkKeyboardInput: checkInput, checkScannerInput: checkInput });
  await vm.getData('tra', ['T4711-1', 'T4711-2'], taskLevels);
});

test('only one entry is active, and the entries above an active package are unfolded', () => {
  const [job, other] = vm.data().job();
  const unit = job!.unit()[0]!;
  // Both consignments are folded first, so that only the activation of the package can unfold one
  // of them.
  for (const { meta } of [job!, other!]) meta.extended(false);
  // The module has no entry with the id "?", so the search has to go on to the next id.
  expect(vm.setActiveEntryById(['?', other!.taskRefId], 'job')).toBe(true);
  vm.setActiveEntry(unit);
  expect([job, other].map((each) => each!.meta.extended())).toEqual([true, false]);
  expect([other!.meta.active(), unit.meta.active(), vm.prevActiveData()]).toEqual([false, true, other]);
  expect([vm.getActiveJob(), vm.getActiveIds()]).toEqual([job, [unit.taskRefId]]);
  // A stop is neither a package nor a consignment, so there is no active consignment, though the
  // stop still has an id.
  vm.setActiveEntry(vm.data().traMatchCon()[0]!);
  expect([vm.getActiveJob(), vm.getActiveIds()]).toEqual([undefined, ['T4711-1']]);
  // A call without an entry clears the selection and still returns true.
  expect(vm.setActiveEntry()).toBe(true);
  expect([vm.activeData(), vm.getSelectedIds()]).toEqual([undefined, []]);
});

test('the driver can step through a list from one end to the other', () => {
  const { length } = vm.data().job();
  expect([vm.isStepDownPossible('job'), vm.isStepUpPossible('job')]).toEqual([true, false]);
  // Without an active entry, these two refuse to move. Stepping down works, because the index -1
  // plus 1 gives the first entry.
  expect([vm.activateNextEntry('job'), vm.stepOneEntryUp('job')]).toEqual([false, false]);
  let steps = 0;
  while (vm.stepOneEntryDown('job')) steps++;
  // With three consignments, three steps lead from no selection to the last entry. Only two lead
  // back up to the first, which leaves the counter at 1.
  expect([steps, vm.activeData()]).toEqual([length, vm.data().job()[length - 1]]);
  expect([vm.isStepDownPossible('job'), vm.isStepUpPossible('job')]).toEqual([false, true]);
  while (vm.stepOneEntryUp('job')) steps--;
  expect([steps, vm.activeData()]).toEqual([1, vm.data().job()[0]]);
});

test('a scanned code is found among labels, second labels, and references that can be scanned', async () => {
  const [first, second, third] = vm.data().job();
  const find = (code: string, level = 'job') => vm.findBarcodeInData(code, level)?.getIds();
  const { refIdLabel } = first!.target;
  // The code of the first consignment is now also the second label of the second one. The search
  // is expected to return the first.
  second!.target.zel3RefIdLabel = refIdLabel;
  third!.target.zel3RefIdLabel = 'Z1';
  third!.target.customerRefList = [
    { recType: 'CUSTOMNO', customerRefId: 'C1', scan: true },
    { recType: 'CUSTOMNO', customerRefId: 'C2', scan: false },
  ];
  expect(find(refIdLabel)).toEqual([first!.taskRefId]);
  expect([find('Z1'), find('C1')]).toEqual([[third!.taskRefId], [third!.taskRefId]]);
  // A reference with scan set to false is not found, nor is an empty code, nor a code of a
  // consignment when stops are searched.
  expect([find('C2'), find(''), find('C1', 'tra')]).toEqual([undefined, undefined, undefined]);

  // The result has the matching consignment and, because that level is requested too, its stop.
  const stored = await vm.findBarcodeInDatabase('C1', 'job', ['job', 'tra']);
  expect([stored!.job().length, stored!.tra().length]).toEqual([1, 1]);
  const findAt = (checkpoint: string) =>
    vm.findBarcodeInDatabaseByCheckpoint(checkpoint, refIdLabel, 'job', ['job'], true);
  expect([!!findAt(DELIVERY), findAt('NEUTRAL')]).toEqual([true, undefined]);
  expect(await vm.findDataInDatabaseByFilter(null, 'job', ['job'])).toBeUndefined();
});

test('packages of masters within masters are found once each', () => {
  // The first two packages name each other as master, M1 in M2 and M2 in M1, so a search that
  // follows masters without remembering them would never end.
  const [outer, inner, inMiddle, inInner, other] = vm.data().uni();
  for (const [unit, label, masterLabel] of [
    [outer, 'M1', 'M2'],
    [inner, 'M2', 'M1'],
    [inMiddle, 'U1', 'M1'],
    [inInner, 'U2', 'M2'],
  ] as const) {
    Object.assign(unit!.target, { refIdLabel: label, masterRefIdLabel: masterLabel });
    unit!.target.flagList = label.startsWith('M') ? ['IS_MASTER_UNIT'] : [];
  }
  const find = (label: string, highest = 1200) =>
    vm.getUnitsForMasterUnitByBarcode(label, DELIVERY, highest, [], false, true);
  expect(find('M1')).toEqual([outer, inner, inMiddle, inInner]);
  // The state 1100 is above the limit of 1090, so the package drops out of the search for its
  // master. Its own label still finds it.
  inInner!.currentStatus.orderState = 1100;
  expect(find('M1', 1090)).toEqual([outer, inner, inMiddle]);
  expect(find('U2', 1090)).toEqual([inInner]);

  const setAll = { actionForMasterScan: "'setMasterStatus'" };
  const idsFor = (unit = other, settings = {}) => vm.getUnitIdsForStatusFromMenu(unit, settings, DELIVERY);
  // Without the setting, a master yields only its own id. With it, the outer master yields all
  // four ids, while an ordinary package still yields one.
  expect([idsFor(outer).length, idsFor(outer, setAll).length, idsFor(inMiddle, setAll).length]).toEqual([
    1, 4, 1,
  ]);

  other!.currentStatus.masterElement = { refIdLabel: 'M3' };
  vm.setActiveEntry(other);
  const preset = (input?: string) => vm.getPresetMaster(input, [], true);
  // A valid typed master wins over the stored M3, and no input or an invalid one falls back to it.
  // Without the last argument, the result is empty even for "M7".
  expect([preset(), preset('U7'), preset('M7'), vm.getPresetMaster('M7')]).toEqual(['M3', 'M3', 'M7', '']);
  // The stored master is also found when the consignment of the package is active instead of the
  // package.
  vm.setActiveEntry(other!.job()[0]);
  expect(preset()).toBe('M3');
});
