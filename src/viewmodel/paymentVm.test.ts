// @vitest-environment jsdom
import { observable } from 'knockout';
import { expect, test } from 'vitest';
import { moment } from '../core/date';
import { Container } from '../core/dependencyInjection';
import { MdSettings } from '../masterData/mdSettings';
import { Payment } from '../model/data/payment';
import { startTour } from './groupage/testing/startTour';
import { PaymentVm } from './paymentVm';

/**
 * Later members override the defaults, so a test can change the type or the method; fields not
 * named here keep what `Payment` sets.
 */
const cash = (value: number, members: Partial<Payment> = {}) =>
  Object.assign(new Payment(), { recType: 'CASH_ON_DELIVERY', currency: 'EUR', value, ...members });

/** Opens the payments at the first stop of the day tour, where 10.10 and 20.20 have to be collected. */
async function openStop(jobPayment: Record<string, unknown> = {}) {
  const tour = await startTour({ settings: { jobPayment } });
  const groupage = tour.openModule();
  await groupage.getData('tra', 'T4711-1', ['pro', 'tra', 'job']);
  const mdSettings = Container.get(MdSettings);
  // The view model reads its settings in two ways: `settings()` for flags such as
  // `prefilledTotal`, and `getSettings(path)` for `editPayment` and the expressions. Both have to
  // come from the same `MdSettings`, or the two checks of `editPayment` could disagree.
  const vm = new PaymentVm({
    settings: observable(mdSettings.getSettings('jobPayment')),
    getSettings: (path) => mdSettings.getSettings(path),
  });
  // The array is built once, so `jobs[0]` in a test is the same object that `data.job()` yields,
  // and payments replaced there reach the view model.
  const jobs = [...groupage.data().job()].filter(({ target }) => target.hasPaymentData());
  return { vm, jobs, data: { job: () => jobs } };
}

/**
 * Needs an earlier `getPaymentFromJob`, because the saved amount comes from the rows and totals
 * which that call stores. Only the first consignment is written.
 */
const pay = ({ vm, jobs }: Awaited<ReturnType<typeof openStop>>) => {
  vm.savePaymentToJob(jobs[0]!, 'TOTAL', 'CASH', 'EUR', '', moment());
  return jobs[0]!.currentStatus.payment.map(({ recType, value }) => [recType, value]);
};

test('the driver has to enter the exact total of all consignments, which is then saved', async () => {
  const stop = await openStop({ editPayment: true });
  const { vm, data } = stop;
  // Nothing has been entered yet, so the totals of `currentStatus` are empty and the planned ones
  // are used instead: 10.1 + 20.2 = 30.3.
  vm.getPaymentFromJob('currentStatus', data);
  expect(vm.paymentCount).toEqual({ EUR: { value: 30.3, recType: 'CASH_ON_DELIVERY', method: '' } });
  const entered = vm.getEditPayment(1);
  if (!entered) throw new Error('no row to edit');
  const allowed = ['', '30', '30,30', '30.3', 30.3].map((value) => {
    entered.value(value);
    return vm.checkPaymentNext();
  });
  expect(allowed).toEqual([false, false, true, true, true]);
  entered.value('30,30');
  expect(pay(stop)).toEqual([['TOTAL', 30.3]]);
  expect(stop.jobs[0]!.changed).toBe(true);
  // With `editPayment`, this level counts only `TOTAL` payments. The first consignment alone has
  // one, so the sum stays 30.3 instead of growing by the planned amounts.
  vm.getPaymentForJobs('currentStatus', data);
  expect(vm.paymentCount.EUR).toMatchObject({ value: 30.3, recType: 'TOTAL' });
});

test.each<[how: string, settings: Record<string, unknown>, rows: string[]]>([
  ['with the first consignment that has it', { editPayment: true }, ['CUSTOMS_DUTY', 'CASH_ON_DELIVERY']],
  ['nowhere if each consignment saves its own', { generateSinglePositions: 'true' }, ['CUSTOMS_DUTY']],
])('cash that is not due for the first consignment is entered %s', async (_how, settings, rows) => {
  const { vm, jobs, data } = await openStop(settings);
  // Replaces the 10.1 of the first consignment. The total is then 5 + 20.2 = 25.2 in both cases,
  // even where the row of the second consignment is not added.
  jobs[0]!.target.payment = [cash(5, { recType: 'CUSTOMS_DUTY' })];
  vm.getPaymentFromJob('target', data);
  expect(vm.payment().map(([planned]) => planned.recType)).toEqual(rows);
  expect(vm.paymentCount.EUR?.value).toBe(25.2);
});

test('the settings can allow a smaller amount than the total', async () => {
  const { vm, data } = await openStop({
    editPayment: true,
    editOnlyExactValueAllowed: false,
    prefilledTotal: true,
  });
  vm.getPaymentFromJob('target', data);
  const entered = vm.getEditPayment(1);
  if (!entered) throw new Error('no row to edit');
  expect(entered.value()).toBe(30.3);
  // 0.5 is above zero, which is enough when the exact value is not required. An empty input fails
  // both that check and the comparison with 30.3.
  entered.value('0,50');
  expect(vm.checkPaymentNext()).toBe(true);
  entered.value('');
  expect(vm.checkPaymentNext()).toBe(false);
});

test('planned and entered payments share a row, each with its own amount', async () => {
  const { vm, jobs, data } = await openStop();
  jobs[0]!.target.payment = [cash(100)];
  // Rows are paired by `recType` alone, so the cheque of 80 joins the planned cash of 100, while
  // the customs duty gets a row of its own.
  jobs[0]!.currentStatus.payment = [cash(5, { recType: 'CUSTOMS_DUTY' }), cash(80, { method: 'CHEQUE' })];
  vm.getPaymentFromJob('target', data);
  const rows = vm
    .payment()
    .map((row) => row.map(({ recType, value, autoFilled }) => [recType, value(), autoFilled]));
  expect(rows).toEqual([
    [
      ['CASH_ON_DELIVERY', 100, false],
      ['CASH_ON_DELIVERY', 80, false],
    ],
    [
      ['CUSTOMS_DUTY', 5, true],
      ['CUSTOMS_DUTY', 5, false],
    ],
  ]);
  // The totals were read from `target`: 100 + 20.2. The entered 80 and 5 do not count.
  expect(vm.getEditPaymentValue(), 'with the other consignment').toBe(120.2);
  expect(vm.getPaymentByRecType('TOTAL')).toBe(false);
});

// With `editRecType` empty, saving still finds 30.3 through the currency passed to it, but
// `getEditPaymentValue` has no row to take a currency from and returns 0. Separate saving covers
// only the rows of the first consignment, hence 10.1.
test.each<[what: string, settings: Record<string, unknown>, saved: [string, number][]]>([
  ['the total', {}, [['TOTAL', 30.3]]],
  ['the total, even if no row can be edited', { editRecType: '[]' }, [['TOTAL', 30.3]]],
  ['each payment separately', { generateSinglePositions: 'true' }, [['CASH_ON_DELIVERY', 10.1]]],
  ['the total, if an expression fails', { generateSinglePositions: 'nobody.knows' }, [['TOTAL', 30.3]]],
])('a driver who only confirms saves %s', async (_what, settings, saved) => {
  const stop = await openStop(settings);
  stop.vm.getPaymentFromJob('target', stop.data);
  expect(stop.vm.checkPaymentNext()).toBe(true);
  const asked = stop.vm.getEditPaymentValue();
  expect(pay(stop)).toEqual(saved);
  expect(asked, 'a card terminal is asked for the same').toBe(settings.editRecType ? 0 : saved[0]![1]);
});
