/*
 * Checks the rules that are kept as texts in the default settings by evaluating them with
 * `evaluateExpression`. The object passed along supplies the names that a text uses, such as
 * `self`, `data` or `status`, so small stubs are enough in place of real views. The cases cover
 * the choice of a tour, unknown scans with the parameters of a status, and the confirmation of an
 * address.
 */
import { expect, test } from 'vitest';
import { dayTour } from '../../../backend/tours';
import { evaluateExpression } from '../../core/codeBinder';
import { moment } from '../../core/date';
import { AddressData } from '../../model/data/addressData';
import { makeTourTasks } from '../../model/data/testing/tourTasks';
import { defaultSettings } from '../defaultSettings';

test('of several tours, an open one is continued, but goods in stock come first', () => {
  const candidate = (checkpoint: string, isClosed = false) => {
    const set = makeTourTasks([dayTour]);
    // One of the three end times is enough for a tour to count as ended.
    if (isClosed) set.process()[0]!.target.processingInfo = { endTimeLoading: moment() };
    // `Object.assign` returns the same set, which lets `choose` find it by identity.
    return Object.assign(set, { checkpoint });
  };
  // Returns the position of the chosen set, or -1 if the rule yields undefined.
  const choose = (relevantCheckpoints: string[], ...data: object[]) =>
    data.indexOf(
      evaluateExpression(defaultSettings.onlineTransshipment.dataToProcess, {
        self: { callParams: { relevantCheckpoints } },
        data,
      }),
    );
  const [load, unload, hub, stock] = [
    'CARGO_CARRIER_LOAD_HUB',
    'GROUPAGE_SERVICE_UNLOAD',
    'CARGO_CARRIER_UNLOAD_HUB',
    'INVENTORY_HUB',
  ] as const;
  // Both tours are open, but the rule lists `GROUPAGE_SERVICE_UNLOAD` before the hub, so the order
  // of the data doesn't matter.
  expect(choose([unload], candidate(hub), candidate(unload))).toBe(1);
  expect(choose([load], candidate(load, true), candidate(load))).toBe(1);
  // If all tours have ended, the first candidate is taken.
  expect(choose([load], candidate(load, true), candidate(load, true))).toBe(0);
  // Stock is returned before the rule looks for open tours.
  expect(choose([load, stock], candidate(load), candidate(stock))).toBe(1);
  expect(choose([load])).toBe(-1);
  // For loading, only `CARGO_CARRIER_LOAD_HUB` is a candidate.
  expect(choose([load], candidate('GROUPAGE_SERVICE_LOAD'))).toBe(-1);
});

test('an unknown scan is only registered while goods are unloaded', () => {
  const { actionForUnknownData, CROSS_DOCKING_HUB } = defaultSettings.onlineTransshipment;
  const act = (prepareRegistrationObj?: object) =>
    evaluateExpression(actionForUnknownData, {
      self: { callParams: { relevantCheckpoints: ['CARGO_CARRIER_UNLOAD_HUB'] }, prepareRegistrationObj },
    });
  expect([act(), act({ checkpoint: 'GROUPAGE_SERVICE_UNLOAD' }), act({ checkpoint: 'NEUTRAL' })]).toEqual([
    'showMessage',
    'register',
    'showMessage',
  ]);
  // `status` is a name of its own in the expression, next to `self`.
  const parametersOf = (status: string, no: string) =>
    evaluateExpression(CROSS_DOCKING_HUB.callParamsForProcessStatus, {
      self: { viewUserInputLoadingUnit: () => no },
      status,
    });
  expect(parametersOf('EOP', 'WB 1')).toEqual({ loadingUnit: { no: 'WB 1', type: 'SWAP_BODY' } });
  // The first case fails because of the empty input, the second because `URG` isn't among the
  // listed statuses.
  expect([parametersOf('EOP', ''), parametersOf('URG', 'WB 1')]).toEqual([undefined, undefined]);
});

test('an address is confirmed by its own number or by the general one, and without a stop only by the latter', () => {
  const set = makeTourTasks([dayTour]);
  // `data` can be replaced to test a set without stops.
  const isValid = (id: string, data = set) =>
    evaluateExpression(defaultSettings.arrival.addressIdValidRules, {
      self: { addressId: () => id, settings: () => defaultSettings.arrival, groupage: { data: () => data } },
    });
  expect([isValid('99999999'), isValid('1'), isValid('')]).toEqual([true, false, false]);
  const address = new AddressData();
  address.remark1 = '1';
  // From here on the stop has its own number. The first expectation has to run before this, as it
  // relies on `1` being refused.
  set.transaction()[0]!.target.address.masterData = { address };
  expect([isValid('1'), isValid('2')]).toEqual([true, false]);
  // Without tasks there is no address to compare with, so `1` is refused again.
  expect([isValid('1', makeTourTasks([])), isValid('99999999', makeTourTasks([]))]).toEqual([false, true]);
});
