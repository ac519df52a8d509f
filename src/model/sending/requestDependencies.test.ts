/*
 * Checks which requests have to wait when an earlier one could not be sent, and which may overtake
 * it. A table of sample tasks, built once while the module loads, is paired with a table of the
 * names expected to wait behind each. The parametrised test records one sample as unsent in a new
 * `UnsentRequests` and then asks `isNeededBy` about the whole table, the stuck request included.
 * The last test repeats this for a single pair with a lookup that knows a back-end id.
 */
import { expect, test } from 'vitest';
import { moment } from '../../core/date';
import { ComObject } from '../data/comObject';
import { CoupleState } from '../data/coupleState';
import { makeSet } from '../data/groupage/testing/makeSet';
import { Message } from '../data/message';
import { MessageSet } from '../data/messageSet';
import { Registration } from '../data/registrationRecord';
import { toRow } from '../webservice/task/storedTask';
import type { Task } from '../webservice/task/wsqTask';
import { ActivateDeviceTask } from '../webservice/task/wsqTaskActivateDevice';
import { AddAndSetGroupageServiceStatusTask } from '../webservice/task/wsqTaskAddAndSetGroupageServiceStatus';
import { AddGroupageServiceTask } from '../webservice/task/wsqTaskAddGroupageService';
import { AddTextMessageTask } from '../webservice/task/wsqTaskAddTextMessage';
import { CloseProcessingTask } from '../webservice/task/wsqTaskCloseProcessing';
import { DeleteGroupageDataTask } from '../webservice/task/wsqTaskDeleteGroupageData';
import { DeleteMessengerDataTask } from '../webservice/task/wsqTaskDeleteMessengerData';
import { OpenProcessingTask } from '../webservice/task/wsqTaskOpenProcessing';
import { SetCoupleStateTask } from '../webservice/task/wsqTaskSetCoupleState';
import { SetGroupageServiceStatusTask } from '../webservice/task/wsqTaskSetGroupageServiceStatus';
import { SetTextMessageStatusOrSynchronizationTask } from '../webservice/task/wsqTaskSetTextMessageStatusOrSynchronization';
import { SetVehicleCheckResultTask } from '../webservice/task/wsqTaskSetVehicleCheckResult';
import { UnRegisterToDeviceTask } from '../webservice/task/wsqTaskUnRegisterToDevice';
import { createProcessing } from '../webservice/testing/createProcessing';
import { createWebService, make } from '../webservice/testing/requestTools';
import { UnsentRequests } from './requestDependencies';

// This runs at module level because the tasks in `requests` are created while the module loads,
// before a test hook would run.
createWebService();
const registration = make(Registration, { deviceId: '4711' });
const addressee = new ComObject({ branch: '12' });
const tour = makeSet(['T1-S1', 'T1-S2', 'S1-J1', 'S2-J2']);

/**
 * The ids are what counts here: a request about M1 and M2 provides and needs the names `message
 * M1` and `message M2`, and two requests are tied together when they share one.
 */
function messages(...ids: string[]): MessageSet {
  const set = new MessageSet();
  for (const messageId of ids) set.addMessage(make(Message, { messageId }));
  return set;
}
/**
 * The names that tie reports together come from the task ids, not from the status value or the
 * options. A report on S2 and S1 therefore waits behind a report on either stop.
 */
const report = (options: object | null, ...ids: string[]) => {
  const statuses = Object.fromEntries(ids.map((id) => [id, { value: 'C50' }]));
  return SetGroupageServiceStatusTask.create([createProcessing(tour, statuses)], options, registration);
};
/**
 * Adds tasks and reports a status in one request. It can hold up whatever uses ids of tours, as a
 * new consignment does, and it also waits for earlier reports on the stop `id`.
 */
const addWith = (id: string) =>
  AddAndSetGroupageServiceStatusTask.create(
    [createProcessing(tour, { [id]: { value: 'C50' } }, ['J2'])],
    addressee,
    'Ada',
    moment(),
    null,
    registration,
  );

/**
 * `satisfies` checks the values but keeps the literal keys, from which `Name` is derived. A
 * request that is added here then needs an entry in `waiting`, or type checking fails.
 */
const requests = {
  check: new SetVehicleCheckResultTask({ params: { Reqdata: {} } }),
  logOff: UnRegisterToDeviceTask.create(moment(), 'U1', '4711'),
  coupling: SetCoupleStateTask.create([make(CoupleState, { action: 'ADD' })]),
  'message 1': AddTextMessageTask.create(messages('M1')),
  '1 is read': SetTextMessageStatusOrSynchronizationTask.create(messages('M1'), registration),
  '2 and 3 are read': SetTextMessageStatusOrSynchronizationTask.create(messages('M2', 'M3'), registration),
  'forget message 1': DeleteMessengerDataTask.create(['M1']),
  'forget messages': DeleteMessengerDataTask.create(),
  'new consignment': AddGroupageServiceTask.create(
    [createProcessing(tour, {}, ['J1'])],
    addressee,
    'Ada',
    moment(),
  ),
  'status of stop 1': report(null, 'S1'),
  'to a partner, of stop 1': report({ interface: 'DirectHostInterface', directHostId: 'X' }, 'S2', 'S1'),
  'status of stop 2': report(null, 'S2'),
  'new, and stop 1': addWith('S1'),
  open: OpenProcessingTask.create(registration, [addressee], tour.pro()),
  activate: ActivateDeviceTask.create(),
  close: CloseProcessingTask.create(tour.pro()),
  'forget stop 1': DeleteGroupageDataTask.create({ tra: ['S1'] }),
  'forget tours': DeleteGroupageDataTask.create(),
} satisfies Record<string, Task>;
type Name = keyof typeof requests;

/**
 * These need both the tours and their ids, so they wait behind any tour request that provides
 * either.
 */
const work: Name[] = ['open', 'close'];
/**
 * These need the tours but not their ids, so they do not wait for one another. 'forget stop 1'
 * provides nothing, and 'forget tours' provides only the ids.
 */
const forgetting: Name[] = ['forget stop 1', 'forget tours'];
const ofStop1: Name[] = ['status of stop 1', 'to a partner, of stop 1', 'new, and stop 1'];
/**
 * The full list applies behind requests that provide the tours as well as their ids, such as
 * 'open'.
 */
const allOfTours: Name[] = [
  'new consignment',
  ...ofStop1,
  'status of stop 2',
  ...work,
  'activate',
  ...forgetting,
];

/** For each request, the names of those that wait if it cannot be sent. All others are sent before it. */
const waiting: { [name in Name]: Name[] } = {
  check: [],
  logOff: ['logOff', 'coupling'],
  coupling: ['logOff', 'coupling'],
  'message 1': ['message 1', '1 is read', 'forget message 1', 'forget messages'],
  '1 is read': ['message 1', '1 is read', 'forget message 1', 'forget messages'],
  '2 and 3 are read': ['2 and 3 are read', 'forget message 1', 'forget messages'],
  'forget message 1': [],
  'forget messages': ['message 1', '1 is read', '2 and 3 are read'],
  'new consignment': allOfTours,
  'status of stop 1': [...ofStop1, ...work, ...forgetting],
  'to a partner, of stop 1': [...ofStop1, 'status of stop 2', ...work, ...forgetting],
  'status of stop 2': ['to a partner, of stop 1', 'status of stop 2', ...work, ...forgetting],
  'new, and stop 1': allOfTours,
  open: allOfTours,
  activate: [...work, ...forgetting],
  close: allOfTours,
  'forget stop 1': [],
  'forget tours': allOfTours.filter((name) => !forgetting.includes(name)),
};

test.each(Object.keys(requests) as Name[])('only requests that depend on it wait behind: %s', (stuck) => {
  // The lookup finds no back-end ids, so S1 and S2 remain different tasks.
  const unsent = new UnsentRequests(() => undefined);
  // Besides the type and the parameters, `add` uses only `dbId` of this row. The other fields just
  // complete the type.
  unsent.add({ ...toRow(requests[stuck]), dbId: 1, text: '', sendTries: 0, uniqueRequestId: '' }, 'reason');
  const names = Object.keys(requests) as Name[];
  const found = names.filter((name) => unsent.isNeededBy(toRow(requests[name])));
  // Order does not matter, so both sides are sorted. The expected list is copied first, because
  // `sort` works in place and `allOfTours` is shared by several entries.
  expect(found.sort()).toEqual([...waiting[stuck]].sort());
});

test('a stop that was made on the device is recognised by the id that the back-end gave it', () => {
  // With this lookup, the report on S1 provides `task S2`, which is what the report on S2 needs.
  // Without it the second report would not wait, as the entry for 'status of stop 1' in `waiting`
  // shows.
  const unsent = new UnsentRequests((name) => (name === 'taskRefId.S1' ? 'S2' : undefined));
  const row = { dbId: 1, text: '', sendTries: 0, uniqueRequestId: '' };
  unsent.add({ ...toRow(requests['status of stop 1']), ...row }, 'reason');
  expect(unsent.isNeededBy(toRow(requests['status of stop 2']))).toBe(true);
});
