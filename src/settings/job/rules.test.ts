/*
 * Evaluates rules that the default settings hold as text, using small hand-made objects for the
 * names that the rules read, such as self and $root. The tests share one set of tasks made from
 * dayTour and change its first job and first stop in place. What one test sets is therefore still
 * there in the next, so a new test should set the values that it relies on.
 */
import { observable } from 'knockout';
import { expect, test, vi } from 'vitest';
import { dayTour } from '../../../backend/tours';
import { evaluateExpression } from '../../core/codeBinder';
import { formatPayment } from '../../core/numbers';
import { AdditionalText } from '../../model/data/additionalText';
import { ReasonCode } from '../../model/data/reasonCode';
import type { Job } from '../../model/data/task/job';
import { makeTourTasks } from '../../model/data/testing/tourTasks';
import { isLoadingCheckpoint } from '../../model/utils/groupage';
import { defaultSettings } from '../defaultSettings';

const data = makeTourTasks([dayTour]);
/**
 * The cast to a tuple gives job a type without undefined. The tests need a tour with at least one
 * job.
 */
const [job] = data.job() as unknown as [Job];
/**
 * data is a function because the rules call it. isLoadingCheckpoint is the model's own function,
 * so the name of the checkpoint decides who pays.
 */
const groupage = { data: () => data, isLoadingCheckpoint };

// COLD alone fits the chamber of type COLD; only together with FROZEN does it give 'wrongChamber'.
test.each([
  [[], undefined],
  [['COLD'], undefined],
  [['COLD', 'FROZEN'], 'wrongChamber'],
])('the rule for a cold chamber and the service codes %j returns %s', (codes, expected) => {
  // An empty object is enough to count as a chamber that was found. The cast also admits
  // undefined, which the end of the test returns.
  const chambers = vi.fn(() => ({}) as object | undefined);
  const self = { groupage: { mdChamber: { getChamberByType: chambers } } };
  const rule = defaultSettings.jobSetStatus.GROUPAGE_SERVICE_PICKUP.validateChamberRule;
  const check = (task: object) =>
    evaluateExpression(rule, {
      self,
      data: task,
      checkpoint: 'GROUPAGE_SERVICE_PICKUP',
      result: { output: { type: 'COLD' } },
    });
  // Index 0 is falsy, so 'OTHER' becomes a NOTE and the codes after it become service codes. The
  // rule therefore has to cope with a text of another type in every case.
  job.target.additionalTextList = ['OTHER', ...codes].map((text, index) =>
    Object.assign(new AdditionalText(), { text, recType: index ? 'ADDITIONAL_SERVICE_CODE' : 'NOTE' }),
  );
  // A unit gets the same result as its job, while a stop gets undefined even for the codes that
  // fail.
  expect([check(job), check(job.unit()[0]!), check(job.transaction()[0]!)]).toEqual([
    expected,
    expected,
    undefined,
  ]);
  // Without a matching chamber the rule returns undefined, even for COLD with FROZEN.
  chambers.mockReturnValue(undefined);
  expect(check(job)).toBeUndefined();
});

test('a field first shows the number that was entered, or else the planned one', () => {
  const rules = defaultSettings.jobDataEdit.SERVICE;
  // Supplies the three names that the rules read: the current status, the planned data and the
  // item itself.
  const read = (rule: string) =>
    evaluateExpression(rule, { current: job.currentStatus, target: job.target, item: job });
  job.target.weight = 7.5;
  // An entered 0 counts as nothing entered, so the planned 7.5 is expected.
  job.currentStatus.weight = 0;
  expect([
    read(rules.weightPrefilledValue),
    read(rules.volumePrefilledValue),
    read(rules.postcodePrefilledValue),
  ]).toEqual([7.5, job.target.volume || 0, null]);
  // Now the entered 8 wins over the planned 7.5.
  job.currentStatus.weight = 8;
  expect(read(rules.weightPrefilledValue)).toBe(8);
  expect([read(rules.unitCounterInitial), read(rules.unitCounterEnabled)]).toEqual(['target', true]);
  // The negative flag makes the unit counter start at '0' instead of the planned number, and
  // disables it.
  job.currentStatus.master = { server: { flags: { negative: true } } };
  expect([read(rules.unitCounterInitial), read(rules.unitCounterEnabled)]).toEqual(['0', false]);
});

const row = (value: number | string) => {
  // Both cells are the same object, so the planned and the entered payment have equal values here.
  // They hold observables because the rules read them by calling them.
  const cell = { currency: observable('EUR'), value: observable(value) };
  return [cell, cell];
};

test('the driver has to discuss a payment that is too low', () => {
  const { conditionCallConsultationList, conditionInitTotalPreset, conditionInitTotalEdit } =
    defaultSettings.jobPayment;
  // With the default of 0 for entered, the starting number falls back to totalPreset.
  const page = (edited: string, method = 'CASH', entered: number | string = 0) => ({
    totalEdit: () => edited,
    totalPreset: () => '80,50',
    selectedPaymentMethod: () => method,
    payment: {
      // The rules call this in two ways: with an index for one cell, and without one for the whole
      // row.
      getEditPayment: (cell?: number) => (cell === undefined ? row(entered) : row(entered)[cell]),
      paymentCount: { EUR: { value: 80.5 } },
      formatPayment,
    },
  });
  const isDiscussed = (...page_: Parameters<typeof page>) =>
    evaluateExpression(conditionCallConsultationList, { self: page(...page_) });
  // Only 80,40 is below 80,50. Both '1.080,50' and '1 080.50' are read as 1080.5, whichever
  // separators they use.
  expect(['80,40', '80,50', '1.080,50', '1 080.50'].map((edited) => isDiscussed(edited))).toEqual([
    ...[true, false, false, false],
  ]);
  expect(isDiscussed('50', 'AGREEMENT')).toBe(false);
  // This sum comes from paymentCount and not from totalPreset, hence the point instead of the
  // comma.
  expect(evaluateExpression(conditionInitTotalPreset, { self: page('') })).toBe('80.5');
  expect(evaluateExpression(conditionInitTotalEdit, { self: page('') })).toBe('80,50');
  expect(evaluateExpression(conditionInitTotalEdit, { self: page('', 'CASH', 12) })).toBe('12');
  expect(evaluateExpression(conditionInitTotalEdit, { self: page('', 'CASH', '12,50') })).toBe('12,50');
});

test('a payment by card contains the payer, and succeeds if the terminal has a transaction', () => {
  const { requestObject, requestSuccsess, receiptNoFromResponse } = defaultSettings.jobPayment.ePayment;
  // The cells hold 10.1 but getEditPaymentValue returns 30.3, so the expected amount shows which
  // of them the request uses.
  const self = {
    groupage,
    registration: { driverId: () => '7' },
    payment: { getEditPayment: () => row(10.1), getEditPaymentValue: () => 30.3 },
  };
  const request = () => evaluateExpression(requestObject, { self });
  job.target.customerRefList = [
    { recType: 'CUSTOMNO', customerRefId: 'C', scan: false },
    { recType: 'CONSIGNEE_SHIPMENTNO', customerRefId: 'S', scan: false },
  ];
  Object.assign(job.target.addressee, { id: '1', name1: 'Receiver' });
  Object.assign(job.target.dispatcher, { id: '', name1: 'Sender' });
  job.checkpoint = 'GROUPAGE_SERVICE_DELIVERY';
  expect(request().data).toMatchObject({
    amount: 30.3,
    currency: 'EUR',
    variableSymbol: 'S',
    orderCodeId: '',
    customerAddress: { name: 'Receiver' },
  });
  // At a pickup the dispatcher pays, so the request stays null until the dispatcher has an id,
  // although the addressee has one.
  job.checkpoint = 'GROUPAGE_SERVICE_PICKUP';
  expect(request()).toBeNull();
  job.target.dispatcher.id = '2';
  expect(request().data).toMatchObject({ variableSymbol: 'C', customerAddress: { name: 'Sender' } });

  const read = (response: object | undefined) =>
    [requestSuccsess, receiptNoFromResponse].map((rule) => evaluateExpression(rule, { response }));
  const transactionData = { terminalTransactionId: '42' };
  expect(read({ data: { success: true, transactionData } })).toEqual([true, '42']);
  // Success without a transaction id does not count as paid.
  expect(read({ data: { success: true } })).toEqual([false, null]);
  expect(read(undefined)).toEqual([false, null]);
});

test('a call contains the ids of the stops', () => {
  const [entry] = defaultSettings.jobPayment.paymentConsultationList.entries;
  const $root = { groupage };
  // Parsing the result proves that the pieces of text around the ids join into valid JSON.
  const parameters = evaluateExpression(entry!.attr, { $root })['data-mox-params'];
  expect(JSON.parse(parameters).resultAddInfo).toMatchObject({
    contactType: 'fieldSale',
    dataIds: data.transaction().getIds(),
  });
});

test('the reason of a stop determines how long the driver waits', () => {
  const { setDurationTime, reminderWorkflow } = defaultSettings.driverPause;
  // self has no statusLevel here, so the rule looks at the stops and not at the tour.
  const minutes = (code?: string) => {
    data.transaction()[0]!.currentStatus.reasonCode = code ? [Object.assign(new ReasonCode(), { code })] : [];
    return evaluateExpression(setDurationTime, { self: { groupage } });
  };
  // WET is a reason for damage without an entry in the minutes table, so it gives 0, just like no
  // reason at all.
  expect([minutes('TWO'), minutes('45'), minutes('WET'), minutes()]).toEqual([120, 45, 0, 0]);
  const call = (driverPauseObj?: object) =>
    reminderWorkflow.map(({ workflow }) =>
      evaluateExpression(workflow, { self: { callParams: { driverPauseObj } } }),
    );
  expect(call({ statusLevel: 'pro', alertBoxChecked: true })).toEqual([
    'processSetStatusAndState',
    'driverPause',
  ]);
  // Without a pause object, both conditions take their other branch and nothing fails.
  expect(call()).toEqual(['transactionSetStatus', '']);
});

test('the code of a tour contains its data for the next driver', () => {
  const self = {
    groupage: { activeData: () => data.process()[0] },
    localDataSetForProcess: () => data,
    getLabel: (target: { getLabel(): string }) => target.getLabel(),
    // Missing values count as 0, as a single undefined would turn the whole sum into NaN.
    add: (list: Job[], value: (job: Job) => number) =>
      list.reduce((sum, item) => sum + (value(item) || 0), 0),
    hasAuthorityTransportNoSent: () => false,
    hasAdr: true,
  };
  // The code has to count one transaction for each stop of the tour, and all of its jobs.
  expect(evaluateExpression(defaultSettings.crossoverTraffic.mappingQRBarcode, { self })).toMatchObject({
    refIdLabel: dayTour.no,
    transactionCount: dayTour.stops.length,
    jobCount: data.job().length,
    hasAdr: true,
  });
});
