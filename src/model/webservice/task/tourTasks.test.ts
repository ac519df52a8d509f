/*
 * Follows the tasks of a tour from their creation through the queue to a test back-end, and looks
 * at the requests that arrive and the ids that come back. A consignment made on the device starts
 * as J1; once the back-end has added it, the queue keeps its new id and puts it into later
 * requests, even those stored before. Other tests cover training mode, incomplete answers, the
 * limits of merging, refusals by a partner and reroutes. The back-end and the queue are new for
 * each test, but the settings are shared and must be reverted.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Backend } from '../../../../backend/backend';
import { dayTour } from '../../../../backend/tours';
import { moment } from '../../../core/date';
import { Container } from '../../../core/dependencyInjection';
import { Router } from '../../../core/router';
import { MdSettings } from '../../../masterData/mdSettings';
import { ComObject } from '../../data/comObject';
import type { GroupageSet } from '../../data/groupage/groupageSet';
import { makeSet } from '../../data/groupage/testing/makeSet';
import { Registration } from '../../data/registrationRecord';
import { GroupageDataAddRepositoryMeta } from '../../data/task/groupageDataAddRepositoryMeta';
import { Relation } from '../../data/task/relation';
import { makeTourTasks } from '../../data/testing/tourTasks';
import type { ProcessingOptions } from '../processingOptions';
import { createProcessing } from '../testing/createProcessing';
import { createWebService, make } from '../testing/requestTools';
import { startQueue } from '../testing/startQueue';
import { startTestBackend } from '../testing/startTestBackend';
import { AddAndSetGroupageServiceStatusTask } from './wsqTaskAddAndSetGroupageServiceStatus';
import { AddGroupageServiceTask } from './wsqTaskAddGroupageService';
import { DeleteGroupageDataTask } from './wsqTaskDeleteGroupageData';
import { RerouteProcessTask } from './wsqTaskRerouteProcess';
import { SetGroupageServiceStatusTask } from './wsqTaskSetGroupageServiceStatus';

createWebService();
const settings = Container.get(MdSettings);
const registration = make(Registration, { deviceId: '4711' });
const addressee = new ComObject({ branch: '12' });
const PARTNER = { interface: 'DirectHostInterface', directHostId: 'X' };

let backend: Backend;
let run: Awaited<ReturnType<typeof startQueue>>;
beforeEach(async () => {
  backend = await startTestBackend();
  run = await startQueue();
});
// `settings` is one object for all tests. Without this, order management would stay switched on
// after the test that needs it, and `chooseInterface` would change the requests of later tests.
afterEach(() => settings.revertTemporarySettings());

/** Returns the tour of the day. The driver has added a consignment with a package to the first stop. */
function makeDay() {
  const set = makeSet(['J1-U1'], makeTourTasks([dayTour]));
  // Neither J1 nor its package U1 has an id from the back-end yet.
  set.addRelTraJob(new Relation('T4711-1', 'J1'));
  return set;
}

const report = (set: GroupageSet, statuses: Record<string, object>, options?: ProcessingOptions) =>
  SetGroupageServiceStatusTask.create([createProcessing(set, statuses)], options, registration);

const reported = () => backend.state.reports.statuses.map(({ id, value }) => `${id} ${value}`);

test('statuses of tasks made on the device are sent with the ids that the back-end has given these meanwhile', async () => {
  const { queue, cache, model, repository } = run;
  cache.initialize(makeDay());
  // Marks the tasks for saving, since the test later compares the ids in the cache with those
  // loaded from the database.
  cache._data.forEachItem((task) => {
    const stored = Object.assign(new GroupageDataAddRepositoryMeta(), {
      add: true,
      insertCurrentStatus: true,
    });
    task.meta = { repository: stored };
  });
  const registrationId = await repository.saveRegistration(new Registration());
  await repository.updateServerData(cache._data, registrationId, 'P');
  const work = createProcessing(cache._data, {}, ['J1', 'U1']);
  const create = [[work], addressee, 'Ada', moment()] as const;
  // All three tasks are built before the first is sent, so none of them can contain the id that
  // the back-end gives to J1. It has to be filled in when the second and third are sent.
  await queue.enqueue([
    AddGroupageServiceTask.create(...create, { interface: 'ProcessingInterface' }),
    report(cache._data, { J1: { value: 'C50' }, 'T4711-1-1': { value: 'C50' } }),
    AddGroupageServiceTask.create([createProcessing(cache._data, {}, ['U1'])], addressee, 'Ada', moment()),
  ]);
  await queue.run();
  expect(model.failedCalls).toEqual([]);
  expect(reported()).toEqual(['ADDED-J1 C50', 'T4711-1-1 C50']);
  // The new ids must reach both the tour in memory and the stored one; otherwise they would be
  // lost when the app restarts.
  for (const tours of [cache._data, await repository.loadGroupageData('job')])
    expect(tours.getIdMap().job.J1).toMatchObject({ hostTaskRefId: 'ADDED-J1', refId: 'RADDED-J1' });
  const [first, statuses, last] = backend.requests.map(({ parameters }) => parameters.Reqdata);
  expect(first.GroupageService.JobElementList).toMatchObject([{ MappingId: 'J1', TaskId: null }]);
  // The fields `_ProRefId` and `_ProTaskRefId` serve only to find the ids and must not reach the
  // back-end. `TaskId` comes last because `resolveHostIds` takes it out and appends it again.
  expect(Object.keys(statuses[0].GroupageService.JobElementList[0])).toEqual(['Status', 'TaskId']);
  // U1 is added to a consignment that exists by now, so J1 is sent with its new id and not with
  // null as in the first request.
  expect(last.GroupageService.JobElementList).toEqual([{ MappingId: 'J1', TaskId: 'ADDED-J1' }]);

  await queue.enqueue(DeleteGroupageDataTask.create({ job: ['J1'] }), true);
  // Deleting J1 removes what the queue keeps under its name, but not the entries of U1, which was
  // not named.
  expect(queue.getDataKeys().filter((name) => name.endsWith('J1'))).toEqual([]);
  expect(queue.getDataKeys()).toContain('taskRefId.U1');
});

test('new tasks and their statuses are sent in one request', async () => {
  const set = makeDay();
  const work = createProcessing(set, { J1: { value: 'C50' }, 'T4711-1': { value: 'ATCL' } }, ['J1', 'U1']);
  const create = [[work], addressee, 'Ada', moment(), null, registration] as const;
  await run.queue.enqueue(AddAndSetGroupageServiceStatusTask.create(...create));
  await run.queue.run();
  // The status of J1 already has the id that the same request has created.
  expect(reported()).toEqual(['T4711-1 ATCL', 'ADDED-J1 C50']);
  expect(backend.state.reports.added.map(({ id }) => id)).toEqual(['ADDED-J1', 'ADDED-U1']);
});

test('new tasks get invented ids in training mode, which real statuses never contain', async () => {
  const { queue, cache, model } = run;
  cache.initialize(makeDay());
  // The mode counts when a task is made: both tasks are enqueued in training mode, so running them
  // sends nothing.
  model.isTraining = true;
  const work = createProcessing(cache._data, {}, ['J1', 'U1']);
  await queue.enqueue(AddGroupageServiceTask.create([work], addressee, 'Ada', moment()));
  await queue.enqueue(report(cache._data, { J1: { value: 'C50' } }));
  await queue.run();
  expect(backend.requests).toEqual([]);
  expect(cache._data.getIdMap().uni.U1).toMatchObject({ hostTaskRefId: 'TMT-U1', refId: 'TMR-U1' });
  model.isTraining = false;
  // The back-end does not know J1 and would refuse the report, so an answer is prepared. Only the
  // content of the request matters here.
  backend.prepare('SetGroupageServiceStatusList', { answer: {} });
  await queue.enqueue(report(makeDay(), { J1: { value: 'C50' } }), true);
  // J1 keeps its own id, which shows that the queue does not carry 'TMT-J1' over into a real
  // request.
  expect(backend.requests[0]?.parameters.Reqdata[0].GroupageService.JobElementList[0].TaskId).toBe('J1');
});

test('adding tasks counts as refused if the answer has no ids', async () => {
  const work = createProcessing(makeDay(), {}, ['J1']);
  backend.prepare('AddGroupageService', { answer: { Response: {} } });
  await run.queue.enqueue(AddGroupageServiceTask.create([work], addressee, 'Ada', moment()));
  await expect(run.queue.run()).rejects.toThrow('no ids for the new tasks');
  // The task stays in the queue with one try counted, as after a refusal, although the back-end
  // had accepted the request.
  expect(await run.waiting()).toMatchObject([{ sendTries: 1 }]);
});

test('up to 500 statuses are merged into one request if their interface and partner are the same', () => {
  // Builds a task with one list entry that holds `count` statuses. With an interface, the list
  // moves into `StatusData` beside the partner's id.
  const many = (count: number, webserviceInterface?: string, DirectHostId?: string) => {
    const list = [{ GroupageService: { JobElementList: Array(count).fill({}) } }];
    const Reqdata = webserviceInterface ? { StatusData: list, DirectHostId } : list;
    return new SetGroupageServiceStatusTask({ webserviceInterface, params: { Reqdata } });
  };
  const { interface: name, directHostId } = PARTNER;
  // The limit counts statuses, not entries: 300 + 200 = 500 still fits and gives two entries,
  // while 300 + 201 = 501 is too many.
  expect(many(300).merge(many(200))?.parameters.params.Reqdata).toHaveLength(2);
  expect(many(300).merge(many(201))).toBeUndefined();
  expect(many(1, name, directHostId).merge(many(1, name, directHostId))?.parameters).toEqual({
    webserviceInterface: name,
    params: { Reqdata: { StatusData: [expect.anything(), expect.anything()], DirectHostId: 'X' } },
  });
  // One request can name only one partner, so statuses for 'X' and 'Y' stay apart, as do those
  // with and without an interface.
  expect(many(1, name, directHostId).merge(many(1, name, 'Y'))).toBeUndefined();
  expect(many(1).merge(many(1, name))).toBeUndefined();
});

test('the driver sees a refusal by a partner at once, and a status that the partner still processes waits', async () => {
  const routeTo = vi.spyOn(Container.get(Router), 'routeTo').mockReturnValue({} as never);
  const STATUSES = 'GroupageServiceDirectHost/json/SetGroupageServiceStatusList';
  // The prepared answers are used in this order: the first run gets the unfinished request, the
  // second the refusal.
  backend.prepare(STATUSES, { statusName: 'UniqueRequestInProgress' });
  backend.prepare(STATUSES, { statusName: 'Refused', message: 'Gate closed' });
  // Order management is switched on to show that `chooseInterface` leaves requests for a partner
  // alone.
  settings.setTemporarySettings({ core: { groupage: { useOrderManagementInterface: true } } });
  const { type, parameters } = report(makeDay(), { T4711: { value: 'ATCL' } }, PARTNER);
  await run.repository.saveWebserviceTask(type, parameters);
  await expect(run.queue.run()).rejects.toThrow();
  // An unfinished request is no refusal: the driver sees nothing, and the status waits for the
  // next run.
  expect([routeTo.mock.calls.length, (await run.waiting()).length]).toEqual([0, 1]);
  await run.queue.run();
  const resultViewTitle = 'processingProcess.resultViewTitle.directHostInterface';
  expect(routeTo.mock.calls).toEqual([['resultView', { resultViewText: 'Gate closed', resultViewTitle }]]);
  // One refusal is enough to remove the status, because the partner's decision is final.
  expect(await run.waiting()).toEqual([]);
});

test('a reroute returns the tours that were moved', async () => {
  const reroute = (...ids: string[]) =>
    run.queue.enqueue(RerouteProcessTask.create(addressee, true, ids), true);
  // With true as the second argument, `enqueue` returns the result of the task, here the moved
  // tours. An answer without tours gives an empty list and not an error.
  expect(await reroute('T4711')).toEqual(['T4711']);
  backend.prepare('RerouteProcess', { answer: {} });
  expect(await reroute('T4711')).toEqual([]);
  expect(backend.requests[0]?.parameters.Reqdata).toEqual({
    NewComObj: { ComId: 'B12', Branch: '12' },
    TaskIds: ['T4711'],
  });
});
