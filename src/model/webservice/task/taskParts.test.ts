/*
 * Checks what the queue does when the back-end refuses a merged request: it divides the request,
 * gives up the refused part and still delivers the others once and in order. Most tests store
 * reports through `storeTried`, run the queue against a test back-end, and compare the statuses
 * that arrived with the failed calls and the rows that still wait. The consignment J1 exists only
 * on the device, so a plain report about it is refused and serves as the bad part. Other tests
 * cover answers that leave open whether a request was processed; such a request must stay whole,
 * because its parts would not have its request id.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Backend } from '../../../../backend/backend';
import type { Operation } from '../../../../backend/operation';
import { operations } from '../../../../backend/operations';
import { Refusal } from '../../../../backend/refusal';
import { dayTour } from '../../../../backend/tours';
import { createSqlitePlugin } from '../../../../platform/testing/sqlite';
import { moment } from '../../../core/date';
import { Container } from '../../../core/dependencyInjection';
import { Router } from '../../../core/router';
import type { SQLitePlugin } from '../../../device/sqlite/plugin';
import { ComObject } from '../../data/comObject';
import type { GroupageSet } from '../../data/groupage/groupageSet';
import { makeSet } from '../../data/groupage/testing/makeSet';
import { Registration } from '../../data/registrationRecord';
import { Relation } from '../../data/task/relation';
import { makeTourTasks } from '../../data/testing/tourTasks';
import { KillableRun } from '../../repository/testing/killableRun';
import { setFull } from '../../sending/testing/setFull';
import { WebServiceClient } from '../client';
import type { ProcessingOptions } from '../processingOptions';
import { createProcessing } from '../testing/createProcessing';
import { createWebService, make } from '../testing/requestTools';
import { sendFromNode } from '../testing/sendFromNode';
import { startQueue } from '../testing/startQueue';
import { startTestBackend } from '../testing/startTestBackend';
import type { Task } from './wsqTask';
import { AddAndSetGroupageServiceStatusTask } from './wsqTaskAddAndSetGroupageServiceStatus';
import { SetGroupageServiceStatusTask } from './wsqTaskSetGroupageServiceStatus';

createWebService();
const registration = make(Registration, { deviceId: '4711' });
const addressee = new ComObject({ branch: '12' });

let backend: Backend;
beforeEach(async () => {
  // A new back-end for each test starts with no reported statuses and no prepared answers.
  backend = await startTestBackend();
});
/**
 * Reads `backend` at the time of the call, so it also works in tests that replace the back-end. A
 * status is shown as, for example, 'T4711-1 C50', in the order of arrival.
 */
const reported = () => backend.state.reports.statuses.map(({ id, value }) => `${id} ${value}`);

/** Returns the tour of the day. The driver has added two consignments to its first stop, each with a package. */
function makeDay(): GroupageSet {
  const set = makeSet(['J1-U1', 'J2-U2'], makeTourTasks([dayTour]));
  // The relation ties the consignment to the first stop. The back-end knows neither J1 nor J2
  // until a task adds them.
  for (const id of ['J1', 'J2']) set.addRelTraJob(new Relation('T4711-1', id));
  return set;
}

/**
 * Puts all ids into one task: `reportVia(null, set, 'T4711-1', 'J1')` makes a single report with
 * the status C50 for both. Separate calls make separate tasks, which the queue may merge.
 */
const reportVia = (options: ProcessingOptions | null, set: GroupageSet, ...ids: string[]) => {
  const statuses = Object.fromEntries(ids.map((id) => [id, { value: 'C50' }]));
  return SetGroupageServiceStatusTask.create([createProcessing(set, statuses)], options, registration);
};
const report = (set: GroupageSet, ...ids: string[]) => reportVia(null, set, ...ids);

/** Stores the tasks as if they had been refused three times, so that they are given up after the next refusal. */
async function storeTried(tasks: readonly Task[], plugin?: SQLitePlugin) {
  const run = await startQueue(plugin);
  // Only the kind and the parameters are stored, directly in the repository. Without a request id
  // the rows count as untried for `mergeRows`, so they can still be merged, although the next line
  // sets their number of tries to 3.
  for (const { type, parameters } of tasks) await run.repository.saveWebserviceTask(type, parameters);
  for (const { dbId } of await run.waiting()) await run.repository.saveSendTriesToWebserviceTask(dbId, 3);
  return run;
}

test('only the refused report of a merged request is given up, and the others keep their order', async () => {
  const day = makeDay();
  const ids = ['T4711-1', 'T4711-1-1', 'T4711-1-2', 'T4711-2', 'T4711-2-1'];
  // Ten reports, two rounds over the five ids. The one at index 7 belongs to 'T4711-1-2' in the
  // second round and has three statuses, with J1 between two good ones. So the queue must also
  // divide a single stored report, not just separate merged ones.
  const tasks = [...ids, ...ids].flatMap((id, index) =>
    index === 7 ? [report(day, 'T4711-1', 'J1', id)] : [report(day, id)],
  );
  const { queue, model, waiting } = await storeTried(tasks);
  await queue.run();
  // Of the 12 statuses, 11 arrive. The second 'T4711-1' of the second round comes from the report
  // at index 7, which lost only J1; 'T4711-1-2' follows it as the first of `ids.slice(2)`.
  expect(reported()).toEqual(
    [...ids, 'T4711-1', 'T4711-1-1', 'T4711-1', ...ids.slice(2)].map((id) => `${id} C50`),
  );
  expect(await waiting()).toEqual([]);
  const [[, , { Reqdata }]] = model.failedCalls as [[string, string, { Reqdata: object }]];
  expect(model.failedCalls).toHaveLength(1);
  // The failed call contains J1 alone, because `toMatchObject` also compares the length of arrays.
  // Statuses that were delivered must not appear as failed.
  expect(Reqdata).toMatchObject([{ GroupageService: { JobElementList: [{ TaskId: 'J1' }] } }]);
});

test('a consignment that the back-end refuses to add does not block other consignments or later reports', async () => {
  // Both operations that can add tasks are replaced, so J1 is refused however the queue divides
  // the request.
  const refusing = ['AddGroupageService', 'AddAndSetGroupageServiceStatus'].map((method) => {
    const name = `OrderData/json/${method}`;
    const refuse: Operation = (request, state) => {
      // Matches only while J1 has no id from the back-end, and relies on `MappingId` standing
      // directly before `TaskId` in the JSON. Other requests go on to the regular operation.
      if (/"MappingId":"J1","TaskId":null/.test(JSON.stringify(request.parameters)))
        throw new Refusal('Full');
      return operations[name]!(request, state);
    };
    return [name, refuse];
  });
  backend = await startTestBackend(Object.fromEntries(refusing));
  const day = makeDay();
  const statuses = { 'T4711-1': { value: 'ATCL' }, J1: { value: 'C50' }, J2: { value: 'C50' } };
  const work = createProcessing(day, statuses, ['J1', 'J2', 'U1', 'U2']);
  const task = AddAndSetGroupageServiceStatusTask.create(
    [work],
    addressee,
    'Ada',
    moment(),
    null,
    registration,
  );
  const { queue, model, waiting } = await storeTried([task]);
  await queue.run();
  // U1 is missing as well, since it is the package of J1 and cannot be added without it. J2 and U2
  // are not affected.
  expect(backend.state.reports.added.map(({ id }) => id)).toEqual(['ADDED-J2', 'ADDED-U2']);
  expect(reported()).toEqual(['T4711-1 ATCL', 'ADDED-J2 C50']);

  // Counted before the later reports, so that the check below sees only the requests that these
  // cause.
  const requests = backend.requests.length;
  await queue.enqueue(report(day, 'T4711-1-1', 'J1', 'U1'));
  await queue.enqueue(report(day, 'U1'));
  await queue.run();
  expect(reported().slice(2)).toEqual(['T4711-1-1 C50']);
  // Two reports lead to one request. J1 and U1 are separated before sending, because their adding
  // was given up: the first report shrinks to 'T4711-1-1', and the second has nothing left to
  // send.
  expect([backend.requests.length - requests, await waiting()]).toEqual([1, []]);
  const kept = model.failedCalls.map((call) => JSON.stringify(call));
  // Each id occurs in at least two failed calls, so the later reports that were never sent are
  // kept there as well as the refused adding.
  for (const id of ['J1', 'U1']) expect(kept.filter((text) => text.includes(id)).length).toBeGreaterThan(1);
});

test('each report arrives once, wherever the app is killed while a request is divided', async () => {
  const day = makeDay();
  // Each round lets the app live for one call longer, which moves the kill through all steps of
  // the division. The loop has no limit of its own; it ends with the first run that survives.
  for (let callsToLive = 1; ; callsToLive++) {
    backend = await startTestBackend();
    const plugin = createSqlitePlugin();
    await storeTried([report(day, 'T4711-1'), report(day, 'J1'), report(day, 'T4711-2')], plugin);
    const killable = new KillableRun(plugin);
    const { queue } = await startQueue(killable.plugin);
    const survived = await killable.survives(callsToLive, () => queue.run());
    // Starts again on the same database through the plugin that is not killed, as the app would
    // after a restart.
    const next = await startQueue(plugin);
    await next.queue.run();
    // `callsToLive` is on both sides only so that a failure shows at which call the app was
    // killed.
    expect([callsToLive, reported()]).toEqual([callsToLive, ['T4711-1 C50', 'T4711-2 C50']]);
    await backend.close();
    if (survived) break;
  }
});

test('a request that the back-end may have processed is not divided, because its parts would have new ids', async () => {
  // The unreadable page answers the fourth try, so the request is given up. It stays one failed
  // call with both statuses; a division would have delivered them, since neither is refused.
  const { queue, model } = await storeTried([report(makeDay(), 'T4711-1'), report(makeDay(), 'T4711-2')]);
  backend.prepare('SetGroupageServiceStatusList', { page: '<html>' });
  await queue.run();
  expect([reported(), model.failedCalls.length]).toEqual([[], 1]);
});

/**
 * Lets the back-end process the next requests, but replaces their answers by these HTTP statuses. Undefined keeps the
 * answer.
 */
function failAfterwards(...statuses: (number | undefined)[]): void {
  // The request reaches the back-end before its answer is replaced, so the work is done although
  // the app sees an error. Heartbeats use up no status. When the list is empty, `shift` returns
  // undefined and further answers pass unchanged.
  Container.get(WebServiceClient).transport = async (request) => {
    const answer = await sendFromNode(request);
    const status = request.url.endsWith('Heartbeat') ? undefined : statuses.shift();
    return status ? { ...answer, status, response: '' } : answer;
  };
}

// In the second case the first answer is the prepared refusal of the merged request, the second
// accepts the first part, and the third turns the success of the next part into a 500.
test.each([
  { what: 'a request that was refused before', refusals: 0, statuses: [500] },
  { what: 'a part of a divided request', refusals: 1, statuses: [undefined, undefined, 500] },
])('$what is not divided or given up after a server error', async ({ refusals, statuses }) => {
  const day = makeDay();
  const ids = ['T4711-1', 'T4711-1-1', 'T4711-2'];
  const { queue, model, waiting } = await storeTried(ids.map((id) => report(day, id)));
  backend.prepare('SetGroupageServiceStatusList', { statusName: 'InvalidData' }, refusals);
  failAfterwards(...statuses);
  await queue.run();
  // Each status arrives once although a request was sent again, since a repeated attempt keeps its
  // request id.
  expect(reported()).toEqual(ids.map((id) => `${id} C50`));
  expect([model.failedCalls, await waiting()]).toEqual([[], []]);
});

test('a request that was given up on a full device, but may have arrived, is not divided later', async () => {
  const work = createProcessing(makeDay(), { 'T4711-1': { value: 'C50' }, J1: { value: 'C50' } }, ['J1']);
  const creation = [addressee, 'Ada', moment(), null, registration] as const;
  const { queue, repository, model, waiting } = await storeTried([
    AddAndSetGroupageServiceStatusTask.create([work], ...creation),
  ]);
  Container.get(WebServiceClient).transport = async (request) => {
    const answer = await sendFromNode(request);
    return request.url.endsWith('Heartbeat') ? answer : { ...answer, response: '<html>' };
  };
  // Row 1 is the only task. Its id is stored before the device is full, so that the later run
  // sends 'A' again and not a new id.
  await repository.saveUniqueRequestIdToWebserviceTask(1, 'A');
  await setFull(repository, true);
  // The run may fail because nothing can be saved; only the state that it leaves matters here.
  await queue.run().catch(() => undefined);
  await setFull(repository, false);
  Container.get(WebServiceClient).transport = sendFromNode;
  await queue.run();
  // The back-end had processed the request in the first run already. Had it been divided
  // afterwards, its parts would have had new ids and the statuses would have arrived twice.
  expect(reported()).toEqual(['T4711-1 C50', 'ADDED-J1 C50']);
  expect([model.failedCalls, await waiting()]).toEqual([[], []]);
});

test('a part of a divided request is not given up because of an unreadable answer', async () => {
  const plugin = createSqlitePlugin();
  const { queue, model } = await storeTried([report(makeDay(), 'T4711-1'), report(makeDay(), 'J1')], plugin);
  // The refusal answers the merged request and causes the division; the page then answers the
  // first part, which leaves its outcome unknown.
  for (const answer of [{ statusName: 'InvalidData' }, { page: '<html>' }])
    backend.prepare('SetGroupageServiceStatusList', answer);
  await expect(queue.run()).rejects.toThrow('RESPONSE_ERROR');
  const next = await startQueue(plugin);
  await next.queue.run();
  expect(reported()).toEqual(['T4711-1 C50']);
  // The first run gives up nothing. The second one delivers 'T4711-1' and gives up only J1, which
  // is refused in earnest.
  expect([model.failedCalls.length, next.model.failedCalls.length]).toEqual([0, 1]);
});

test('the queue pauses between refusals if many reports are refused', async () => {
  const pauses: number[] = [];
  // Keeps the real function, because the replacement below would otherwise call itself without
  // end.
  const wait = setTimeout;
  vi.spyOn(globalThis, 'setTimeout').mockImplementation(((callback: () => void, length = 0) => {
    // Only timers of exactly 5000 ms count as pauses and are shortened to 0. If the length of the
    // queue's pause changes, this number must change too.
    if (length === 5000) pauses.push(length);
    return wait(callback, length === 5000 ? 0 : length);
  }) as typeof setTimeout);
  const day = makeDay();
  const { queue, model } = await storeTried(Array.from({ length: 30 }, () => report(day, 'J1')));
  await queue.run();
  vi.mocked(setTimeout).mockRestore();
  const count = backend.requests.filter(({ operation }) => !operation.endsWith('Heartbeat')).length;
  // All 30 reports are given up one by one. The 39 requests are more than 30 because merged
  // requests are refused before their parts are sent.
  expect([model.failedCalls.length, count, pauses.length]).toEqual([30, 39, 29]);
});

test('if a partner refuses one of several reports, the driver sees which one, and the others arrive', async () => {
  const routeTo = vi.spyOn(Container.get(Router), 'routeTo').mockReturnValue({} as never);
  const partner = { interface: 'DirectHostInterface', directHostId: 'X' };
  const { queue, repository } = await startQueue();
  // The rows have no earlier tries, unlike those of `storeTried`: a refusal by a partner is final
  // at once.
  for (const id of ['T4711-1', 'J1', 'T4711-2']) {
    const { type, parameters } = reportVia(partner, makeDay(), id);
    await repository.saveWebserviceTask(type, parameters);
  }
  await queue.run();
  expect(reported()).toEqual(['T4711-1 C50', 'T4711-2 C50']);
  expect(routeTo.mock.calls).toMatchObject([['resultView', { resultViewText: 'There is no task J1' }]]);
});
