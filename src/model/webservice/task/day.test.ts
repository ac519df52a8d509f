/*
 * Plays a driver's working day through the queue of requests against a test back-end and compares
 * what arrived with `evening`. `day` holds the steps, `work` enqueues those not yet noted as done
 * and runs the queue, and `lookAt` brings the state of the back-end into the form of `evening`.
 * Within a test, the SQLite plugin stands for the storage of the device: calling `work` again with
 * it acts as a restart of the app. The tests disturb this course with lost answers, kills, a
 * gateway that blocks requests, and refusals.
 */
import { gunzipSync } from 'fflate';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Backend } from '../../../../backend/backend';
import { createSqlitePlugin } from '../../../../platform/testing/sqlite';
import { moment } from '../../../core/date';
import { Container } from '../../../core/dependencyInjection';
import type { SQLitePlugin } from '../../../device/sqlite/plugin';
import { AddInfo } from '../../data/addInfo';
import { ComObject } from '../../data/comObject';
import type { GroupageSet } from '../../data/groupage/groupageSet';
import { makeSet } from '../../data/groupage/testing/makeSet';
import { Image } from '../../data/image';
import { LoadingUnit } from '../../data/loadingUnit';
import { LoadingUnitSet } from '../../data/loadingUnitSet';
import { Message } from '../../data/message';
import { MessageSet } from '../../data/messageSet';
import { PackingAccountTransactionHost } from '../../data/packingAccountTransactionHost';
import { Registration } from '../../data/registrationRecord';
import { Relation } from '../../data/task/relation';
import { sql } from '../../repository/sql';
import { KillableRun } from '../../repository/testing/killableRun';
import { WebServiceClient } from '../client';
import { createProcessing } from '../testing/createProcessing';
import { createWebService, make } from '../testing/requestTools';
import { sendFromNode } from '../testing/sendFromNode';
import { startQueue } from '../testing/startQueue';
import { startTestBackend } from '../testing/startTestBackend';
import type { Task } from './wsqTask';
import { AddGroupageServiceTask } from './wsqTaskAddGroupageService';
import { AddTextMessageTask } from './wsqTaskAddTextMessage';
import { CloseProcessingTask } from './wsqTaskCloseProcessing';
import { DeleteGroupageDataTask } from './wsqTaskDeleteGroupageData';
import { DeleteMessengerDataTask } from './wsqTaskDeleteMessengerData';
import { DoPackingTransactionTask } from './wsqTaskDoPackingTransaction';
import { FinalizeProcessingTask } from './wsqTaskFinalizeProcessing';
import { InsertCommentTask } from './wsqTaskInsertComment';
import { OpenProcessingTask } from './wsqTaskOpenProcessing';
import { SetGroupageServiceStatusTask } from './wsqTaskSetGroupageServiceStatus';
import { SetLoadingUnitStatusTask } from './wsqTaskSetLoadingUnitStatus';
import { SetTextMessageStatusOrSynchronizationTask } from './wsqTaskSetTextMessageStatusOrSynchronization';

const webService = createWebService();
const registration = make(Registration, { deviceId: '4711' });
const addressee = new ComObject({ branch: '12' });
const photo = make(Image, { seriesId: 'S', content: 'data:image/jpeg;base64,QUJD' });

/** Returns the tour of the back-end. At its second stop, the driver has added a consignment of two packages. */
async function fetchTour(): Promise<GroupageSet> {
  // Each run builds the tour anew, so a later step of `day` cannot rely on objects that an earlier
  // run has changed.
  const { update } = await webService.getGroupageData(true, '4711');
  const set = makeSet(['J1-U1', 'J1-U2'], update);
  set.addRelTraJob(new Relation('T4711-2', 'J1'));
  return set;
}

/**
 * The keys of `statuses` are the ids of tasks in the set, such as `T4711-1` for a stop or `U1` for
 * a package.
 */
const report = (set: GroupageSet, statuses: Record<string, object>) =>
  SetGroupageServiceStatusTask.create([createProcessing(set, statuses)], null, registration);

function write(messageId: string): MessageSet {
  const set = new MessageSet();
  set.addMessage(make(Message, { messageId, subject: messageId }));
  return set;
}

/**
 * Returns two requests whose order counts: the first reports the messages with their deleted mark,
 * the second names the same ids for deletion.
 */
function deleteMessages(): Task[] {
  const set = new MessageSet();
  for (const messageId of ['M1', 'M2']) {
    const message = make(Message, { messageId });
    message.currentStatus.deleted = true;
    set.addMessage(message);
  }
  const status = SetTextMessageStatusOrSynchronizationTask.create(set, registration);
  return [status, DeleteMessengerDataTask.create(['M1', 'M2'])];
}

function moveSwapBody(): Task {
  const set = new LoadingUnitSet();
  set.addLoadingUnit(make(LoadingUnit, { equipmentId: 'WB7', truckType: 'SWAP_BODY' }), 'INVENTORY_HUB');
  return SetLoadingUnitStatusTask.create(set, registration);
}

/**
 * Two statuses of the same step share these details. As both have the `refId` A1, `hostContainers`
 * puts them into the request only once, yet `evening` expects the signer Eva at both statuses.
 */
const signed = {
  addInfo: make(AddInfo, { refId: 'A1', signerName: 'Eva', signatureData: 'data:image/png;base64,QUJD' }),
};

/** The steps of the driver's day. Each returns the requests that it causes. */
const day: ((tour: GroupageSet) => Task[])[] = [
  (tour) => [OpenProcessingTask.create(registration, [addressee], tour.pro())],
  (tour) => [report(tour, { 'T4711-1': { value: 'ATCL' } })],
  (tour) => [
    report(tour, {
      'T4711-1-1': { value: 'C50', ...signed },
      'T4711-1-2': { value: 'C50', ...signed, image: [photo] },
    }),
  ],
  (tour) => [
    AddGroupageServiceTask.create(
      [createProcessing(tour, {}, ['J1', 'U1', 'U2'])],
      addressee,
      'Ada',
      moment(),
    ),
    report(tour, { J1: { value: 'C50' }, U1: { value: 'C50' }, U2: { value: 'C50' } }),
  ],
  () => [AddTextMessageTask.create(write('M1'))],
  () => [AddTextMessageTask.create(write('M2'))],
  deleteMessages,
  () => [
    DoPackingTransactionTask.create(
      [make(PackingAccountTransactionHost, { packingNo: 'EP' })],
      '12',
      registration,
    ),
  ],
  () => [moveSwapBody()],
  () => [InsertCommentTask.create('violation', 'V1', null, 'Traffic jam', [photo])],
  (tour) => [FinalizeProcessingTask.create(tour.pro()), CloseProcessingTask.create(tour.pro())],
  () => [DeleteGroupageDataTask.create()],
];

/** The data that the back-end must have in the evening. */
const evening = {
  statuses: [
    'T4711-1 ATCL',
    'T4711-1-1 C50 Eva',
    'T4711-1-2 C50 Eva',
    ...['ADDED-J1 C50', 'ADDED-U1 C50', 'ADDED-U2 C50'],
  ],
  added: ['ADDED-J1', 'ADDED-U1', 'ADDED-U2'],
  processings: 0,
  messages: ['M1 DELETED', 'M2 DELETED'],
  entries: {
    'PackingAccount/json/DoTransaction': 1,
    'LoadingUnit/json/SetLoadingStatusUnit': 1,
    'Ddd/json/InsertComment': 1,
  },
};

/**
 * Only the number of entries per operation is compared, so a request that arrives twice shows up
 * as 2 instead of 1. The first message of the mailbox is skipped, because it is not one that the
 * day writes. Empty parts of a status are dropped, which gives `T4711-1 ATCL` where nobody has
 * signed.
 */
function lookAt({ state: { reports, mailbox, entries } }: Backend): typeof evening {
  const counts = Object.entries(entries).map(([operation, { length }]) => [operation, length]);
  return {
    statuses: reports.statuses.map(({ id, value, signer }) => [id, value, signer].filter(Boolean).join(' ')),
    added: reports.added.map(({ id }) => id),
    processings: reports.processings.size,
    messages: mailbox.messages.slice(1).map(({ MessageId, flags }) => [MessageId, ...flags].join(' ')),
    entries: Object.fromEntries(counts),
  };
}

/** Simulates a run of the app. It continues the day where the last run on the device has ended. */
async function work(plugin: SQLitePlugin): Promise<void> {
  const { queue, cache, repository } = await startQueue(plugin);
  const tour = await fetchTour();
  cache.initialize(tour);
  // The number of finished steps is also the index of the next one: after 3 steps, the run
  // continues with `day[3]`. On a new device nothing is stored, and the day starts at 0.
  const done = Number((await repository.loadPersistantData('done')) ?? 0);
  for (let step = done; step < day.length; step++) {
    // The number of finished steps is stored in the same transaction as the requests. The model does the same when it
    // notes finished work.
    const note = sql`INSERT OR REPLACE INTO persistant_data (name, value) VALUES (${'done'}, ${step + 1})`;
    // If the note were written separately, a kill between the two writes could make the next run
    // enqueue the step again or skip it.
    await queue.enqueue(day[step]!(tour), [note]);
  }
  // A run rejects if an answer is lost. The next run tries again.
  for (let tries = 0; ; tries++) {
    // The rejection becomes a value, so that the loop can decide. `tries` starts at 0 and the
    // error is thrown once it exceeds 5, so `work` gives up after the seventh failed run.
    const error = await queue.run().catch((failure: unknown) => failure);
    if (!error) return;
    if (tries > 5) throw error;
  }
}

/**
 * Operations whose answers get lost in both of the next two tests. The first of them adds
 * `CloseProcessing`.
 */
const LOSSES = ['OpenProcessing', 'SetGroupageServiceStatusList', 'AddGroupageService', 'AddTextMessage'];

test('all reports of a day arrive once and in order, even if answers are lost', async () => {
  const backend = await startTestBackend();
  for (const operation of [...LOSSES, 'CloseProcessing']) backend.prepare(operation, { lost: 'half' });
  const plugin = createSqlitePlugin();
  await work(plugin);
  expect(lookAt(backend)).toEqual(evening);
  // A queue started on the same storage shows what a restart would find: no waiting request and no
  // leftover data of one.
  const { repository, waiting } = await startQueue(plugin);
  expect([await waiting(), await repository.loadAllWebserviceData()]).toEqual([[], {}]);
});

test('all reports of a day arrive once and in order, wherever the app is killed', async () => {
  // Tries one kill point after the other, each with a new back-end and a new storage, until the
  // whole day fits into the allowed calls. By then, the kill has happened at each earlier call.
  for (let callsToLive = 1; ; callsToLive++) {
    const backend = await startTestBackend();
    for (const operation of LOSSES) backend.prepare(operation, { lost: 'half' });
    const plugin = createSqlitePlugin();
    const run = new KillableRun(plugin);
    // Only this run goes through the plugin that can fail. The next one uses the plain plugin on
    // the same storage, as the restarted app would.
    const survived = await run.survives(callsToLive, () => work(run.plugin));
    await work(plugin);
    // `callsToLive` stands on both sides so that a failure shows at which call the app was killed.
    expect([callsToLive, lookAt(backend)]).toEqual([callsToLive, evening]);
    const { repository, waiting } = await startQueue(plugin);
    expect([await waiting(), await repository.loadAllWebserviceData()]).toEqual([[], {}]);
    await backend.close();
    if (survived) break;
  }
});

/** Simulates a gateway that blocks all requests with this text. */
function placeGateway(blockedText: string): void {
  // Replaces the transport of the client that the container holds, so a later call of
  // `placeGateway` replaces the earlier gateway.
  Container.get(WebServiceClient).transport = async (request) => {
    const { body = '' } = request;
    // A body that is not a string is compressed and must be unpacked before the text can be found
    // in it.
    const text = typeof body === 'string' ? body : new TextDecoder().decode(gunzipSync(body));
    if (!text.includes(blockedText)) return sendFromNode(request);
    // The caller sees a failed connection, not an answer with an error status.
    return { outcome: 'error', readyState: 1, status: 0, statusText: '', response: null };
  };
}

// The texts are searched in the JSON as it is sent, so their quotes and the missing space after
// the colon matter.
test.each([
  ['a signature', '"Eva"'],
  ['a new consignment', '"MappingId":"J1"'],
  ['the end of work', 'FinalizeParameter'],
])(
  'if a gateway blocks %s, other requests arrive, and the blocked one follows when it can',
  async (_, text) => {
    // Only the clock is simulated. Real timers keep running, which the network and the database
    // may need.
    vi.useFakeTimers({ toFake: ['Date', 'performance'] });
    onTestFinished(() => void vi.useRealTimers());
    // Takes every third kill point (1, 4, 7 and so on), as each round runs the day several times.
    for (let callsToLive = 1; ; callsToLive += 3) {
      const backend = await startTestBackend();
      const plugin = createSqlitePlugin();
      const killable = new KillableRun(plugin);
      placeGateway(text);
      // While the gateway blocks a request, `work` may end with an error. It is swallowed here, so
      // that only a kill decides about `survived`.
      const survived = await killable.survives(callsToLive, () =>
        work(killable.plugin).catch(() => undefined),
      );
      await work(plugin).catch(() => undefined);
      // The next run sees a clock that is 31 minutes ahead, without any real waiting.
      vi.advanceTimersByTime(31 * 60_000);
      await work(plugin).catch(() => undefined);
      const { messages } = evening;
      const entries = { 'PackingAccount/json/DoTransaction': 1, 'Ddd/json/InsertComment': 1 };
      // `toMatchObject` ignores further members, so statuses and other entries may be there or
      // not, depending on what is blocked. The messages and these two entries must have arrived in
      // spite of the block.
      expect([callsToLive, lookAt(backend)]).toMatchObject([callsToLive, { messages, entries }]);

      // Lifts the block: from here on, only a request containing this word would be held back.
      placeGateway('nothing');
      await work(plugin);
      const { statuses, ...others } = lookAt(backend);
      // A blocked status arrives after later ones, so the order is not compared here, only the
      // content.
      const all = { ...others, statuses: statuses.sort() };
      // `sort` changes its array in place. The copy keeps the shared `evening` in order for the
      // other tests.
      expect([callsToLive, all]).toEqual([
        callsToLive,
        { ...evening, statuses: [...evening.statuses].sort() },
      ]);
      const { repository, waiting } = await startQueue(plugin);
      expect([await waiting(), await repository.loadAllWebserviceData()]).toEqual([[], {}]);
      await backend.close();
      if (survived) break;
    }
  },
  300_000,
);

// Both requests are saved directly in the repository, the refused one first, so the message has to
// wait behind it.
test('a status that is refused four times is saved as a failed call, and later requests are sent', async () => {
  const backend = await startTestBackend();
  // The back-end refuses exactly as many times as the queue is run below: three runs in the loop
  // and one after it.
  backend.prepare('SetGroupageServiceStatusList', { statusName: 'InvalidData' }, 4);
  const plugin = createSqlitePlugin();
  const { repository } = await startQueue(plugin);
  const refused = report(await fetchTour(), { 'T4711-1': { value: 'ATCL' } });
  for (const { type, parameters } of [refused, AddTextMessageTask.create(write('M1'))])
    await repository.saveWebserviceTask(type, parameters);
  for (let tries = 1; tries < 4; tries++)
    // A restart ends the pause after a refusal.
    await expect((await startQueue(plugin)).queue.run()).rejects.toThrow();
  // The fourth refusal no longer makes `run` reject. The status moves to the failed calls, and the
  // same run goes on to send the message.
  const { queue, model, waiting } = await startQueue(plugin);
  await queue.run();
  expect(model.failedCalls).toMatchObject([['OrderData/json', 'SetGroupageServiceStatusList', {}]]);
  // The message has arrived without any flag, and neither request is waiting any more.
  expect([lookAt(backend).messages, await waiting()]).toEqual([['M1'], []]);
});
