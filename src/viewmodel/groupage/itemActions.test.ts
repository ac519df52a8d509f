// @vitest-environment jsdom
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { AdditionalText } from '../../model/data/additionalText';
import { taskLevels } from '../../model/data/taskLevel';
import type { GroupageVm } from '../groupageVm';
import { faults } from '../testing/faults';
import { startTour } from './testing/startTour';

const DELIVERY = 'GROUPAGE_SERVICE_DELIVERY';

let tour: Awaited<ReturnType<typeof startTour>>;
let vm: GroupageVm;
beforeAll(async () => {
  tour = await startTour({
    settings: {
      core: {
        groupage: {
          changeData: {
            ticket: { rule: 'item.target.ticketId = ticketId + 1', addParamNames: ['ticketId'] },
          },
        },
      },
      masterData: {
        masterChamber: [
          { checkpoint: [DELIVERY], chamberTypes: [{ id: 'COLD', stylesheet: 'cold' }, { id: 'DRY' }] },
        ],
      },
    },
  });
});
beforeEach(async () => {
  vm = tour.openModule();
  await vm.getData('tra', [], taskLevels);
  const flags = (captureChamber: string) => ({ flags: { captureChamber } });
  vm.mdStatus.setData({
    [DELIVERY]: {
      JOB: {
        followUpRules: [
          { rule: 'done == items', status: ['C01'] },
          { rule: 'movement > 0', status: ['C02', 'C03'] },
        ],
      },
      UNIT: {
        status: {
          ADD: {},
          OK: {
            base: { followUpGroup: 'done' },
            server: { flags: { movement: true } },
            ...flags('mandatory'),
          },
          ANY: flags('optional'),
          NONE: flags('no'),
        },
      },
    },
  });
});

test('the step after a tap or a scan depends on the status of the entry and on the settings', () => {
  const unit = vm.data().uni()[0]!;
  const actions = (level: string, settings?: object) => [
    vm.getActionForItemClick(level, settings as never),
    vm.getActionForItemScan(level, settings as never),
  ];
  vm.setActiveEntry(unit);
  unit.currentStatus.orderState = 1060;
  expect(actions('uni')).toEqual(['viewUnitStatusMenu', 'setStatus']);
  unit.currentStatus.orderState = 1061;
  expect(actions('uni')).toEqual(['viewUnitMenu', 'viewUnitMenu']);
  const settings = {
    actionForClickUnitWithStatus: "item.checkpoint && 'menu'",
    actionForSecondUnitScan: 'no(',
  };
  expect(actions('uni', settings)).toEqual(['menu', 'viewUnitMenu']);
  expect(faults().filter((text) => /^Syntax\S/.test(text!))).toHaveLength(1);
  expect(actions('tra')).toEqual(['viewUnitMenu', 'viewUnitMenu']);
});

test('a consignment offers the statuses that its packages allow', () => {
  const job = vm.data().job()[0]!;
  const [first, ...others] = job.unit();
  first!.currentStatus.value = 'OK';
  vm.setActiveEntry(job);
  expect(vm.getActionForItemClick('job')).toBe('viewJobStatusMenu');
  expect(vm.activeDataStatusRules()).toEqual(['C02', 'C03']);
  for (const unit of others) unit.currentStatus.value = 'OK';
  expect(vm.getStatusRules('job', 'uni', job, 1)).toBe(false);
  expect(vm.activeDataStatusRules()).toEqual([]);
  expect(vm.getStatusRules('job', 'uni', job, 0)).toBe(true);
});

test('a status is refused for a wrong chamber, or if packages must not be combined', () => {
  const unit = vm.data().uni()[0]!;
  const check = (value: string, chamber: string, compression?: string, chamberRule?: string) => {
    const vm = tour.openModule(
      {},
      {
        checkKeyboardInput: (input) => ({
          ...{ dataType: '', filtered: input, ruleType: '' },
          valid: input !== '',
          output: { type: input },
        }),
      },
    );
    return vm.checkAllowSetStatus(
      unit!,
      value,
      DELIVERY,
      'uni',
      true,
      chamber,
      [],
      compression,
      chamberRule,
      'M1',
    );
  };
  expect(check('OK', '')).toBe('invalidChamberId');
  expect(check('ANY', '')).toBe(true);
  expect(check('OK', 'COLD', '', "result.output.type === 'COLD' && 'wrongChamber'")).toBe('wrongChamber');
  expect(check('OK', 'DRY', "masterRefIdLabel !== 'M1'", 'broken(')).toBe('invalidCompression');
  expect(check('OK', 'DRY', '0')).toBe(true);
  expect(check('NONE', '', 'false')).toBe(true);
});

test('a package is marked by its chamber, the chamber of its consignment, or the services that it needs', () => {
  const [unit] = vm.data().uni();
  const [job] = unit!.job();
  const sign = () => vm.getChamberSignForList(unit!, DELIVERY);
  job!.target.additionalTextList = [{ text: 'COLD' }, { text: 'DRY' }].map((text) =>
    Object.assign(new AdditionalText(), text, { recType: 'ADDITIONAL_SERVICE_CODE' }),
  );
  unit!.currentStatus.chamberType = 'DRY';
  expect(sign()).toBe('cold');
  job!.target.additionalTextList = [];
  expect(sign()).toBe('');
  job!.currentStatus.chamberType = 'COLD';
  expect(sign()).toBe('cold');
  expect(vm.getChamberSignForList(vm.data().tra()[0]!, DELIVERY)).toBe('');
});

test('a rule of the settings changes each of the tasks', () => {
  const [first, ...others] = vm.data().job();
  vm.changeDataByRule('ticket', others, 'T');
  vm.changeDataByRule('ticket', first!, 'U');
  vm.changeDataByRule('none', first!);
  expect([first, ...others].map((job) => job!.target.ticketId).join()).toBe(
    `U1${',T1'.repeat(others.length)}`,
  );
});

test('a stop is incomplete while only some of its consignments or packages are finished', () => {
  const [job, other] = vm.data().tra()[0]!.job();
  const units = job!.unit();
  expect(vm.checkProcessedTransactionsComplete()).toBe(true);
  units[0]!.currentStatus.orderState = 1090;
  expect(vm.checkProcessedTransactionsComplete()).toBe(false);
  for (const unit of units) unit.currentStatus.orderState = 1100;
  expect(vm.checkProcessedTransactionsComplete()).toBe(true);
  other!.currentStatus.orderState = 1090;
  expect(vm.checkProcessedTransactionsComplete()).toBe(false);
});
