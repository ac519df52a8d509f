// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { moment } from '../../core/date';
import { Container } from '../../core/dependencyInjection';
import { MdSettings } from '../../masterData/mdSettings';
import type { GroupageSet } from '../../model/data/groupage/groupageSet';
import type { Task } from '../../model/data/groupage/taskTypes';
import { taskLevels } from '../../model/data/taskLevel';
import type { GroupageVm } from '../groupageVm';
import { faults } from '../testing/faults';
import { startTour } from './testing/startTour';

const noon = moment('2026-12-24T12:00');
const settings = Container.get(MdSettings);

let vm: GroupageVm;
beforeEach(async () => {
  vm = (await startTour()).openModule({}, { getPositionDistance: () => 4200 });
  await vm.getData('tra', ['T4711-1', 'T4711-2'], taskLevels);
  await vm.beginProcessing();
  vi.clearAllMocks();
});

/** Returns the different statuses of a stop, its consignments and their packages, such as "ADD BEG+ADD C50+ADD". */
const valuesOf = (set: GroupageSet, stop: string): string => {
  const task = set.getIdMap().tra[stop]!;
  const levels: Iterable<Task>[] = [[task], task.job(), task.unit()];
  return levels
    .map((tasks) => [...new Set(Array.from(tasks, ({ currentStatus }) => currentStatus.value))].join('+'))
    .join(' ');
};

async function deliver(stop: string, value = 'C50'): Promise<void> {
  vm.setStatus(vm.data().getIdMap().tra[stop]!, noon, value);
  await vm.saveData();
}

test('consignments and packages inherit the status of their stop, with its signer, remark and times', async () => {
  const [stop] = vm.data().tra();
  vm.signerName('Linde');
  vm.addSigner('signer');
  vm.setStatus(stop!, noon, 'C50', null, 'wet');
  stop!.currentStatus.master = { flags: { signature: 'mandatory' } };
  vm.appendAddInfoToStatus('tra', false, true);
  vm.addDateTimeToStatus(stop!, 'ARRIVAL', noon);
  await vm.saveData();
  await vm.inheritStatus('tra', 'C50', true, false, null, noon);
  expect(valuesOf(vm.data(), 'T4711-1')).toBe('C50 C50 C50');
  const [job] = stop!.job();
  const [unit] = job!.unit();
  expect(unit!.currentStatus).toMatchObject({ remark: 'wet', addInfo: { signerName: 'Linde' } });
  expect(job!.currentStatus.dateList).toEqual(stop!.currentStatus.dateList);
  vm.addDateTimeToStatus(job!, 'ARRIVAL', moment());
  expect(stop!.currentStatus.dateList[0]!.datetime.isSame(noon)).toBe(true);
});

test('consignments of a finished stop contain the number of their moved packages', async () => {
  settings.overrideSettings({ core: { groupage: { getUnitCounterFromProcessing: true } } });
  await deliver('T4711-1');
  const counts = () =>
    vm
      .data()
      .tra()[0]!
      .job()
      .map(({ currentStatus }) => currentStatus.unitCounter);
  await vm.inheritStatus('tra', 'C50');
  expect(counts()).toEqual([8, 4, 6]);
  // Saving the next status of the stop does not restore the old numbers.
  await deliver('T4711-1', 'BEG');
  expect(counts()).toEqual([8, 4, 6]);
});

test('consignment, stop and tour get their statuses from the packages', async () => {
  const follow = async () => {
    await vm.saveData();
    await vm.followStatus('job', 'uni', true);
    await vm.followStatus('tra', 'job');
    await vm.followStatus('pro', 'tra');
    return [valuesOf(vm.data(), 'T4711-1'), vm.data().pro()[0]!.currentStatus.value];
  };
  const [first, ...others] = vm.data().tra()[0]!.unit();
  vm.startProcessingByStoppScan = true;
  vm.chamber('A1');
  vm.setStatus(first!, noon, 'C50');
  vm.chamber('');
  expect(await follow()).toEqual(['ADD BEG+ADD C50+ADD', 'ADD']);
  const [job] = first!.job();
  expect(job!.currentStatus).toMatchObject({ chamber: 'A1', addInfo: { mileage: 4200 } });

  for (const unit of others) vm.setStatus(unit, noon, 'C50');
  expect(await follow()).toEqual(['C50 C50 C50', 'BEG']);
  expect(vm.data().tra()[0]!.currentStatus.flagList).toEqual(['SCANNED']);
  const status = job!.currentStatus;
  await follow();
  expect(job!.currentStatus).toBe(status);
});

test('a follow-up rule without a status is reported and changes nothing', async () => {
  const followUpRules = [{ rule: 'items > 0', status: ['C50'], def: '<configuration required>' }];
  settings.overrideSettings({
    masterData: { status: { GROUPAGE_SERVICE_DELIVERY: { TRANSACTION: { followUpRules } } } },
  });
  await vm.followStatus('tra', 'job');
  expect(valuesOf(vm.data(), 'T4711-1')).toBe('ADD ADD ADD');
  expect(faults()).toEqual(
    ['T4711-1', 'T4711-2'].map(() => expect.stringContaining('Missing follow-up-rule status configuration!')),
  );
});
