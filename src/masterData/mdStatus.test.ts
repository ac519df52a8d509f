/*
 * Checks how configured statuses and those from the back-end are merged, and how follow-up rules
 * choose a stop's status from the package counts. Before each test, `configuration` is put in
 * effect as temporary settings and a new MdStatus reads it; tests add `foreign` where they need
 * it. The settings and the `notify` spy are shared, so the recorded calls are cleared each time to
 * keep the counts of reported errors separate.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { evaluateExpression } from '../core/codeBinder';
import { Container } from '../core/dependencyInjection';
import { ErrorHandler } from '../core/errorHandler';
import { Reporting } from '../device/reporting';
import { MdSettings } from './mdSettings';
import { MdStatus } from './mdStatus';

const settings = Container.get(MdSettings);
/**
 * The first rule is incomplete and cannot be compiled. The second uses names that are no follow-up
 * groups, so both have to count as 0. That leaves the third, which applies when OK and LOST
 * together equal items.
 */
const configuration = {
  LOAD: {
    TRANSACTION: {
      status: { ANK: { text: 'Arrived', base: { orderState: '1010' } } },
      followUpRules: [
        { rule: 'items >', status: ['NEVER'] },
        { rule: 'name > 0 || UNUSED > 0', status: ['STRANGE'] },
        { rule: 'OK + LOST == items // all', status: ['FIN', 'PART'], def: 'FIN' },
      ],
    },
    UNIT: {
      status: {
        1: { base: { orderState: -1, followUpGroup: 'OK' }, inheritance: { JOB: 'a', PUN: 'b' } },
        7: { base: { orderState: 'none', followUpGroup: 'LOST' } },
      },
    },
  },
};
/**
 * Status 1 also exists in `configuration` and is replaced, while 5 is new. HOST occurs only here,
 * so its level has no follow-up rules.
 */
const foreign = {
  LOAD: {
    TRANSACTION: { status: { X: {} } },
    UNIT: {
      status: {
        5: { text: `Hall'; alert(1)`, flags: { image: { acquire: 'mandatory', rule: 'damage' } } },
        1: { text: 'Fine', buttonCaption: 'Yes', base: { orderState: 0, followUpGroup: 'LOST' } },
      },
      default: { 1: {} },
    },
  },
  HOST: { JOB: { status: { 1: null } } },
};

const notify = vi.spyOn(Container.get(ErrorHandler), 'notifyError').mockImplementation(() => undefined);
let statuses: MdStatus;

beforeEach(async () => {
  notify.mockClear();
  const directHost = { LOAD: { directHostInterfaceImageRule: 'host' } };
  settings.setTemporarySettings({ masterData: { status: configuration }, processingProcess: directHost });
  statuses = new MdStatus();
  await statuses.initialize();
});

test('statuses have all members, even if the configuration leaves some out', () => {
  const before = JSON.stringify(configuration);
  expect(statuses.getStatus('LOAD', 'tra', 'ANK')).toEqual({
    ...statuses.getEmptyStatusProps(),
    text: 'Arrived',
    base: { orderState: 1010, followUpGroup: '' },
  });
  expect(statuses.getStatus('LOAD', 'UNIT', '1')).toBe(statuses.getStatus('LOAD', 'uni', '1'));
  // -1 counts as no order state and 'none' does not parse as a number, so both give null.
  const orderStates = ['1', '7'].map((value) => statuses.getStatus('LOAD', 'uni', value)?.base.orderState);
  expect(orderStates).toEqual([null, null]);
  expect(statuses.getInheritance('LOAD', 'uni', '1')).toEqual({ job: 'a', PUN: 'b' });
  expect(statuses.getStatus('LOAD', 'uni', 'constructor')).toBeNull();
  expect(JSON.stringify(configuration)).toBe(before);
});

test('statuses from the back-end replace configured statuses, but not the follow-up rules', () => {
  statuses.addStatus(foreign);
  // Order state 0 is falsy and becomes `OrderState.FINISHED`, here 1090. The group becomes OK
  // although the back-end sent LOST.
  expect(statuses.getStatus('LOAD', 'uni', '1')).toMatchObject({
    text: 'Fine',
    base: { orderState: 1090, followUpGroup: 'OK' },
    isForeignStatus: true,
  });
  expect(statuses.getStatus('LOAD', 'uni', '5')?.flags.image).toEqual({ acquire: 'mandatory', rule: 'host' });
  expect(statuses.getDefaultScanStatus('LOAD', 'UNIT')).toBe('1');
  expect(statuses.getDefaultScanStatus('LOAD', 'TRANSACTION')).toBeNull();
  expect(statuses.getStatusGroupRule('LOAD', 'tra', { items: 0 })?.def).toBe('FIN');

  // These settings have no `processingProcess`, so the rebuilt table finds no rule 'host' and
  // status 5 keeps 'damage'.
  settings.setTemporarySettings({ masterData: { status: null } });
  expect(statuses.getStatus('LOAD', 'uni', '7'), 'no statuses at all would be useless').not.toBeNull();
  expect(statuses.getStatus('LOAD', 'uni', '5')?.flags.image).toMatchObject({ rule: 'damage' });
});

test('a stop gets its status from the packages, even if one of the rules is invalid', () => {
  // With this global, a rule that read `name` from outside the counter would be true and return
  // STRANGE.
  vi.stubGlobal('name', 1);
  const report = vi.spyOn(Container.get(Reporting), 'report');
  const counter = statuses.getEmptyStatusCounter('uni');
  expect({ ...counter }).toEqual({ items: 0, actual: 0, target: 0, movement: 0, OK: 0, LOST: 0 });
  counter.items = 3;
  counter.OK += 2;
  const unused: string = 'constructor';
  counter[unused]++;
  expect(counter[unused]).toBe(1);
  // OK 2 + LOST 0 is not 3, so no rule applies. One more LOST makes 2 + 1 equal to items.
  expect(statuses.getStatusGroupRule('LOAD', 'tra', counter)).toBeNull();
  counter.LOST++;
  const rule = { status: ['FIN', 'PART'], def: 'FIN' };
  expect(statuses.getStatusGroupRule('LOAD', 'tra', counter)).toEqual(rule);
  expect(statuses.getStatusGroupRule('LOAD', 'tra', { items: 1, LOST: 1 })).toEqual(rule);
  // Three lookups report the invalid rule once, because its condition is cached by the rule
  // object.
  expect(notify).toHaveBeenCalledOnce();
  expect(report).not.toHaveBeenCalled();

  statuses.addStatus(foreign);
  expect(statuses.getStatusGroupRule('HOST', 'job', counter)).toBeNull();
  expect(report.mock.lastCall?.[4]).toMatch(/^followUpRules Error: /);
  vi.unstubAllGlobals();
});

test('statuses from the back-end have buttons that set them, and their texts cannot run as code', () => {
  expect(statuses.getDynamicStatusButtons('LOAD', 'UNIT')).toEqual({ entries: [] });
  statuses.addStatus(foreign);
  const { entries } = statuses.getDynamicStatusButtons('LOAD', 'UNIT', true);
  // Integer-like keys are iterated in ascending order, so 1 comes before 5. Status 5 has no button
  // caption and shows its text.
  expect(entries.map(({ caption }) => evaluateExpression(caption))).toEqual(['Yes', `Hall'; alert(1)`]);
  expect(JSON.parse(evaluateExpression(entries[0].attr)['data-mox-params'])).toEqual({
    result: 'setAllUnitStatus',
    resultAddInfo: { status: '1' },
  });
});
