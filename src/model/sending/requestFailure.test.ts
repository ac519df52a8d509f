/*
 * Checks how failures are told apart: some concern a single request, others would hit any request.
 * A test back-end gives prepared answers and records what arrives. The queue tests store an
 * activity status ahead of a vehicle check, move a fake clock on by five minutes after each run,
 * and look at what was sent, what still waits and what became a failed call. The last test applies
 * the same two lists of answers to `OnlineTasks`, where the question is whether a second fetch is
 * still tried.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Backend } from '../../../backend/backend';
import type { PreparedAnswer } from '../../../backend/services';
import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import { Container } from '../../core/dependencyInjection';
import { Repository } from '../repository/repository';
import { startRepository } from '../repository/testing/startRepository';
import { api } from '../webservice/api';
import { WebServiceClient } from '../webservice/client';
import { SetVehicleCheckResultTask } from '../webservice/task/wsqTaskSetVehicleCheckResult';
import { startQueue } from '../webservice/testing/startQueue';
import { startTestBackend } from '../webservice/testing/startTestBackend';
import { OnlineTasks } from './onlineTasks';

const ACTIVITY = 'Activities/json/SetActivityStatus';
const CHECK = 'VehicleCheck/json/SetVehicleCheckResultList';
const HEARTBEAT = 'Auth/json/Heartbeat';
const MINUTE = 60_000;
/**
 * Passed as the number of times that an answer is given, so the prepared answer never runs out.
 */
const ALWAYS = Number.POSITIVE_INFINITY;

/**
 * None of these statuses is in `GENERAL_ERROR_STATUSES`, and the other entries are answers with
 * unusable or refusing content. Another request could still succeed.
 */
const answersToOne: PreparedAnswer[] = [
  ...[400, 404, 405, 409, 413, 418, 422, 500, 501].map((httpStatus) => ({ httpStatus })),
  { page: '<html>Please log in</html>' },
  { page: '' },
  { page: '{"Result":1}' },
  { page: '{"ResponseData":{"StatusMsg":"OK"}}' },
  { httpStatus: 500, page: '{"ResponseData":{"StatusName":"OK"}}' },
  { statusName: 'InvalidData' },
  { statusName: 'UniqueRequestInProgress' },
];
/**
 * The statuses are those of `GENERAL_ERROR_STATUSES`. A change to that list has to be repeated
 * here.
 */
const answersToAll: PreparedAnswer[] = [
  ...[401, 403, 408, 429, 502, 503, 504].map((httpStatus) => ({ httpStatus })),
  { lost: 'closed' },
];

let backend: Backend;
beforeEach(async () => {
  // Only the clock is faked. `setTimeout` stays real, so code that awaits a timer still continues
  // without the test advancing it.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  backend = await startTestBackend({ [CHECK]: () => ({}) });
});
afterEach(() => {
  vi.useRealTimers();
});
const count = (name: string) => backend.requests.filter(({ operation }) => operation === name).length;

/** Stores a request that gets this answer, and then a check. Runs the queue every five minutes for half an hour. */
async function sendBehind(answer: PreparedAnswer) {
  const run = await startQueue();
  backend.prepare(ACTIVITY, answer, ALWAYS);
  // Stored before the check, which depends on no other request. What holds the check back is
  // therefore the queue's judgement of the failure, not a dependency.
  await run.repository.saveWebserviceTask('setActivityStatus', { params: { Reqdata: { Activities: [] } } });
  const check = new SetVehicleCheckResultTask({ params: { Reqdata: {} } });
  await run.repository.saveWebserviceTask(check.type, check.parameters);
  for (let minutes = 0; minutes <= 30; minutes += 5) {
    // A run rejects while requests fail. That is expected here, since the state after all seven
    // runs is what counts.
    await run.queue.run().catch(() => undefined);
    vi.advanceTimersByTime(5 * MINUTE);
  }
  return { failedCalls: run.model.failedCalls.length, waiting: (await run.waiting()).length };
}

test.each(answersToOne)(
  'a check arrives although the request before it gets %o, and that request is saved as a failed call',
  async (answer) => {
    expect(await sendBehind(answer)).toEqual({ failedCalls: 1, waiting: 0 });
    // The check is sent once and not repeated. The heartbeats come from the queue itself; with
    // four of them in seven runs, at least three runs sent none.
    expect([count(CHECK), count(HEARTBEAT)]).toEqual([1, 4]);
  },
);

test.each(answersToOne)('no request is given up while all of them get %o', async (answer) => {
  // The heartbeat now fails like the activity status, so nothing shows that the request itself is
  // at fault. The check has no prepared failure: had it been sent, only one request would be
  // waiting.
  backend.prepare(HEARTBEAT, answer, ALWAYS);
  expect(await sendBehind(answer)).toEqual({ failedCalls: 0, waiting: 2 });
});

test.each(answersToAll)('no request is given up because of %o', async (answer) => {
  expect(await sendBehind(answer)).toEqual({ failedCalls: 0, waiting: 2 });
  // Such an answer already tells that other requests would fail too, so no heartbeat is needed to
  // find out.
  expect(count(HEARTBEAT)).toBe(0);
});

test.each(answersToAll)('a check waits half an hour at most if one request gets %o', async (answer) => {
  // All queues of this test share this storage, so each `startQueue` acts like a restart of the
  // app with the requests still stored.
  const plugin = createSqlitePlugin();
  // The loop makes eleven runs, at minutes 0 to 50. The first ten attempts fail, and the eleventh
  // is accepted.
  backend.prepare(ACTIVITY, answer, 10);
  const { repository } = await startQueue(plugin);
  await repository.saveWebserviceTask('setActivityStatus', { params: { Reqdata: { Activities: [] } } });
  const check = new SetVehicleCheckResultTask({ params: { Reqdata: {} } });
  await repository.saveWebserviceTask(check.type, check.parameters);
  const checks: number[] = [];
  for (let minutes = 0; minutes <= 50; minutes += 5) {
    // The driver opens the app only for a moment. After 35 minutes, the back-end is once out of reach for all requests.
    const { queue } = await startQueue(plugin);
    if (minutes === 35) backend.prepare(HEARTBEAT, { httpStatus: 502 });
    const result = queue.run().then(
      () => 'done',
      () => 'failed',
    );
    // From minute 40 on, a run resolves although the activity status still fails at 40 and 45: a
    // request that has been unanswered for half an hour no longer makes the run reject. The
    // minutes are compared as well, so that a mismatch shows its run.
    expect([minutes, await result]).toEqual([minutes, minutes < 40 ? 'failed' : 'done']);
    checks.push(count(CHECK));
    vi.advanceTimersByTime(5 * MINUTE);
  }
  // Eight runs, up to minute 35, send no check. The one at minute 40 sends it, and the count then
  // stays at 1.
  expect(checks).toEqual([0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1]);
  const run = await startQueue(plugin);
  expect([await run.waiting(), await run.repository.loadAllWebserviceData()]).toEqual([[], {}]);
  const ids = backend.requests
    .filter(({ operation }) => operation === ACTIVITY)
    .map(({ parameters }) => parameters.RequestBasisData.UniqueRequestId);
  // Eleven attempts share one id, because it is stored before the first sending and survives the
  // restarts. The back-end can thus recognise the repetitions.
  expect([ids.length, new Set(ids).size]).toEqual([11, 1]);
});

test('a failed fetch stops the next one only if that would fail as well', async () => {
  const repository = await startRepository();
  Container.provide(Repository, () => repository);
  const client = Container.get(WebServiceClient);
  const attempt = ({ name }: { name: 'SetActivityStatus' | 'Heartbeat' }) =>
    client.request(name === 'Heartbeat' ? api.Auth.Heartbeat : api.Activities.SetActivityStatus);
  const arrived = async (answer: PreparedAnswer) => {
    // One back-end serves all answers of this test, so the recorded requests are cleared for
    // `count` to start at zero.
    backend.requests.length = 0;
    const tasks = new OnlineTasks();
    tasks.lastOnlineState = true;
    tasks.setRules({ 3: { attempt }, 4: { attempt } });
    await tasks.set(3, true, { name: 'SetActivityStatus' });
    await tasks.set(4, true, { name: 'Heartbeat' });
    backend.prepare(ACTIVITY, answer);
    // The run rejects in both groups, even if the second fetch arrives. Only the heartbeat count
    // differs: 1 after a 409, for example, but 0 after a 503.
    await expect(tasks.run()).rejects.toThrow();
    expect(count(ACTIVITY)).toBe(1);
    return count(HEARTBEAT);
  };
  // The answer is part of the compared value, so a mismatch names the answer that caused it.
  for (const answer of answersToOne) expect([answer, await arrived(answer)]).toEqual([answer, 1]);
  for (const answer of answersToAll) expect([answer, await arrived(answer)]).toEqual([answer, 0]);
});
