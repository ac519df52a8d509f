/*
 * Runs the real rules on small hand-written elements and checks the tasks that come out. The
 * factory and the mapper are set up once for all tests, while each test fills its own GroupageSet,
 * so no tasks are carried from one test to the next. Most tests go through mapTask, which demands
 * that its elements end up as exactly one task; the test of relations fills its set directly, as
 * it needs two. The expectations use toMatchObject, so they ignore extra members of objects, but
 * the length of a list has to fit.
 */
import { afterAll, expect, test } from 'vitest';
import { moment } from '../../../core/date';
import { Container } from '../../../core/dependencyInjection';
import { ObjectFactory } from '../../../core/objectFactory';
import { WebServiceMapper } from '../../../core/objectMapper';
import { GroupageSet } from '../../data/groupage/groupageSet';
import type { Task } from '../../data/groupage/taskTypes';
import { recordClasses } from '../../data/recordClasses';
import { mappings } from '../mapping';

// The rules name their classes as texts, such as Process, so the record classes are registered
// before anything is mapped.
Container.get(ObjectFactory).initialize([recordClasses]);
const mapper = Container.get(WebServiceMapper);
mapper.initialize([mappings]);
// The test of summer time expects the offsets of Berlin, and its input texts have no offset, so
// the result must not depend on the zone of the computer.
moment.tz.setDefault('Europe/Berlin');
afterAll(() => {
  // Without an argument, this removes the default zone again.
  moment.tz.setDefault();
});

/**
 * Reads the elements with one rule into one new set, in the given order. Several elements are
 * allowed only if they describe the same task, since the set has to hold a single task at the end.
 */
function mapTask(rule: string, ...elements: object[]): Task {
  const set = new GroupageSet();
  for (const element of elements) mapper.map(element, set, rule);
  const tasks: Task[] = [];
  set.forEachItem((task) => tasks.push(task));
  // Fails if elements that should have been merged became separate tasks, or if nothing was added.
  expect(tasks).toHaveLength(1);
  return tasks[0]!;
}

const TIME = '2024-05-17T08:30:00.000Z';
const time = moment(TIME);
const levels = ['process', 'transaction', 'job', 'unit'];

// Checks the part that taskRule gives to each level, so the same element has to work with all four
// rules.
test.each(levels)('a %s is read with its plan and its last status', (rule) => {
  // Status.StatusAddInfo describes the status and Status.AddInfoHost the plan. Both have
  // KeyValuePairs, with the different keys a and b, so that a mix-up would show. FlagList is null
  // to check that a conversion is not applied to null, and Zone occurs in two spellings to check
  // which entry wins.
  const task = mapTask(rule, {
    ...{ MappingId: 'M1', TaskId: 'T1', RefId: 'R1', TaskGroupId: 'G1', LayerState: 2, State: 5 },
    CreatedBy: { System: 'DISPATCH', DateTime: TIME },
    Status: {
      Value: 'ACP',
      DateTime: TIME,
      ReasonCodeList: [{ Code: 'C' }],
      StatusAddInfo: { Origin: { DeviceId: '7' }, KeyValuePairs: [{ Key: 'a', Int: 1 }] },
      AddInfoHost: {
        RefIdLabel: 'L1',
        FlagList: null,
        KeyValuePairs: [{ Key: 'b', Int: 2 }],
        Anonymous: {
          AnonymousSchemaElementList: [
            { Key: 'Zone', Value: { no: 1 } },
            { Value: { no: 2 } },
            { Key: 'ZONE', Value: { no: 3 } },
          ],
        },
      },
    },
  });
  // The pairs of the plan are expected twice, as target.keyValuePairs and as
  // currentStatus.taskKeyValuePairs, but those of the status only in currentStatus. The origin
  // goes to both places. ADD is not in the element: it comes from the statics of the rule. A null
  // FlagList leaves an empty list, and the last spelling of Zone supplies the value of ZONE.
  expect(task).toMatchObject({
    ...{ _id: 'M1', taskRefId: 'T1', hostTaskRefId: 'T1', refId: 'R1', layerState: 2, serverState: 5 },
    changed: false,
    currentStatus: {
      value: 'ACP',
      origin: { deviceId: '7' },
      keyValuePairs: { a: { type: 'int', value: 1 } },
      taskKeyValuePairs: { b: { type: 'int', value: 2 } },
    },
    target: {
      ...{ value: 'ADD', refIdLabel: 'L1', createdBy: 'DISPATCH', flagList: [], reasonCode: [{ code: 'C' }] },
      origin: { deviceId: '7' },
      keyValuePairs: { b: { type: 'int', value: 2 } },
      anonymous: { ZONE: { no: 3 } },
    },
  });
  expect(task.currentStatus.datetime.isSame(time)).toBe(true);
  // The status has to refer to this very object, not to an equal one.
  expect(task.currentStatus.task).toBe(task);
});

/**
 * Compares instants, so that a moment matches within a larger expected object whatever its zone or
 * internal form is.
 */
const atThatTime = expect.toSatisfy((value) => time.isSame(value));

// Each row has a rule, a plan and the expected part of the task. PositionNr reaches the task
// itself only for a process; a transaction keeps null there. The other rows cover defaults and
// clean-up: the number 2 becomes the text 2, priority 07 becomes 7, a repeated address is dropped,
// and so is a reference without CustomReference, whereas an empty appointment stays in the list
// with null values. A dispatcher that was not sent is still expected as a record, with valid set
// to false.
test.each([
  ['process', { PositionNr: 3 }, { positionNo: 3, target: { positionNo: 3 } }],
  ['transaction', { PositionNr: 3 }, { positionNo: null, target: { positionNo: 3 } }],
  [
    'process',
    {
      EstimatedStartOfTour: { DateTime: TIME, Location: { Name1: 'N' }, Type: 'T' },
      LoadingUnitElementList: [{ No: 'WB', Position: 2 }],
    },
    {
      target: {
        estimatedStartOfTour: { dateTime: atThatTime, location: { name1: 'N' }, type: 'T' },
        loadingUnitList: [{ no: 'WB', type: '', subType: '', position: '2', fillingLevel: '' }],
      },
    },
  ],
  [
    'transaction',
    {
      Priority: '07',
      LastEmailList: ['a@b', 'c@d', 'a@b'],
      LastSigner: [{ Name: 'Ada' }],
      EtaData: { EstimatedArrival: { ArrivalTime: TIME, Distance: 12 } },
      Navigation: { Provider: 'P' },
    },
    {
      etaData: { eta: atThatTime, distance: 12 },
      target: {
        ...{ priority: 7, lastEmailList: ['a@b', 'c@d'], lastSignerList: ['Ada'] },
        navigationAddInfo: { provider: 'P', routeReference: '' },
      },
    },
  ],
  [
    'job',
    {
      AppointmentList: [
        { Item: { DateTime: TIME, RecType: 'FIX' } },
        { Checkpoint: 'C', Item: { AppointmentPeriodElement: [{ DateTime1: TIME }] } },
        {},
      ],
      CustomReferenceList: [{ RecType: 'A' }, { RecType: 'B', CustomReference: '1' }],
      ReceiptModeList: [
        { SignatureRequired: 'YES', SignerRequired: 'NO' },
        { SignatureRequired: 'OPTIONAL' },
      ],
      SatisfactionRating: { QuestionList: [{ Code: 'Q' }] },
      Addressee: { Name1: 'N' },
    },
    {
      target: {
        appointmentList: [
          { checkpoint: '', category: null, recType: 'FIX', text: null, dateTime: atThatTime },
          {
            ...{ checkpoint: 'C', category: null, recType: 'PERIOD' },
            period: [{ dateTime1: atThatTime, dateTime2: null, text: null }],
          },
          { checkpoint: '', category: null, recType: null, text: null, dateTime: null },
        ],
        customerRefList: [{ scan: false, recType: 'B', customerRefId: '1' }],
        receiptModeList: [
          { checkpoint: '', signatureRequired: 'mandatory', signerRequired: 'none' },
          { checkpoint: '', signatureRequired: 'optional', signerRequired: 'none' },
        ],
        satisfactionRating: [{ code: 'Q' }],
        addressee: { name1: 'N', valid: true },
        dispatcher: { valid: false },
      },
    },
  ],
  [
    'unit',
    {
      PackageInformation: { No: 'EP', Name: 'Pallet' },
      PositionInfoId: 'P',
      ItemList: [{ No: '1' }],
      RoutingInfoList: [{ RecType: 'A' }],
    },
    {
      currentStatus: { positionInfoId: 'P' },
      target: {
        ...{ packageInfoNo: 'EP', positionInfoId: 'P', packing: { no: 'EP', name: 'Pallet' } },
        itemList: [{ name: '', articleNo: '1', group: '', quantity: 0 }],
        routingInfoList: [{ recType: 'A', value: '' }],
      },
    },
  ],
])('the plan of a %s is read: %j', (rule, AddInfoHost, expected) => {
  expect(mapTask(rule, { TaskId: 'T1', Status: { AddInfoHost } })).toMatchObject(expected);
});

test('a stop without an estimated arrival does not get the present time', () => {
  // Calling moment with undefined gives the present time, so converting the missing ArrivalTime
  // without a check would invent an arrival.
  const EtaData = { EstimatedArrival: { ArrivalTimeMin: null, RecType: 'NONE' } };
  const stop = mapTask('transaction', { TaskId: 'T1', Status: { AddInfoHost: { EtaData } } });
  expect(stop).toMatchObject({ etaData: { arrivalType: 'NONE' } });
  // The cast is needed because etaData is not a member of the general Task type.
  expect((stop as { etaData?: object }).etaData).not.toHaveProperty('eta');
});

test('a date keeps its time of day, even if summer time begins on that day', () => {
  // In Berlin, clocks went from 02:00 to 03:00 on 31 March 2024. Adding 14:30:15 as elapsed time
  // to that midnight would give 15:30:15, so entry A shows whether the time of day is set instead.
  // The day within Time has to be ignored. Entry B has no Time and keeps the one in its Date.
  const DateList = [
    { RecType: 'A', Date: '2024-03-31T00:00:00', Time: '2024-01-01T14:30:15' },
    { RecType: 'B', Date: '2024-03-04T08:00:00' },
    { RecType: 'C', Time: '2024-01-01T14:30:15' },
  ];
  const { target } = mapTask('transaction', { TaskId: 'T1', Status: { AddInfoHost: { DateList } } });
  const { dateList } = target as unknown as { dateList: { recType: string; datetime?: moment.Moment }[] };
  // Entry C has a time but no day, so it stays in the list without a datetime.
  expect(dateList.map(({ recType, datetime }) => [recType, datetime?.format()])).toEqual([
    ['A', '2024-03-31T14:30:15+02:00'],
    ['B', '2024-03-04T08:00:00+01:00'],
    ['C', undefined],
  ]);
});

// The last column is the order of reading. In the first row, NEW replaces OLD, which moves to the
// history, and SAME follows it there because it is not later than NEW. In the second row NEW comes
// first, so SAME and OLD both go straight to the history, in the order in which they were read.
test.each([
  ['NEW', ['OLD', 'SAME'], ['OLD', 'NEW', 'SAME']],
  ['NEW', ['SAME', 'OLD'], ['NEW', 'SAME', 'OLD']],
])(
  'if there are several statuses of one task, %s is the current one, and %j are its history',
  (current, history, values) => {
    // NEW and SAME have equal times on purpose: in a tie, the status that was read first stays
    // current.
    const times: Record<string, string> = { OLD: '2024-05-17T08:00:00Z', NEW: TIME, SAME: TIME };
    const task = mapTask(
      'unit',
      ...values.map((Value) => ({ MappingId: 1, Status: { Value, DateTime: times[Value] } })),
    );
    expect(task.currentStatus.value).toBe(current);
    expect(task.status.map(({ value }) => value)).toEqual(history);
    // In the first row, the current status was created with a second task object that is then
    // dropped, so its reference must have been moved to the task in the set.
    expect(task.currentStatus.task).toBe(task);
    // Reading data from the back-end must not look like a change by the driver.
    expect(task.changed).toBe(false);
  },
);

test('a status without a time gets the time at which it is read', () => {
  // Without a MappingId, the TaskId serves as the id, which is why the second reading finds the
  // first.
  const element = { TaskId: 'T1', Status: { DateTime: null } };
  const { currentStatus, status } = mapTask('job', element, element);
  expect(currentStatus.datetime.isSame(moment(), 'day')).toBe(true);
  // Whichever of the two statuses is current, the other one is in the history, so the length does
  // not depend on the clock.
  expect(status).toHaveLength(1);
});

test('a relation connects tasks of neighbouring levels, and is ignored if it has only one task', () => {
  const set = new GroupageSet();
  const end = (Level: string, MappingId: number) => ({ Level, MappingId });
  // The tasks have to be in the set before the relations that refer to them by id.
  for (const [rule, MappingId] of [
    ['process', 1],
    ['transaction', 2],
  ] as const)
    mapper.map({ MappingId }, set, rule);
  // The first two relations connect the same pair, one of them with an unknown level for the
  // child, and must leave a single relation between them. The last two lack one end and must have
  // no effect.
  for (const relation of [
    { Parent: end('PROCESS', 1), Child: end('?', 2) },
    { Parent: end('PROCESS', 1), Child: end('TRANSACTION', 2) },
    { Parent: end('PROCESS', 1) },
    { Child: end('TRANSACTION', 2) },
  ])
    mapper.map(relation, set, 'mapping');
  expect(set.relProTra).toHaveLength(1);
  expect(set.pro()[0]!.tra()[0]).toBe(set.tra()[0]);
  // Returns a function, because toThrow has to make the call itself to catch the error.
  const relate = (parent: string, child: string) => () =>
    mapper.map({ Parent: end(parent, 1), Child: end(child, 2) }, set, 'mapping');
  // One unknown level is accepted above, but not two.
  expect(relate('?', '?')).toThrow('No child or parent level given');
  expect(relate('PROCESS', 'UNIT')).toThrow('Illegal parent and child level combination');
});
