// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { moment } from '../../core/date';
import { Container } from '../../core/dependencyInjection';
import { MdSettings } from '../../masterData/mdSettings';
import { Image } from '../../model/data/image';
import type { GroupageVm } from '../groupageVm';
import { faults } from '../testing/faults';
import { startTour } from './testing/startTour';

const settings = Container.get(MdSettings);
const noon = moment('2026-12-24T12:00');

let vm: GroupageVm;
beforeEach(async () => {
  const { openModule } = await startTour();
  // Drops the calls recorded while the tour started, so that a test sees only its own.
  vi.clearAllMocks();
  vm = openModule({ chamber: 'A1' });
  await vm.getData('tra', [], ['pro', 'tra', 'job', 'uni']);
});

/** Overrides the settings of the tour. */
const configure = (values: Record<string, unknown>) => settings.overrideSettings(values);

test('a new status gets its order state from the master data, and keeps lasting data of the task', () => {
  const [unit] = vm.data().uni();
  const { currentStatus } = unit!;
  Object.assign(currentStatus, {
    flagList: ['SCANNED', 'TRANSACTION_SCANNED'],
    taskKeyValuePairs: { shelf: { type: 'text', value: '4' } },
    unitType: 'NVE',
    remark: 'wet',
  });
  // `SCANNED` is a lasting flag and is copied from the former status. `TRANSACTION_SCANNED` is
  // not: this switch adds it anew, so it is gone once the switch is off.
  vm.startProcessingByStoppScan = true;
  // An order state of -1 counts as missing, so the 1100 of the master data applies.
  vm.setStatus(unit!, noon, 'C50', -1, null, false, null, true);
  const status = unit!.currentStatus;
  expect(status).toMatchObject({
    value: 'C50',
    orderState: 1100,
    flagList: ['SCANNED', 'TRANSACTION_SCANNED'],
    groupFlags: ['INTERNAL'],
    taskKeyValuePairs: { shelf: { value: '4' } },
    unitType: 'NVE',
    remark: '',
    chamber: 'A1',
    chamberType: 'C',
    tracking: null,
  });
  expect(status.done?.isSame(noon)).toBe(true);
  // The pairs are cloned, so a later change to the new status cannot reach the former one.
  expect(status.taskKeyValuePairs.shelf).not.toBe(currentStatus.taskKeyValuePairs.shelf);

  vm.startProcessingByStoppScan = false;
  // Without master data for this value, the order state falls back to the 1100 of the former
  // status, and no flag sets `done`.
  vm.setStatus(unit!, noon, 'UNKNOWN');
  expect(unit!.currentStatus).toMatchObject({ orderState: 1100, flagList: ['SCANNED'], done: null });
  // Zero is a given order state, unlike null or -1, and must win over the master data.
  vm.setStatus(unit!, noon, 'C50', 0);
  expect(unit!.currentStatus.orderState).toBe(0);
});

test('the settings determine the value of a status, the copied data, and where the goods are put', () => {
  const [job] = vm.data().job();
  const photo = (contentType: string) => Object.assign(new Image(), { contentType });
  job!.currentStatus.image = [photo('DAMAGE'), photo('GOODS')];
  job!.currentStatus.remark = 'wet';
  // The requested 'X' is replaced by 'C50' before anything is derived from it, so the storage
  // label becomes 'C50' + 1100 = 'C501100'. `HubComObj` is a known addressee, not an expression,
  // and therefore yields null.
  configure({
    jobSetStatus: {
      [job!.checkpoint]: {
        changeJobStatus: "statusValue === 'X' ? 'C50' : ''",
        copyStatusData: ['remark', 'image', 'goodsImage', 'payment'],
        jobStatusEnrichment: {
          setPlanningTimeOfDay: "'noon'",
          setProcessingAddressId: 'item.target.addressee.id',
          setLineCode: "'L7'",
          statusEnrichment: 'item.currentStatus.chamber = self.callParams.chamber + 2',
        },
      },
    },
    tracking: {
      enable: true,
      [job!.checkpoint]: {
        movement: {
          level: ['job'],
          storageComObj: '({ branch: tracking, label: status + orderState })',
          removalComObj: 'HubComObj',
        },
      },
    },
  });
  // The entered chamber is applied after `statusEnrichment` and would overwrite its 'A1' + 2 =
  // 'A12', so it must be empty here.
  vm.chamber('');
  vm.setStatus(job!, noon, 'X', null, null, true, null, false, '12');
  expect(job!.currentStatus).toMatchObject({
    value: 'C50',
    remark: 'wet',
    image: [],
    planningTimeOfDay: 'noon',
    processingAddress: { id: job!.target.addressee.id, valid: true },
    chamber: 'A12',
    tracking: { storageComObj: { branch: '12', label: 'C501100' }, removalComObj: null },
  });
  expect(vm.getRelationLabel(job!, 'SHIPMENTRELATION')).toBe('L7');

  // The first expression throws, which is reported as a fault and leaves the requested 'C60' in
  // place.
  const block = { changeJobStatus: 'nothing.there', jobStatusEnrichment: { setProcessingAddressId: '' } };
  configure({ jobSetStatus: { [job!.checkpoint]: block } });
  vm.setStatus(job!, noon, 'C60');
  expect([job!.currentStatus.value, job!.currentStatus.processingAddress]).toEqual(['C60', null]);
  expect(faults()).toEqual([
    `jobSetStatus.${job!.checkpoint}.changeJobStatus Syntax: nothing is not defined`,
  ]);
});

test('changing a status keeps its other data, and it is no longer internal', () => {
  const [job] = vm.data().job();
  vm.setStatus(job!, noon, 'BEG', null, 'wet', false, null, true);
  const status = job!.currentStatus;
  // With the same value and no new time, the method returns before it rebuilds the group flags, so
  // `INTERNAL` survives.
  expect(vm.changeStatus(job!, 'BEG', null)).toBe(true);
  expect(status.groupFlags).toEqual(['INTERNAL']);
  job!.changed = false;
  // Now the group flags are rebuilt from the master data, which drops `INTERNAL`, while `done`
  // takes the unchanged time of the status.
  vm.changeStatus(job!, 'C50', null);
  expect(job!.currentStatus).toBe(status);
  expect(job!.changed).toBe(true);
  expect(status).toMatchObject({ value: 'C50', orderState: 1100, groupFlags: [], remark: 'wet' });
  expect(status.done?.isSame(noon)).toBe(true);
});

test('the status of a whole level is set at once, with the time that the settings determine', () => {
  const groupage = { resetStatusTime: { status: ['ANK'], resetTime: 5 } };
  configure({ core: { groupage } });
  const arrival = noon.clone().subtract(1, 'hour');
  const timesOf = () => [
    ...new Set(
      vm
        .data()
        .tra()
        .map(({ currentStatus }) => currentStatus.datetime.format('HH:mm')),
    ),
  ];
  // Four of the five stops belong to this checkpoint. The last one keeps 'ADD'.
  vm.setAllStatus('ANK', 'tra', 'GROUPAGE_SERVICE_DELIVERY', null, false, null, arrival, noon);
  expect(
    vm
      .data()
      .tra()
      .map(({ currentStatus }) => currentStatus.value),
  ).toEqual(['ANK', 'ANK', 'ANK', 'ANK', 'ADD']);
  // Without a checkpoint, all five stops are set, to 12:00 minus 5 minutes. The arrival time has
  // no effect until its setting is on.
  vm.setAllStatus('ANK', 'tra', null, null, false, null, arrival, noon);
  expect(timesOf()).toEqual(['11:55']);
  configure({ core: { groupage: { ...groupage, implicitArrivalTimeForArrivalStatusTime: true } } });
  // The arrival time wins over setting back and is taken as it is: 11:00, not 10:55.
  vm.setAllStatus('ANK', 'tra', null, null, false, null, arrival, noon);
  expect([timesOf(), noon.format('HH:mm')]).toEqual([['11:00'], '12:00']);
});
