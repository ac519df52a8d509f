/*
 * Checks how the lists of the back-end become a `GroupageSet`, and which service a setting
 * selects. The record classes and mapping rules are registered first, since all tests share one
 * `GroupageWs` that maps with them. Each answer passes through the removal of nulls, the mapping
 * and the final steps of the set before a test looks at the result.
 */
import { expect, test } from 'vitest';
import { hostTours } from '../../../backend/hostTours';
import { dayTour, makeDepot } from '../../../backend/tours';
import { Container } from '../../core/dependencyInjection';
import { ObjectFactory } from '../../core/objectFactory';
import { WebServiceMapper } from '../../core/objectMapper';
import { recordClasses } from '../data/recordClasses';
import { api } from './api';
import { GroupageWs } from './groupageWs';
import { mappings } from './mapping';

Container.get(ObjectFactory).initialize([recordClasses]);
Container.get(WebServiceMapper).initialize([mappings]);
const groupageWs = Container.get(GroupageWs);

test('a tour is read with its stops, consignments and packages, which have the ids of the back-end', () => {
  const set = groupageWs.mapGroupageData(hostTours([dayTour], new Date()));
  const [tour] = set.pro();
  expect([tour!.tra(), tour!.job(), tour!.uni()].map(({ length }) => length)).toEqual([5, 12, 60]);
  expect(tour!.tra().map((stop) => stop.getId())).toEqual(dayTour.stops.map(({ id }) => id));
  // `toBe` compares identity: the way up from a package must end at the very stop object that the
  // tour holds, not at an equal copy.
  expect(set.getIdMap().uni['T4711-1-2-3']!.job()[0]!.tra()[0]).toBe(tour!.tra()[0]);
  expect(set.traMatchCon()).toHaveLength(5);
  expect(set.isChanged()).toBe(false);
  // Without an answer, `fill` returns before its first step, so the set stays empty.
  expect(groupageWs.mapGroupageData().getItemCount()).toBe(0);
});

test('the page can do other work while the data of a depot are read', async () => {
  let others = 0;
  const count = () => {
    others += 1;
    // Each run schedules the next one, so the counter rises only when the event loop gets its
    // turn. Promises that resolve at once would not let it run.
    next = setImmediate(count);
  };
  let next = setImmediate(count);
  const set = await groupageWs.readGroupageData(hostTours(makeDepot(1000), new Date()));
  clearImmediate(next);
  expect(others).toBeGreaterThan(3);
  expect(set.uni()).toHaveLength(1000);
  expect(set.uni()[999]!.pro()[0]!.getId()).toBe('T5002');
});

test('an answer in the short form can be read, and tasks can keep their ids within the answer', () => {
  const task = {
    ...{ MappingId: 'M1', TaskId: 'T1', AddInfoHost: { RefIdLabel: 'L1' } },
    Status: { Value: 'ACP', AddInfoHost: { RefIdLabel: 'other' } },
  };
  const answer = { JobElementList: [task], UnitElementList: null };
  const set = groupageWs.mapGroupageData(answer, { notExtended: true, keepMappingId: true });
  // `extend` replaces the whole `Status` by the task's own `AddInfoHost`, so the label is L1 and
  // the value ACP is dropped. The key M1 still works because `keepMappingId` skips the change of
  // ids.
  expect(set.getIdMap().job.M1).toMatchObject({
    target: { refIdLabel: 'L1' },
    currentStatus: { value: '' },
  });
});

test('a tour is read even if its lists contain null', () => {
  const AddInfoHost: object = {
    AppointmentList: [null, { Item: { AppointmentPeriodElement: [null] } }],
    CustomReferenceList: [null],
    Addressee: { GeoFence: { GeoCoordinateList: [null] } },
  };
  const set = groupageWs.mapGroupageData({ JobElementList: [{ Status: { AddInfoHost } }] });
  // Two appointments become one, and its period list `[null]` becomes `[]`.
  expect(set.job()[0]!.target).toMatchObject({ appointmentList: [{ period: [] }], customerRefList: [] });
});

const { OrderData, OrderManagementProcessing, GroupageServiceDirectHost, GroupageServiceProcessing } = api;

// The expected services are those for processing, for orders and for the general case, in this
// order. In the second row the flag defaults to false, so order management is refused and each
// method uses its own fallback.
test.each([
  ['OrderManagementProcessing', true, Array(3).fill(OrderManagementProcessing)],
  ['OrderManagementProcessing', undefined, [GroupageServiceProcessing, OrderData, OrderData]],
  ['DirectHostInterface', true, [GroupageServiceDirectHost, OrderData, GroupageServiceDirectHost]],
  ['ProcessingInterface', false, [GroupageServiceProcessing, OrderData, GroupageServiceProcessing]],
  [undefined, true, [GroupageServiceProcessing, OrderData, OrderData]],
])('the interface "%s" (%s) selects the services', (name, allowsOrderManagement, expected) => {
  expect([
    groupageWs.getProcessingServiceInterface(name, allowsOrderManagement!),
    groupageWs.getOrderServiceInterface(name, allowsOrderManagement),
    groupageWs.getServiceInterface(name, allowsOrderManagement!),
  ]).toEqual(expected);
});
