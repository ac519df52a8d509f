// @vitest-environment jsdom
import { observable } from 'knockout';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { Container } from '../core/dependencyInjection';
import { type PackingEntry as Kind, MdPacking } from '../masterData/mdPacking';
import type { ParentTask } from '../model/data/groupage/taskTypes';
import { Packing } from '../model/data/packing';
import { defaultSettings } from '../settings/defaultSettings';
import { startTour } from './groupage/testing/startTour';
import type { CheckpointSettings } from './packing/packingSettings';
import { PackingVm } from './packingVm';

/**
 * The last record has reason codes but no id, so code that maps kinds to ids must cope with a
 * missing one.
 */
const kinds: Kind[] = [
  { id: 'EP', text: 'Europalette', sortId: 2, flags: { exchange: true, useInPackingExchange: true } },
  { id: 'H1', text: 'Hygienepalette', sortId: 1, flags: { exchange: true, useInPackingExchange: true } },
  { differenceReasonCodes: ['DAMAGED', 'MISSING'] },
];

let tour: Awaited<ReturnType<typeof startTour>>;
// The tour is started once for all tests; each test opens its own module in `openStop`.
beforeAll(async () => {
  tour = await startTour();
});
// Set again before each test, because one of them replaces the list with a longer one.
beforeEach(() => Container.get(MdPacking).setData(kinds));

/** Opens the exchange of packing at a stop of the day tour. */
async function openStop(id: string, own: CheckpointSettings = {}) {
  const groupage = tour.openModule();
  await groupage.getData('tra', id, ['pro', 'tra', 'job']);
  // The settings are copied here and once more per checkpoint below, so the options of one test do
  // not leak into `defaultSettings` and the other tests.
  const settings: Record<string, unknown> = { ...defaultSettings.jobPacking };
  for (const checkpoint of ['GROUPAGE_SERVICE_DELIVERY', 'GROUPAGE_SERVICE_PICKUP'])
    settings[checkpoint] = { ...(settings[checkpoint] as object), ...own };
  const vm = new PackingVm({
    groupage,
    settings: observable(settings),
    i18nTranslate: (key) => key,
    checkScannerInput: (input) => groupage.baseVm.checkScannerInput(input, 'qualifiedPacking'),
  });
  // The order matters: options such as `collection` decide how many entries the structure gets,
  // and the entries must exist before counts can be filled in.
  vm.setCheckpointSettings([...groupage.data().tra()]);
  vm.createNewPackingStructure(groupage.data());
  vm.getPackingFromItem(vm.packingData(), true, true);
  return vm;
}

/**
 * Returns the counts as the fields hold them, so an empty count shows up as an empty string and
 * not as 0.
 */
const countsOf = (vm: PackingVm, entry = 0) =>
  vm
    .packingData()
    [entry]!.editPacking()
    .map(([, { packingId, deliver, return: returned }]) => [packingId, deliver(), returned()]);

test('missing pallets need a reason, and are saved with it', async () => {
  const vm = await openStop('T4711-1', { noPackingDiff: 'false' });
  expect(countsOf(vm)).toEqual([
    ['EP', 8, 8],
    ['H1', 0, 0],
  ]);
  const [entry] = vm.packingData();
  const row = entry!.editPacking()[0]!;
  // Typed as text, as from an input field. With 8 given and 5 back, 3 pallets are missing.
  row[1].return('5');
  expect(vm.checkPackingDifference(entry!.data(), row)).toBe(true);
  expect([vm.isPackingFinished(), vm.isPackingFinished(true)]).toEqual([false, true]);

  expect(vm.getReasonCodes()).toBe(true);
  vm.initPackingDifferences(null, vm.differenceReasonCodes()!);
  // Four clicks are tried for a gap of 3. The check refuses the fourth, so DAMAGED ends at 2 and
  // MISSING at 1.
  for (const reason of ['DAMAGED', 'DAMAGED', 'MISSING', 'MISSING'])
    if (vm.checkClickPackingDiffIncrementValue(reason))
      vm.incrementValue(entry!.editPackingDifferences()[reason]!.numberOfDifferences);
  vm.savePackingDifferences(entry!);
  expect(vm.getPackingDifference(entry!, row)).toBe(true);
  expect(vm.isPackingFinished()).toBe(true);

  vm.savePackingInfoToJob({}, true);
  const [job] = vm.baseVm.groupage.data().job();
  expect(job!.changed).toBe(true);
  // `toMatchObject` also compares the length of the list, so this shows that the H1 row of zeros
  // was not saved. The typed "5" has become a number.
  expect(job!.currentStatus.packing).toMatchObject([
    {
      packingId: 'EP',
      targetDeliver: 8,
      deliver: 8,
      return: 5,
      differenceList: [
        { reasonCode: 'DAMAGED', numberOfDifferences: 2 },
        { reasonCode: 'MISSING', numberOfDifferences: 1 },
      ],
    },
  ]);
  expect(vm.packingReedited()).toBe(true);
  expect(vm.checkPackingDiff()).toBe(true);
  vm.getPackingDiffCount();
  expect(Object.values(vm.packingDiffCount).map((total) => total.numberOfDifferences)).toEqual([2, 1]);
});

test('after an update, the driver continues with the same consignment', async () => {
  const vm = await openStop('T4711-1');
  vm.activateNextEntry();
  // Remembered by id, because building the structure anew replaces the entry objects.
  const id = vm.activePackingData()!.data().taskRefId;
  vm.createNewPackingStructure(vm.baseVm.groupage.data());
  // Compares identity: the active entry has to be the object in the new list, not the one from
  // before.
  expect(vm.activePackingData()).toBe(vm.packingData()[1]);
  expect(vm.activePackingData()!.data().taskRefId).toBe(id);
  expect(vm.activePackingData()!.meta.active()).toBe(true);
  // With nothing to enter, no entry may stay active.
  vm.createNewPackingStructure({ pro: () => [], tra: () => [], job: () => [] });
  expect(vm.activePackingData()).toBeUndefined();
});

test('counts from before an update are saved in the updated tasks', async () => {
  const vm = await openStop('T4711-1');
  const { groupage } = vm.baseVm;
  // Reads `groupage.data()` on each call, so it looks at the tasks as they are after an update,
  // not at earlier copies.
  const savedOf = (level: 'job' | 'pro') =>
    Array.from(groupage.data()[level]() as readonly ParentTask[], ({ changed, currentStatus }) => [
      changed,
      currentStatus.packing[0]?.return,
    ]);
  // Entered before the update and saved after it. The 6 must end up in the task that the module
  // now holds.
  vm.packingData()[0]!.editPacking()[0]![1].return(6);
  groupage._onDataUpdate();
  vm.savePackingInfoToJob({});
  expect(savedOf('job')[0]).toEqual([true, 6]);
  vm.getPackingCount();
  expect(vm.packingCount().EP?.return).toBe(6);

  vm.createNewPackingStructure(groupage.data(), 'pro');
  vm.getProcessPacking(true, false, 0);
  groupage._onDataUpdate();
  // The same at the level of the tour, but here the structure is built again after the update and
  // the count is entered afterwards.
  vm.createNewPackingStructure(groupage.data(), 'pro');
  vm.getPackingFromItem(vm.packingData(), true, true);
  vm.packingData()[0]!.editPacking()[0]![1].return(4);
  vm.savePackingInfoToJob({}, true);
  expect(savedOf('pro')).toEqual([[true, 4]]);
});

test('the consignments of a stop can share one entry', async () => {
  const vm = await openStop('T4711-1', { collection: true });
  expect(vm.packingData().map((entry) => entry.collection().length)).toEqual([3]);
  // The second argument asks for the planned counts, as nothing has been saved yet.
  vm.getPackingCount(false, true);
  expect(vm.packingCount().EP?.deliver).toBe(8);

  const [first, second] = vm.baseVm.groupage.data().job();
  const packingOf = (deliver: number) => [Object.assign(new Packing(), { packingId: 'EP', deliver })];
  // The target is cloned before its packing is replaced, so the original planned data stays
  // unchanged.
  second!.target = Object.assign(second!.target.clone(), { packing: packingOf(2) });
  first!.currentStatus.packing = packingOf(7);
  vm.getPackingCount(true);
  // The saved 7 of the first consignment stands for the whole entry. Adding the planned 2 of the
  // second would give 9.
  expect(vm.packingCount().EP?.deliver).toBe(7);
});

test('a scanned pallet is counted, even if its kind was not planned', async () => {
  const vm = await openStop('T4711-1', { chooseNewPackingFromList: true });
  expect(countsOf(vm)).toEqual([['EP', 8, 8]]);
  // The sums must exist before the scan, since the check below expects them to follow it.
  vm.getCumulativePacking();
  // A scan returns the new count: 8 + 1 for the planned kind, 1 for a kind that gets a new row,
  // and false for an unknown code.
  expect([vm.checkScannedBarcode('EP'), vm.checkScannedBarcode('H1'), vm.checkScannedBarcode('X')]).toEqual([
    9,
    1,
    false,
  ]);
  expect(vm.cumulativePacking()[0]!.return()).toBe(9);
  // The planned row cannot be removed, but the row added by the scan can.
  expect([vm.removePackingFromList(vm.packingData()[0], 0), countsOf(vm).length]).toEqual([false, 2]);
  expect([vm.removePackingFromList(vm.packingData()[0], 1), countsOf(vm).length]).toEqual([true, 1]);
});

test('the sum of all entries changes by as much as a count', async () => {
  const vm = await openStop('T4711-1');
  vm.getCumulativePacking();
  const [, current] = vm.packingData()[0]!.editPacking()[0]!;
  // The first step goes from 8 to 3, the second stops at 0. The sum may then fall by 3 only;
  // lowered by the full 5 it would be at -2.
  vm.decrementValue(current.return, 5, true, 'EP', 'return');
  vm.decrementValue(current.return, 5, true, 'EP', 'return');
  expect([current.return(), vm.cumulativePacking()[0]!.return()]).toEqual([0, 0]);
});

test('missing counts can be filled with the planned ones, and the sum follows', async () => {
  const vm = await openStop('T4711-1', { prefillData: {} });
  // Filled again with `false` as the last argument, which leaves the returned count empty, as the
  // first check shows.
  vm.getPackingFromItem(vm.packingData()[0]!, true, false);
  vm.getCumulativePacking();
  expect(countsOf(vm)[0]).toEqual(['EP', 8, '']);
  // The planned 8 is written to the row, and the count of the first entry replaces the former sum.
  vm.inheritPackingFromTarget();
  expect(countsOf(vm)[0]).toEqual(['EP', 8, 8]);
  expect(vm.cumulativePacking()[0]!.return()).toBe(8);
});

test('the exchange of a tour is summed up from its stops in one entry', async () => {
  const vm = await openStop('T4711-1');
  const groupage = vm.baseVm.groupage;
  await groupage.getData('pro', [], ['pro', 'tra', 'job']);
  vm.createNewPackingStructure(groupage.data(), 'pro');
  const adding = { operationExchanged: 'add', operationDeliver: 'add', editMandatory: true };
  // At a loading stop, the returned count is subtracted and the delivered count of the tour stays
  // as it is.
  const pickup = { operationExchanged: 'substract', operationDeliver: 'skip' };
  vm.getProcessPacking(true, false, 0, { deliver: adding, process: adding, pickup });
  expect(vm.primaryProcess).toBe(vm.activePackingData());
  expect(countsOf(vm)[0]).toEqual(['EP', 8 + 3 + 5, 8 + 3 + 5]);
  // `editMandatory` makes a row mandatory as soon as one of its joined counts is above 0.
  expect(vm.primaryProcess!.editPacking()[0]![0].optional).toBe(false);
  vm.savePackingInfoToJob({ saveInverse: true }, true);
  // Saved twice on purpose: the result has to stay 16 and must not grow with each call.
  vm.savePackingInfoToJob({ saveInverse: true }, true);
  expect(groupage.data().pro()[0]!.currentStatus.packing).toMatchObject([{ deliver: 16, return: 16 }]);

  // A correction by the driver. Because packing is now saved for the tour, the next run must not
  // add the stops again and has to show 15.
  vm.primaryProcess!.editPacking()[0]![1].return(15);
  vm.savePackingInfoToJob({}, true);
  vm.createNewPackingStructure(groupage.data(), 'pro');
  vm.getProcessPacking(true, false, 0, { deliver: adding, process: adding, pickup });
  expect(countsOf(vm)[0], 'as it was saved').toEqual(['EP', 16, 15]);
});

test('pallets that the customer keeps are booked to an account, and the booking can be changed', async () => {
  const vm = await openStop('T4711-1');
  vm.packingData()[0]!.editPacking()[0]![1].return(6);
  vm.initPackingAccountTransaction();
  const transaction = vm.packingAccountTransaction();
  // 8 given and 6 taken back leave an excess of 2. H1 has none and is not listed.
  expect(transaction.packingList!()).toMatchObject([{ id: 'EP', numberOfDifferences: 2 }]);
  transaction.accountNo = '4000';
  transaction.packingList!()[0]!.numberOfPacking('2');
  // Reset so that the check below proves that saving the booking marks each job as changed.
  for (const job of vm.baseVm.groupage.data().job()) job.changed = false;
  vm.savePackingAccountTransactionToJobs();
  const jobs = [...vm.baseVm.groupage.data().job()];
  expect(jobs.every(({ changed }) => changed)).toBe(true);
  expect(jobs[2]!.currentStatus.packingAccountTransaction).toEqual([
    expect.objectContaining({ accountNo: '4000', packingList: [{ id: 'EP', numberOfPacking: 2 }] }),
  ]);
  // Cleared first, so that the 2 read below can only come from the saved job.
  vm.packingAccountTransaction({});
  vm.getPackingAccountTransactionFromJob();
  expect(vm.packingAccountTransaction().packingList!()[0]!.numberOfPacking()).toBe(2);
});

test('saving an address for the exchange keeps the remark of the driver', async () => {
  const vm = await openStop('T4711-1');
  const jobs = [...vm.baseVm.groupage.data().job()];
  // Only the first job has a remark. Saving must merge the address into what is there, not replace
  // it.
  jobs[0]!.currentStatus.packingExchangeAddInfo = { remark: 'Hof 2' };
  vm.packingAddress(jobs[0]!.target.addressee);
  vm.savePackingAddressToJob(jobs);
  expect(jobs.map(({ currentStatus }) => currentStatus.packingExchangeAddInfo)).toMatchObject([
    { remark: 'Hof 2', processedCollected: true },
    { processedCollected: true },
    { processedCollected: true },
  ]);
});

test('typing the same count again is no change', async () => {
  const vm = await openStop('T4711-1');
  const [, current] = vm.packingData()[0]!.editPacking()[0]!;
  const type = (text: string) => {
    current.deliver(text);
    return vm.isPackingReedited();
  };
  // The text "8" equals the number 8. The comparison is with the count at the start, not with the
  // one typed last, so going from empty back to "8" is no change.
  expect([vm.isPackingReedited(), type('8'), type('9'), type(''), type('8')]).toEqual([
    false,
    false,
    true,
    true,
    false,
  ]);
});

test('address, remark and booking of an exchange are kept until the next stop, even during an update', async () => {
  const vm = await openStop('T4711-1');
  const { groupage } = vm.baseVm;
  const enter = () => {
    vm.packingAddress(groupage.data().job()[0]!.target.addressee);
    vm.packingRemark('Hof 2');
    vm.switchPalletsStorageRoomActive('return');
    vm.initPackingAccountTransaction();
    vm.packingAccountTransaction().accountNo = '4000';
  };
  // Builds the structure anew before reading, because that is the step which keeps or clears the
  // inputs.
  const look = () => {
    vm.createNewPackingStructure(groupage.data());
    const { accountNo } = vm.packingAccountTransaction();
    return [!!vm.packingAddress(), vm.packingRemark(), vm.viewPalletsStorageActivated(), accountNo];
  };
  enter();
  // Still the same stop, so everything entered is kept.
  expect(look()).toEqual([true, 'Hof 2', true, '4000']);
  await groupage.getData('tra', 'T4711-2', ['pro', 'tra', 'job']);
  // Another stop clears the inputs. The account number is undefined, not empty, because no booking
  // has been begun.
  expect(look()).toEqual([false, '', false, undefined]);
  const [job] = groupage.data().job();
  job!.currentStatus.packingExchangeAddInfo = { remark: 'Tor 1' };
  // A remark already saved at the new stop is taken over, while the other inputs stay cleared.
  expect(look()).toEqual([false, 'Tor 1', false, undefined]);
});

test('an expression of the settings selects the kinds of packing; if it fails, there are none', async () => {
  const vm = await openStop('T4711-1');
  const idsBy = (allowedPackingList: string) => {
    vm.checkpointSettings.allowedPackingList = allowedPackingList;
    // `flatMap` with an empty list drops records without an id.
    return vm.getPackingFromMasterDataAndConfig().flatMap(({ id }) => id ?? []);
  };
  expect(idsBy("['MASTER_DATA', '-EP']")).toEqual(['H1']);
  expect(idsBy("['H1']")).toEqual(['H1']);
  expect(idsBy("['MASTER_DATA']")).toEqual(['EP', 'H1']);
  expect(idsBy('[]')).toEqual([]);
  expect(idsBy('nobody.knows')).toEqual([]);
  // Adds a second record with the id EP and a filter. Excluding EP has to remove both, and asking
  // for EP must still give one.
  Container.get(MdPacking).setData([...kinds, { ...kinds[0], filter: [{ branch: '46' }] }]);
  expect(idsBy("['MASTER_DATA', '-EP']")).toEqual(['H1']);
  expect(idsBy("['EP']")).toEqual(['EP']);
  // Without a stop there is no checkpoint to choose settings for, and the result is false.
  expect(vm.setCheckpointSettings([])).toBe(false);
});
