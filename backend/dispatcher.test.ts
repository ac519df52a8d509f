/*
 * Calls the handlers in operations directly and checks which tours, stops, consignments and
 * packages they return. Each test builds its own state through createBackend, then reads the
 * answers as list lengths or task ids. The order of calls matters where a device has already
 * answered: the plan changes after that, and the next request shows only what is new for it.
 * Requests and direct calls to the dispatcher meet in the device id U1.
 */
import { expect, test } from 'vitest';
import type { HostTask, HostTours } from './hostTours';
import { operations } from './operations';
import { Services } from './services';
import { customers, dayTour, makeDepot, type PlannedTour } from './tours';

const TOURS = 'OrderData/json/GetGroupageServiceForDevice';
const LABELS = 'GroupageServiceProcessing/json/GetGroupageServiceByRefIdLabels';

function createBackend(tours: PlannedTour[]) {
  const { state } = new Services(operations, () => undefined, true);
  // The setter adds a plan instead of replacing the first one, so the dispatcher's initial plan
  // stays part of allTours.
  state.dispatcher.tours = tours;
  const ask = async (operation: string, Reqdata: object) => {
    const RequestBasisData = { Device: { No: '1', UniqueNo: 'U1' } };
    const parameters = { RequestBasisData, Reqdata };
    const { Response } = (await operations[operation]({ operation, parameters, headers: {} }, state)) as {
      Response: { GroupageService: HostTours } & Record<string, HostTask[]>;
    };
    return Response;
  };
  // Counts tours, stops, consignments, packages and relations, in this order, because
  // Object.values follows the order in which the lists were created.
  const count = async (operation: string, Reqdata: object) => {
    const { GroupageService } = await ask(operation, Reqdata);
    return Object.values(GroupageService).map(({ length }) => length);
  };
  return { ...state, ask, count };
}

test('a device gets the tours of its branch and tour number, or all tours if it has none', async () => {
  // The day tour has 5 stops, 12 consignments and 60 packages. The depot adds one tour with 10,
  // 100 and 500. Each task below a tour has one relation to its parent, hence 15 + 112 + 560 =
  // 687.
  const { count, devices } = createBackend([dayTour, ...makeDepot(500)]);
  expect(await count(TOURS, { DeviceId: '1' })).toEqual([2, 15, 112, 560, 687]);
  devices.register({ Device: { No: '1', UniqueNo: 'U1' }, ComObj: { Branch: '12', Tour: '4711' } });
  expect(await count(TOURS, { DeviceId: '1' })).toEqual([1, 5, 12, 60, 77]);
  expect(
    await count('OrderData/json/GetGroupageServiceForComObjByState', { ComObj: { Branch: '7' } }),
  ).toEqual([0, 0, 0, 0, 0]);
});

test('a search returns everything above the found task, and everything below the requested level', async () => {
  const { count } = createBackend([dayTour]);
  const asked = { Level: 'UNIT', RefIdLabels: ['47110102003'] };
  // One package with its consignment, stop and tour needs 3 relations. With JOB the search climbs
  // one level before it goes down again, so all 4 packages of the consignment are returned: 1 + 1
  // + 4 = 6 relations. With PROCESS it climbs to the tour and returns all of it.
  expect(await count(LABELS, { ...asked, CompleteLevel: 'UNIT' })).toEqual([1, 1, 1, 1, 3]);
  expect(await count(LABELS, { ...asked, CompleteLevel: 'JOB' })).toEqual([1, 1, 1, 4, 6]);
  expect(await count(LABELS, { ...asked, CompleteLevel: 'PROCESS' })).toEqual([1, 5, 12, 60, 77]);
  const onlyDone = { Bitmask: 4, Value: 4 };
  // Tasks are created with State 1, so bit 4 is not set in any of them.
  expect(await count(LABELS, { ...asked, CompleteLevel: 'JOB', State: onlyDone })).toEqual([0, 0, 0, 0, 0]);
  await expect(count(LABELS, { ...asked, Level: 'uni' })).rejects.toThrow('There is no level uni');
});

// Tours have the checkpoint NEUTRAL and pass every checkpoint filter, which keeps the tour above
// the one pickup stop. The last row is empty because the consignment itself is a pickup: without a
// match, nothing leads up to the tour either.
test.each([
  ['PROCESS', 'RT4711', undefined, [1, 5, 12, 60, 77]],
  ['PROCESS', 'RT4711', 'GROUPAGE_SERVICE_PICKUP', [1, 1, 2, 7, 10]],
  ['JOB', 'RT4711-5-1', 'GROUPAGE_SERVICE_PICKUP', [1, 1, 1, 1, 3]],
  ['JOB', 'RT4711-5-1', 'GROUPAGE_SERVICE_DELIVERY', [0, 0, 0, 0, 0]],
])('a search for %s %s with the checkpoint %s finds %j', async (Level, RefId, Checkpoint, counts) => {
  const operation = 'GroupageServiceProcessing/json/GetGroupageServiceByRefId';
  expect(await createBackend([dayTour]).count(operation, { Level, RefId, Checkpoint })).toEqual(counts);
});

test('stops can be moved to another tour and back, and the device is notified of both', async () => {
  const { ask, count, devices, dispatcher } = createBackend([dayTour]);
  devices.register({ Device: { No: '1', UniqueNo: 'U1' }, ComObj: { Branch: '12', Tour: '4711' } });
  // The device must know the stop before it is moved. Otherwise the stop would not count as gone
  // and would not be listed as rerouted.
  for (const id of ['T4711', 'T4711-2']) dispatcher.answersOf('U1').add(id, 'MAD');
  const GroupageService = {
    ProcessElementList: [{ ComObj: { Branch: '12', Tour: '4712' } }],
    TransactionElementList: [{ TaskId: 'T4711-2' }],
  };
  // The answer holds the destination tour with the moved stop, its 3 consignments and 14 packages:
  // 1 + 3 + 14 = 18 relations.
  expect(await count('OrderData/json/RerouteGroupageService', { GroupageService })).toEqual([
    1, 1, 3, 14, 18,
  ]);
  // The stop has left this device's tour but is still in the plan, so it is reported as rerouted
  // and not as deleted.
  const { GroupageServiceReroute } = (await ask(TOURS, {})) as unknown as Record<string, HostTours>;
  expect(GroupageServiceReroute!.TransactionElementList.map(({ TaskId }) => TaskId)).toEqual(['T4711-2']);
  // Confirms that the stop is gone. After this the device no longer counts as having it, so it can
  // be sent as new when it returns.
  dispatcher.answersOf('U1').add('T4711-2', 'MDL');

  const pickup = { SourceProcessRefId: 'RT4712', DestinationProcessRefIdLabel: '4711' };
  expect(await ask('OrderData/json/RerouteUnassignedPickup', pickup)).toEqual({
    DestinationProcessTaskId: 'T4711',
  });
  // A tour that loses its last stop stays in the plan.
  expect(dispatcher.tours.map(({ stops }) => stops.length)).toEqual([5, 0]);
  const { GroupageService: news } = (await ask(TOURS, {})) as unknown as Record<string, HostTours>;
  // Bit 8 marks tasks that the device already has, so this keeps only those that are sent as new.
  const sent = news!.TransactionElementList.filter(({ State }) => !(State & 8));
  expect(sent.map(({ TaskId }) => TaskId)).toContain('T4711-2');
});

test('a consignment at two stops is sent once, with relations to both', async () => {
  const [first, second] = dayTour.stops;
  const tour = { ...dayTour, stops: [first, { ...second, consignments: first.consignments }] };
  // The 3 consignments and 18 packages are listed once, but each stop repeats the relations below
  // it: 2 for the stops, 2 * 3 for the consignments and 2 * 18 for the packages.
  expect(await createBackend([tour]).count(TOURS, {})).toEqual([1, 2, 3, 18, 2 + 6 + 36]);
});

test('a tour is planned for the requested day, or for today', async () => {
  const { ask } = createBackend([dayTour]);
  const planned = async (day: object) => {
    const { GroupageService } = await ask(TOURS, day);
    const [{ Status }] = GroupageService.TransactionElementList;
    const { PlanningDate, StopAddress, EtaData } = Status.AddInfoHost;
    expect(StopAddress.Name1).toBe(customers[0].name);
    return [PlanningDate, EtaData.EstimatedArrival.ArrivalTime].map((time) => new Date(time));
  };
  const today = new Date().setHours(0, 0, 0, 0);
  expect(await planned({})).toEqual([new Date(today), new Date(new Date(today).setHours(7, 30))]);
  // The day is read as local midnight, so the expected dates are built from local parts, too.
  expect(await planned({ PlanningDate: '2030-01-02' })).toEqual([
    new Date(2030, 0, 2),
    new Date(2030, 0, 2, 7, 30),
  ]);
});

test('a device gets new, changed and deleted tasks until it has answered', async () => {
  const { ask, dispatcher } = createBackend([dayTour]);
  const lists = ['GroupageService', 'GroupageServiceDelete', 'GroupageServiceStatusSync'];
  /** Returns the ids of the news. Tasks that the device already has are in brackets. */
  const update = async () => {
    const answer = (await ask(TOURS, { DeviceId: '1' })) as unknown as Record<string, HostTours>;
    return lists.map((list) => {
      const { ProcessElementList, TransactionElementList, JobElementList, UnitElementList } = answer[list]!;
      return [ProcessElementList, TransactionElementList, JobElementList, UnitElementList]
        .flat()
        .map(({ TaskId, State }) => (State & 8 ? `(${TaskId})` : TaskId))
        .join(' ');
    });
  };
  const device = dispatcher.answersOf('U1');
  const [all] = await update();
  for (const id of all!.split(' ')) device.add(id, 'MAD');
  expect(await update()).toEqual(['', '', '']);

  dispatcher.change({ renew: 'T4711-4', remove: 'T4711-5-1-1' });
  dispatcher.report('T4711-1-1', 'C50');
  // The tour is in brackets because it is only repeated as the parent of the renewed stop. The
  // consignments of that stop keep their ids and are not sent again. A status comes without the
  // tasks above it.
  const changed = ['(T4711) T4711-4@2', 'T4711-5-1-1', 'T4711-1-1'];
  expect(await update()).toEqual(changed);
  // Each kind of news is settled by its own answer: the new version, the deletion and the status.
  device.add('T4711-4@2', 'MNA');
  device.add('T4711-5-1-1', 'MDL');
  device.add('T4711-1-1', 'MSYN');
  expect(await update()).toEqual(['', '', '']);
  expect(() => dispatcher.change({ remove: 'T1' })).toThrow('There is no task T1');

  // A task can be renewed several times by its first id.
  dispatcher.change({ renew: 'T4711-4' });
  expect(await update()).toEqual(['(T4711) T4711-4@3', '', '']);
  dispatcher.change({ remove: 'T4711-4' });
  // The id of a removed stop is not used again.
  dispatcher.change({ addPickup: 'T4711' });
  dispatcher.change({ remove: 'T4711-6' });
  // The next id is T4711-7, as change also passes on the earlier plans, one of which still
  // contains T4711-6.
  dispatcher.change({ addPickup: 'T4711' });
  const ids = dispatcher.tours.flatMap(({ stops }) => stops.map(({ id }) => id));
  expect(ids).toEqual(['T4711-1', 'T4711-2', 'T4711-3', 'T4711-5', 'T4711-7']);
});

test('tours of two branches with the same number are different tours', () => {
  const { dispatcher } = createBackend([dayTour]);
  const [first, second, third] = dayTour.stops.map(({ id }) => id);
  const ids = [
    dispatcher.reroute([first!], { Branch: '7', Tour: '1' }),
    dispatcher.reroute([second!], { Branch: '8', Tour: '1' }),
    dispatcher.reroute([third!], { Branch: '8', Tour: '1' }),
  ];
  const stopsOf = (id: string) =>
    dispatcher.tours.find((tour) => tour.id === id)!.stops.map((stop) => stop.id);
  // The stops are looked up after all three moves, so the second and third ids both lead to the
  // one tour of branch 8.
  expect(ids.map(stopsOf)).toEqual([[first], [second, third], [second, third]]);
});
